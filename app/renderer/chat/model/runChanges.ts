import type { AgentJob, FileEdit } from '@vantora/studio-contracts/jobs/agentJob.ts';
import { hiddenFromMedia, kindOf } from '@vantora/studio-contracts/media/mediaKinds.ts';
import type { Epoch, ProjectPath } from '@vantora/studio-contracts/units.ts';
import { fileWords, FILM_PAGE, isPage } from './fileWords.ts';
import { fileEditWords } from './fileEditWords.ts';

export interface RunChange {
  path: ProjectPath;
  title: string;
  /** What is different now. */
  detail: string;
  at?: Epoch;
}

/** What a run has changed, as the person knows it: films and scenes before files. */
export function runChanges(job: Pick<AgentJob, 'log' | 'fileEdits' | 'changedFiles'>): RunChange[] {
  const writes = job.log.flatMap((entry) => (entry.kind === 'write' ? [entry] : []));
  const known = new Set(writes.map(({ path }) => path));
  const unheard = (job.changedFiles ?? []).filter((path) => !known.has(path));
  const changes = [
    ...writes.map(({ at, created, path, times }) => ({ path, at: times?.at(-1) ?? at, created, times: times?.length })),
    ...unheard.map((path) => ({ path, at: undefined, created: undefined, times: undefined })),
  ];
  return changes
    .filter(({ path }) => !hiddenFromMedia(path))
    .sort((one, other) => rank(one.path) - rank(other.path))
    .map(({ at, created, path, times }) => ({
      path,
      title: path === FILM_PAGE ? 'The film' : fileWords(path),
      detail: editsDetail(job.fileEdits?.[path]) ?? (created ? newWords(path) : changedWords(times)),
      ...(at !== undefined && { at }),
    }));
}

const rank = (path: ProjectPath) => (path === FILM_PAGE ? 0 : isPage(path) ? 1 : kindOf(path) === 'other' ? 3 : 2);

function newWords(path: ProjectPath) {
  if (isPage(path)) return path === FILM_PAGE ? 'Made' : 'New scene';
  return 'New file';
}

const changedWords = (times = 1) => (times > 1 ? `Changed ${times} times` : 'Changed');

function editsDetail(edits: readonly FileEdit[] = []) {
  const words = edits.map(fileEditWords);
  const [first] = words;
  if (first === undefined) return undefined;
  return words.length === 1 ? first : `${first} and ${words.length - 1} more`;
}
