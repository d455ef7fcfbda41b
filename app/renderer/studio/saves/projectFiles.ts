import { type ProjectAnswer, projectAddress } from '@vantora/studio-contracts/projects/projectRoutes.ts';
import {
  WRITE_TOKEN_HEADER,
  type FileConflict,
  type StepInfo,
  type WriteRequest,
  type Written,
} from '@vantora/studio-contracts/history/write.ts';
import type { ProjectPath } from '@vantora/studio-contracts/units.ts';
import { track } from '../../frame/reports.ts';
import { StudioFileConflictError, StudioRequestError } from './saveErrors.ts';
import { withSaveRetry } from './withSaveRetry.ts';

/** One file's text before and after an edit. */
export interface TextChange {
  path: ProjectPath;
  before: string;
  after: string;
}

/** Tokens of this page's writes, so that their echo from the disk is known as such. */
const ownWrites = new Set<string>();
const MOST_KEPT = 200;

export const isOwnWrite = (token: string): boolean => ownWrites.has(token);

/**
 * An answer that never comes would hold up every later edit, and undo with them. It counts from before the request has
 * left: a browser opens six connections at a time, and one that is given up begins again at the end of the row. Milliseconds.
 */
const LONGEST_WAIT = 60_000;

export async function readProjectFile(projectId: string, path: ProjectPath): Promise<string> {
  const began = performance.now();
  const unread = (failure: unknown, ...reason: unknown[]): never => {
    track(['sdk_session_unavailable:read', ...reason.filter((part) => part !== undefined)].join(':'));
    throw failure;
  };
  if (/\0|(?:^|[\\/])\.\.(?:[\\/]|$)/.test(path)) unread(new Error(`Unsafe path: ${path}`), 'unsafe_path');
  const signal = AbortSignal.timeout(LONGEST_WAIT);
  const answer = await fetch(projectAddress(projectId, 'files', path), { signal }).catch((failure: unknown) =>
    unread(failure, 'network', Math.round(performance.now() - began), document.visibilityState),
  );
  if (!answer.ok) {
    const { why } = (await answer
      .clone()
      .json()
      .catch(() => ({}))) as { why?: unknown };
    const what = `Failed to read ${path}`;
    const missing = `${what}: it is missing. Put it back, or ask your agent to write it anew.`;
    const failure =
      answer.status === 404 ? new StudioRequestError(missing, answer.status) : await requestError(answer, what);
    unread(failure, 'http_error', answer.status, why);
  }
  const contentType = answer.headers.get('content-type')?.split(';')[0];
  const { content } = (await answer
    .json()
    .catch((failure: unknown) => unread(failure, 'invalid_json', contentType))) as { content?: unknown };
  return typeof content === 'string' ? content : unread(new Error(`Missing file contents for ${path}`), 'no_content');
}

export async function listProjectFiles(projectId: string): Promise<ProjectPath[]> {
  const answer = await fetch(projectAddress(projectId, ''), { signal: AbortSignal.timeout(LONGEST_WAIT) });
  if (!answer.ok) throw await requestError(answer, "The project's files could not be listed");
  return ((await answer.json()) as ProjectAnswer<''>).files;
}

/** All files or none, as one step of the project's history. */
export async function saveProjectFiles(
  projectId: string,
  step: StepInfo,
  changes: readonly TextChange[],
): Promise<Written> {
  const token = crypto.randomUUID();
  ownWrites.add(token);
  for (const oldest of ownWrites) {
    if (ownWrites.size <= MOST_KEPT) break;
    ownWrites.delete(oldest);
  }
  const body = JSON.stringify({ ...step, files: [...changes] } satisfies WriteRequest);
  return withSaveRetry(async () => {
    const answer = await fetch(projectAddress(projectId, 'write'), {
      method: 'POST',
      headers: { 'content-type': 'application/json', [WRITE_TOKEN_HEADER]: token },
      body,
      signal: AbortSignal.timeout(LONGEST_WAIT),
    });
    if (answer.status === 409) {
      // A refusal with a sentence has the same status, and names no file.
      const conflict = (await answer.clone().json()) as Partial<FileConflict>;
      if (conflict.path !== undefined) {
        const attempted = changes.find(({ path }) => path === conflict.path)?.after ?? '';
        throw new StudioFileConflictError(conflict as FileConflict, attempted);
      }
    }
    if (!answer.ok) throw await requestError(answer, 'Your edit could not be saved');
    return (await answer.json()) as ProjectAnswer<'write'>;
  });
}

async function requestError(answer: Response, what: string): Promise<StudioRequestError> {
  const words = (await answer.json().catch(() => undefined)) as { error?: unknown } | undefined;
  return new StudioRequestError(`${what}: ${String(words?.error ?? answer.status)}`, answer.status);
}
