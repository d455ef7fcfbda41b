/*
 * Puts a project's exported film up as a version on its review page and gives back the id of that
 * video. A post makes sure that the project is registered, then looks in the publish record for an
 * earlier upload of the same film, and only without a usable one prepares, creates and sends a new
 * export. The id is recorded last, so a later post of the same film for the same owner and space
 * can skip the upload.
 */
import type { Folder } from '@vantora/studio-contracts/units.ts';
import type { ReviewClient } from '@vantora/sharing/client/reviewClient.ts';
import { ReviewFailed } from '@vantora/sharing/client/reviewFailed.ts';
import { ensureReviewRecord, registerReviewProject, writeReviewRecord } from '@vantora/sharing/records/reviewRecord.ts';
import { withShareLock } from '@vantora/sharing/records/shareLock.ts';
import type { ReadSource } from '@vantora/sharing/versions/exportSource.ts';
import { ExportFirst, prepareExport } from '@vantora/sharing/versions/prepareExport.ts';
import { uploadExport } from '@vantora/sharing/versions/uploadExport.ts';
import { stat } from 'node:fs/promises';
import { failed, PublishFailed } from './publishClient.ts';
import { changePublishRecord, readPublishRecord } from './publishRecord.ts';
import type { Post, UploadSteps } from './publishRuns.ts';

export interface FilmUploadParts {
  review: ReviewClient;
  sourceOf: ReadSource;
  mayPutTo: (address: string) => boolean;
}

const gone = new Set(['failed', 'removed']);

/** Films lie where a project's review page has its versions; nobody sees them there before the page is opened. */
export function createFilmUpload({ mayPutTo, review, sourceOf }: FilmUploadParts) {
  async function reviewProject(project: Folder, title: string, spaceId: string): Promise<string> {
    // Reading, registering and writing share one lock, so a caller that had to wait finds the
    // projectId and does not register the project again.
    return withShareLock(project, 'review', async () => {
      const record = await ensureReviewRecord(project, spaceId);
      if (record.projectId) return record.projectId;
      const projectId = await registerReviewProject(review, project, record, title);
      await writeReviewRecord(project, { ...record, registration: null, projectId });
      return projectId;
    });
  }

  async function send({ film, owner, project, title }: Post, spaceId: string, { onStep, signal }: UploadSteps) {
    const { mtimeMs, size } = await stat(film.file);
    // Size and time stand beside the fingerprint, so a file that was written anew gets another
    // key. Fingerprint ab, 1000 bytes and 1722.6 ms give ab:1000:1723.
    const key = [film.fingerprint, size, Math.round(mtimeMs)].join(':');
    const projectId = await reviewProject(project, title, spaceId);
    const record = await readPublishRecord(project);
    const isOurs = record.owner === owner && record.spaceId === spaceId;
    const known = isOurs ? record.versions[key] : undefined;
    if (known !== undefined) {
      // A 404 means that the version is gone and leads to a new upload. Any other failure ends the
      // post, since the film may well be there.
      const there = await review.readExport(projectId, known).catch((failure: unknown) => {
        if (!(failure instanceof ReviewFailed && failure.status === 404)) throw failure;
        return undefined;
      });
      if (there && !gone.has(there.status) && there.status !== 'upload_pending') return known;
    }
    onStep({ step: 'preparing', sent: 0, total: size });
    const source = await sourceOf(project);
    // A film exported again since the post was made ends here, before an export is created for it.
    if (source.ready?.file !== film.file || source.ready.exportedAt !== film.exportedAt)
      throw failed('export_stale', 409);
    const { body } = await prepareExport(project, { files: 'none', snapshotFor: async () => null, source, title });
    signal.throwIfAborted();
    const made = await review.createExport(projectId, body);
    const arrived = await uploadExport(
      projectId,
      made,
      { file: film.file, size },
      {
        ...{ client: review, mayPutTo, signal },
        onProgress: (sent) => onStep({ step: 'uploading', sent, total: size }),
      },
    );
    if (gone.has(arrived.status)) throw failed(arrived.failure_reason ?? 'export_failed', 422);
    // Versions noted for another owner or space are dropped: spreading false adds nothing, and the
    // new key then stands alone.
    await changePublishRecord(project, (now) => ({
      ...now,
      ...{ owner, spaceId, versions: { ...(isOurs && now.versions), [key]: arrived.video_id } },
    }));
    return arrived.video_id;
  }

  return (post: Post, spaceId: string, steps: UploadSteps): Promise<string> =>
    send(post, spaceId, steps).catch((failure: unknown) => {
      if (failure instanceof ExportFirst)
        throw new PublishFailed({ error_code: 'video_unreadable', status: 0 }, failure);
      if (!(failure instanceof ReviewFailed)) throw failure;
      // An empty reason falls through too: 503 without one becomes server_error, 404
      // request_failed.
      const error_code = failure.reason || (failure.status >= 500 ? 'server_error' : 'request_failed');
      throw new PublishFailed({ error_code, status: failure.status }, failure);
    });
}
