import type { AccessMode } from '@vantora/studio-contracts/sharing/reviewRecords.ts';
import type { Folder } from '@vantora/studio-contracts/units.ts';
import { contentHash } from '@vantora/system/files/contentVersion.ts';
import { randomUUID } from 'node:crypto';
import { z } from 'zod';
import { SpaceMoveFailed, versionFailureText } from '../client/failureWords.ts';
import type { ReviewClient } from '../client/reviewClient.ts';
import { ReviewFailed, isReviewFailure } from '../client/reviewFailed.ts';
import type { ReviewProject } from '../client/wire.ts';
import { projectFile } from '../records/projectFile.ts';
import { readReviewRecord, titleFor, writeReviewRecord } from '../records/reviewRecord.ts';
import { withShareLock } from '../records/shareLock.ts';
import { accessFor } from './shareSettings.ts';

/** A review link on its way to another workspace. */
const record = z.object({
  id: z.string(),
  audience: z.enum(['private', 'public', 'team', 'invite']),
  /** The old review project. */
  from: z.string(),
  fromSpace: z.string(),
  spaceId: z.string(),
  space: z.string(),
  /** The new one, once it is registered. */
  projectId: z.string().nullable(),
  /** The folder belongs to the new one; what is left is to turn the old link off. */
  opened: z.boolean(),
  /** The person was told that it came to nothing: it begins again only when they want it to. */
  failed: z.boolean().default(false),
  /** The old link could not be turned off. */
  stuck: z.boolean().default(false),
  body: z.object({ studio_project_id: z.string(), title: z.string(), client_operation_id: z.string() }),
});
export type SpaceMove = z.infer<typeof record>;

const file = projectFile('review-move.json', record);
export const readMove = (project: Folder) => file.read(project);
export const forgetMove = (project: Folder) => file.remove(project);

interface MoveParts {
  client: Pick<ReviewClient, 'linkOff' | 'open' | 'project' | 'register' | 'spaces'>;
  /** Why the film cannot go there now. */
  whyNot: (project: Folder) => Promise<'version_running' | 'export_first' | null>;
  /** Puts the latest export on the new project's page. Answers why nothing came of it. */
  upload: (project: Folder, projectId: string, onUploaded: () => Promise<void>) => Promise<string | null>;
}

interface Wanted {
  spaceId: string;
  audience: AccessMode | undefined;
  title: string;
}

/** The same move is always registered under the same id, so a repeated one makes no second project. */
export async function planMove(project: Folder, wanted: Wanted, parts: MoveParts): Promise<SpaceMove> {
  const spaces = await parts.client.spaces();
  const target = spaces.find(({ space_id }) => space_id === wanted.spaceId);
  if (!target) throw new SpaceMoveFailed('space_forbidden', {});
  const audience = accessFor(target.review_entitlements, wanted.audience);
  const why = await parts.whyNot(project);
  if (why) throw new SpaceMoveFailed(why, { space: target.name });
  const now = await readReviewRecord(project);
  if (!now?.projectId) throw new ReviewFailed(404, 'not_shared');
  const title = titleFor(wanted.title);
  const operation = contentHash([now.studioProjectId, wanted.spaceId, now.projectId, title].join('\n'));
  return {
    id: randomUUID(),
    audience,
    from: now.projectId,
    fromSpace: spaces.find(({ space_id }) => space_id === now.spaceId)?.name ?? 'the old space',
    spaceId: wanted.spaceId,
    space: target.name,
    projectId: null,
    ...{ opened: false, failed: false, stuck: false },
    body: { studio_project_id: now.studioProjectId, title, client_operation_id: `move-${operation}` },
  };
}

async function registered(move: SpaceMove, { client }: MoveParts): Promise<SpaceMove & { projectId: string }> {
  if (move.projectId) return { ...move, projectId: move.projectId };
  const { body, from, fromSpace, space, spaceId } = move;
  const answer = await client.register(body, spaceId).catch((failure: unknown) => {
    throw failure instanceof ReviewFailed && failure.status > 0
      ? new SpaceMoveFailed(failure.reason, { space, from: fromSpace }, failure)
      : failure;
  });
  if (answer.project_id !== from) return { ...move, projectId: answer.project_id };
  console.warn('[review] registration in another space answered the old project:', { spaceId, body }, answer);
  throw new SpaceMoveFailed('same_project', { space, from: fromSpace });
}

/**
 * Takes the project's review link to another workspace. The folder belongs to its old page until the new one has got the
 * film, and the old link stays on until people can watch that. Answers once the folder has changed over.
 */
export async function moveLink(project: Folder, planned: SpaceMove, parts: MoveParts): Promise<ReviewProject> {
  const { client } = parts;
  const move = { ...(await registered(planned, parts)), failed: false };
  await withShareLock(project, 'review', () => file.write(project, move));
  await client.project(move.projectId).catch(async (failure: unknown) => {
    if (isReviewFailure(failure, 'review_project_removed')) await forgetMove(project);
    throw failure;
  });
  const changeOver = () =>
    withShareLock(project, 'review', async () => {
      await client.open(move.projectId, move.audience);
      const now = await readReviewRecord(project);
      if (now?.projectId !== move.from) throw new ReviewFailed(409, 'review_project_changed');
      await file.write(project, { ...move, opened: true });
      await writeReviewRecord(project, { ...now, projectId: move.projectId, spaceId: move.spaceId, opened: true });
    });
  const changing = new Promise<void>((changedOver, failed) => {
    const uploading = parts.upload(project, move.projectId, () => changeOver().then(changedOver));
    uploading
      .then((sentence = null) => {
        const { space } = move;
        failed(new SpaceMoveFailed('switch_upload', { space, sentence: sentence ?? versionFailureText(undefined) }));
        return endOldLink(project, client);
      })
      .catch(failed);
  });
  await changing.catch(async (failure: unknown) => {
    await file.write(project, { ...move, failed: true });
    throw failure;
  });
  return client.project(move.projectId);
}

/** The last step of a move, tried again until the old link is off. People watch there until the new page has the film. */
export async function endOldLink(project: Folder, client: Pick<ReviewClient, 'linkOff' | 'project'>): Promise<void> {
  const move = await readMove(project);
  if (!move?.opened || !move.projectId || !(await client.project(move.projectId)).latest_ready_version_id) return;
  await closeOldLink(project, client);
}

/** Answers whether nobody comes by the link any more that the project has moved away from. */
export async function closeOldLink(project: Folder, client: Pick<ReviewClient, 'linkOff'>): Promise<boolean> {
  const move = await readMove(project);
  if (!move?.opened) return true;
  const isOff = await client.linkOff(move.from).then(
    () => true,
    (failure: unknown) => failure instanceof ReviewFailed && [404, 410].includes(failure.status),
  );
  if (isOff) await forgetMove(project);
  else if (!move.stuck) await file.write(project, { ...move, stuck: true });
  return isOff;
}
