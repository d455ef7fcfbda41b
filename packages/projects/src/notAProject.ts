/*
 * Explains why a folder cannot be opened as a project, as an error whose sentence suits the place
 * where it is shown. `notProjectError` reads the folder and its direct sub-folders and builds a
 * `NotAProject` from what it finds. `homeProjectMessage` and `pickedFolderHint` then reword that
 * error from `within` and `reason`, without reading the disk again, and hand back other failures
 * as they came. `openProject` tries to move the files up from `inner` before it falls back on the
 * message.
 */
import { FILM_PAGE } from '@vantora/studio-contracts/projects/filmPage.ts';
import { Refusal } from '@vantora/studio-contracts/refusal.ts';
import { markFailure } from '@vantora/system/reports/markFailure.ts';
import type { Dirent } from 'node:fs';
import { lstat, readdir, realpath } from 'node:fs/promises';
import { tmpdir } from 'node:os';
import { join, relative } from 'node:path';

import { isVantoraProject, namesIn } from './projectFolder.ts';

export type NotProjectReason = 'nested-project' | 'no-index' | 'empty-folder' | 'invalid-manifest';

interface NotProjectFacts {
  reason: NotProjectReason;
  /** What the folder looks like, in numbers, for reports. */
  shape?: string;
  /** The sub-folders that hold a project. */
  within?: string[];
  /** The one sub-folder that does, as a full path. */
  inner?: string;
}

/**
 * `notProjectError` sets `inner` only when exactly one sub-folder holds a project. `readOrMoveUp`
 * moves files whenever it is set, so with several candidates it has to stay undefined, or one
 * would be picked for the person.
 */
export class NotAProject extends Refusal {
  readonly reason: NotProjectReason;
  readonly within: string[];
  readonly inner: string | undefined;

  constructor(sentence: string, { reason, shape, within = [], inner }: NotProjectFacts, options?: ErrorOptions) {
    super(sentence, options);
    this.reason = reason;
    this.within = within;
    this.inner = inner;
    // Only the reason and the counts are handed over here; `within` and `inner` hold names from
    // the person's disk.
    markFailure(this, { reason, ...(shape && { shape }) });
  }
}

/** Why a folder without `index.html` is no project. */
export async function notProjectError(folder: string): Promise<NotAProject> {
  const entries = await readdir(folder, { withFileTypes: true });
  // A folder with nothing but `.git` in it therefore counts as empty, while `folderShape` still
  // gets all entries and reports `hidden:1`.
  const visible = entries.filter(({ name }) => !name.startsWith('.'));
  const within: string[] = [];
  for (const entry of visible) {
    // One that cannot be read says nothing of the folder itself.
    const names = entry.isDirectory() ? await namesIn(join(folder, entry.name)).catch(() => []) : [];
    if (isVantoraProject(names)) within.push(entry.name);
  }
  const start = `No Vantora project at ${folder}: `;
  if (within.length === 1) {
    const inner = join(folder, within[0]!);
    return new NotAProject(`${start}its project is one folder down, in ${within[0]}.`, {
      reason: 'nested-project',
      within,
      inner,
    });
  }
  if (within.length) {
    const sentence = `${start}its project is in more than one folder inside it: ${within.join(', ')}.`;
    return new NotAProject(sentence, { reason: 'nested-project', within });
  }
  const shape = await folderShape(folder, entries);
  return visible.length
    ? new NotAProject(`${start}it has no index.html.`, { reason: 'no-index', shape })
    : new NotAProject(`${start}the folder is empty.`, { reason: 'empty-folder', shape });
}

/**
 * `nested-project` needs no sentence here, because its errors have a filled `within` and are
 * worded from that. A reason without an entry keeps the message it came with.
 */
const homeSentences: Partial<Record<NotProjectReason, string>> = {
  'no-index': "This project's index.html is missing: put it back to open the project, or remove it from Home.",
  'empty-folder': "This project's folder is empty: put its files back to open the project, or remove it from Home.",
};

/** The same failure in the words of the list of projects. */
export function homeProjectMessage(failure: unknown): unknown {
  // The message is changed on the same object, so the class, `reason` and `inner` survive for
  // whoever catches it next.
  if (!(failure instanceof NotAProject)) return failure;
  const { reason, within } = failure;
  if (within.length === 1) {
    failure.message = `This project's files are one folder down, in “${within[0]}”: move them back up to open the project, or remove it from Home.`;
  } else if (within.length) {
    failure.message = `This project's files are in more than one folder inside it (${within.join(', ')}): move the right one's files back up to open the project, or remove it from Home.`;
  } else failure.message = homeSentences[reason] ?? failure.message;
  return failure;
}

/** Help for who picked the folder above the project that was looked for. */
export function pickedFolderHint(failure: unknown): unknown {
  if (!(failure instanceof NotAProject) || !failure.within.length) return failure;
  const { within } = failure;
  const sentence =
    within.length === 1
      ? `That folder holds your project one folder down, in “${within[0]}”: choose “${within[0]}” instead.`
      : `That folder holds more than one project folder (${within.join(', ')}): choose the one that is this project.`;
  // Unlike the rewording for Home this is a new error, with the first one kept as its `cause`;
  // `inner` is not carried over.
  return new NotAProject(sentence, { reason: 'nested-project', within }, { cause: failure });
}

/** Tells reports what kind of folder it was, without a name. */
async function folderShape(folder: string, entries: Dirent[]): Promise<string> {
  const names = entries.map(({ name }) => name.toLowerCase());
  // A `Dirent` of a link is no directory, even if the link leads to one, so it ends up under
  // `files`.
  const folders = entries.filter((entry) => entry.isDirectory()).length;
  const isLink = (await lstat(folder)).isSymbolicLink();
  // Both paths are resolved first, since the temp folder may itself be reached through a link. A
  // result such as `../../home/film` lies outside it and gives `temp:0`.
  const place = relative(await realpath(tmpdir()), await realpath(folder));
  const counts = {
    json: Number(names.includes('project.json')),
    index: Number(names.includes(FILM_PAGE)),
    html: names.filter((name) => /\.html?$/.test(name)).length,
    files: entries.length - folders,
    dirs: folders,
    vna: Number(entries.some(({ name }) => name === 'vantora.json')),
    hidden: Number(names.some((name) => name.startsWith('.'))),
    link: Number(isLink),
    temp: Number(!place.startsWith('..')),
  };
  // Gives one line such as `json:0 index:0 html:1 files:3 dirs:2 …`; a count of 12000 is written
  // as 9999.
  return Object.entries(counts)
    .map(([key, count]) => `${key}:${Math.min(count, 9999)}`)
    .join(' ');
}
