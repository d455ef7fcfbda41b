import type { AgentJob, FileEdit } from '@vantora/studio-contracts/jobs/agentJob.ts';
import { hiddenFromMedia, kindOf } from '@vantora/studio-contracts/media/mediaKinds.ts';
import type { Epoch, ProjectPath } from '@vantora/studio-contracts/units.ts';
import { editsWords, elementWords } from './fileEditWords.ts';
import { fileWords, FILM_PAGE, isPage } from './fileWords.ts';

export interface RunChange {
  key: string;
  path: ProjectPath;
  /** What has changed inside the page; none for the page or file as a whole. */
  element?: FileEdit['name'];
  title: string;
  /** What is different now. */
  detail: string;
  at?: Epoch;
}

/** A page of which more than this has changed is told as a whole. */
const mostElements = 4;

/** What a run has changed, as the person knows it: the film and its scenes before files. */
export function runChanges({
  changedFiles = [],
  fileEdits = {},
  log,
}: Pick<AgentJob, 'changedFiles' | 'fileEdits' | 'log'>): RunChange[] {
  const writes = log.flatMap((entry) => (entry.kind === 'write' ? [entry] : []));
  const paths = [...new Set([...writes.map(({ path }) => path), ...changedFiles])];
  const shown = paths.filter((path) => !hiddenFromMedia(path));
  // Style sheets and licences say nothing beside the pages that they came with.
  const seen = shown.filter((path) => isPage(path) || kindOf(path) !== 'other');
  return (seen.length > 0 ? seen : shown)
    .sort((one, other) => rank(one) - rank(other))
    .flatMap((path) => {
      const write = writes.find((entry) => entry.path === path);
      const time = write?.times?.at(-1) ?? write?.at;
      const at = time === undefined ? {} : { at: time };
      return changesOf(path, fileEdits[path] ?? [], write?.created).map((change) => ({ ...change, path, ...at }));
    });
}

const rank = (path: ProjectPath) => (path === FILM_PAGE ? 0 : isPage(path) ? 1 : kindOf(path) === 'other' ? 3 : 2);

function changesOf(path: ProjectPath, edits: readonly FileEdit[], created = false): Omit<RunChange, 'path' | 'at'>[] {
  const elements = new Map<string, FileEdit[]>();
  for (const edit of edits) {
    const key = edit.name.id ?? edit.name.vna ?? '';
    elements.set(key, [...(elements.get(key) ?? []), edit]);
  }
  if (!created && elements.size > 0 && elements.size <= mostElements) {
    return [...elements].map(([key, own]) => ({
      key: `${path}#${key}`,
      element: own[0]!.name,
      title: elementWords(own[0]!.name),
      detail: editsWords(own),
    }));
  }
  const detail = elements.size > 0 ? `${elements.size} things changed` : 'Changed';
  return [
    {
      key: path,
      title: path === FILM_PAGE ? 'The film' : fileWords(path),
      detail: created ? newWords(path) : detail,
    },
  ];
}

const newWords = (path: ProjectPath) => (path === FILM_PAGE ? 'Made' : isPage(path) ? 'New scene' : 'New file');
