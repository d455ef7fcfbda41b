import type { Folder } from '@vantora/studio-contracts/units.ts';
import { withFileLock } from '@vantora/system/locks/withFileLock.ts';
import { join } from 'node:path';
import { z } from 'zod';
import type { ReviewClient } from '../client/reviewClient.ts';
import { ReviewFailed } from '../client/reviewFailed.ts';
import { type ReviewExport, moderation } from '../client/wire.ts';
import { projectFile } from '../records/projectFile.ts';

const rejection = z.object({
  videoId: z.string(),
  /** For the person. */
  message: z.string(),
  reviewRequest: moderation.shape.review_request,
  strikes: z.number().optional(),
});

/** What the service thinks of a project's last film. */
const record = z.object({
  projectId: z.string(),
  /** Why the last order for a version was refused. */
  reason: z.string().nullable(),
  /** The block came after somebody had looked at a rejection again. */
  blockedAfterReview: z.boolean().optional(),
  rejected: rejection.nullable(),
});
export type ModerationRecord = z.infer<typeof record>;

const file = projectFile('review-moderation.json', record);

/** Nothing for another review project; one that is damaged has nothing to say either. */
export async function readModeration(project: Folder, projectId: string): Promise<ModerationRecord | undefined> {
  const found = await file.read(project).catch(() => undefined);
  return found?.projectId === projectId ? found : undefined;
}

/** A record that cannot be written costs only the words about it. */
export async function updateModeration(
  project: Folder,
  projectId: string,
  change: (now: ModerationRecord) => Partial<ModerationRecord>,
): Promise<void> {
  try {
    await withFileLock(join(project, '.vantora', 'review-moderation.json'), async () => {
      const now = (await readModeration(project, projectId)) ?? { projectId, reason: null, rejected: null };
      await file.write(project, { ...now, ...change(now) });
    });
  } catch (failure) {
    console.warn('[review] moderation record not written:', failure);
  }
}

function rejectionOf({ moderation: told, video_id: videoId }: ReviewExport): ModerationRecord['rejected'] {
  return told ? { videoId, message: told.message, reviewRequest: told.review_request, strikes: told.strikes } : null;
}

/** What the service tells about films in its answers is noted as it comes. */
export function withModeration(client: ReviewClient, project: Folder): ReviewClient {
  const noting =
    (ask: (projectId: string, videoId: string) => Promise<ReviewExport>) =>
    async (projectId: string, videoId: string) => {
      const answer = await ask(projectId, videoId);
      await updateModeration(project, projectId, ({ rejected }) => ({
        // Of another film nothing is told here.
        rejected: answer.moderation || rejected?.videoId === videoId ? rejectionOf(answer) : rejected,
      }));
      return answer;
    };
  return {
    ...client,
    async createExport(projectId, order) {
      try {
        const made = await client.createExport(projectId, order);
        await updateModeration(project, projectId, () => ({ reason: null }));
        return made;
      } catch (failure) {
        if (failure instanceof ReviewFailed) {
          const { reason } = failure;
          await updateModeration(project, projectId, ({ rejected }) => ({
            reason,
            blockedAfterReview: reason === 'export_blocked' && rejected?.reviewRequest === 'resolved',
          }));
        }
        throw failure;
      }
    },
    readExport: noting(client.readExport),
    completeExport: noting(client.completeExport),
  };
}

/** A second look that was asked for may have been taken meanwhile. */
export async function refreshReviewRequest(
  project: Folder,
  client: Pick<ReviewClient, 'readExport'>,
  now: ModerationRecord,
): Promise<ModerationRecord> {
  const { projectId, rejected } = now;
  if (rejected?.reviewRequest !== 'requested') return now;
  const read = await client.readExport(projectId, rejected.videoId).catch((failure: unknown) => {
    console.warn('[review] requested review not read again:', failure);
    return undefined;
  });
  const told = read && rejectionOf(read);
  if (!told || told.reviewRequest === rejected.reviewRequest) return now;
  await updateModeration(project, projectId, () => ({ rejected: told }));
  return (await readModeration(project, projectId)) ?? now;
}
