import type { Folder } from '@vantora/studio-contracts/units.ts';
import { randomUUID } from 'node:crypto';
import { z } from 'zod';
import { SpaceMoveFailed } from '../client/failureWords.ts';
import type { ReviewClient } from '../client/reviewClient.ts';
import { ReviewFailed, isReviewFailure } from '../client/reviewFailed.ts';
import { projectFile, RecordRefused } from './projectFile.ts';

/** The service that people use; records of others lie beside its own. */
const usualSite = 'prod';
const longestTitle = 255;

const registration = z.object({
  studio_project_id: z.string().min(1),
  title: z.string(),
  client_operation_id: z.string().min(1),
});

/** Which review project a folder belongs to. */
const record = z.object({
  /** What the folder is called at the service, made once. */
  studioProjectId: z.string().min(1),
  spaceId: z.string().nullable().default(null),
  projectId: z.string().nullable().default(null),
  /** Its page has been opened from here. */
  opened: z.boolean().default(false),
  /** The service has said that the review project is gone. */
  removed: z.boolean().default(false),
  /** Under way: a retry sends the same. */
  registration: registration.nullable().default(null),
  site: z.string().default(usualSite),
  ownerEmail: z.string().nullable().default(null),
  /** What its page is called. */
  title: z.string().nullable().default(null),
});
export type ReviewRecord = z.infer<typeof record>;

let site = usualSite;
/** At start, for a copy of the app that works with another service. */
export const setReviewSite = (name: string): void => void (site = name);

const fileFor = (name: string) => projectFile(name === usualSite ? 'review.json' : `review-${name}.json`, record);

export async function readReviewRecord(project: Folder): Promise<ReviewRecord | undefined> {
  const found = await fileFor(site).read(project);
  if (found && found.site !== site)
    throw new RecordRefused(`This project was shared on ${found.site}. Switch to it, or share a copy of the project.`);
  return found;
}

export const writeReviewRecord = (project: Folder, next: ReviewRecord) => fileFor(site).write(project, next);
export const forgetReviewRecord = (project: Folder) => fileFor(site).remove(project);

export const removedProject = () => new ReviewFailed(410, 'review_project_removed');

/** The record to share with, in the workspace that was asked for. */
export async function ensureReviewRecord(project: Folder, asked: string | null): Promise<ReviewRecord> {
  const found = await readReviewRecord(project);
  if (found?.removed) throw removedProject();
  if (found?.projectId) return found;
  const spaceId = asked ?? found?.spaceId ?? null;
  if (found && found.spaceId === spaceId) return found;
  const next = record.parse({ studioProjectId: found?.studioProjectId ?? randomUUID(), spaceId, site });
  await writeReviewRecord(project, next);
  return next;
}

/** Never half a character. */
export const titleFor = (title: string): string => title.slice(0, longestTitle).replace(/[\uD800-\uDBFF]$/, '');

/** Answers the review project that the folder has at the service from now on. */
export async function registerReviewProject(
  client: Pick<ReviewClient, 'project' | 'register'>,
  project: Folder,
  before: ReviewRecord,
  title: string,
): Promise<string> {
  const isRetry = before.registration !== null;
  const body = before.registration ?? {
    studio_project_id: before.studioProjectId,
    title: titleFor(title),
    client_operation_id: randomUUID(),
  };
  await writeReviewRecord(project, { ...before, registration: body });
  const answer = await client.register(body, before.spaceId).catch(async (failure: unknown) => {
    if (!isReviewFailure(failure, 'space_forbidden')) throw failure;
    await writeReviewRecord(project, { ...before, registration: body, spaceId: null });
    throw new SpaceMoveFailed('space_forbidden', {}, failure);
  });
  if (answer.created || (isRetry && (await isOf(client, answer.project_id, body.studio_project_id))))
    return answer.project_id;
  await writeReviewRecord(project, before);
  throw new ReviewFailed(409, 'review_project_changed');
}

const isOf = async (client: Pick<ReviewClient, 'project'>, id: string, studioProjectId: string) =>
  (await client.project(id)).studio_project_id === studioProjectId;

/** The service has removed it: nobody works with it until the person shares again. */
export async function markRemoved(project: Folder, projectId: string): Promise<void> {
  const now = await readReviewRecord(project);
  if (now?.projectId === projectId && !now.removed) await writeReviewRecord(project, { ...now, removed: true });
}
