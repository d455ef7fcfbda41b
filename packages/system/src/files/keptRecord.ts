import { Refusal } from '@vantora/studio-contracts/refusal.ts';
import { noteError } from '../reports/noteError.ts';
import { copyFileSync, existsSync, readFileSync, renameSync } from 'node:fs';
import { constants, readFile, writeFile } from 'node:fs/promises';
import { basename } from 'node:path';
import { withFileLock } from '../locks/withFileLock.ts';
import { readInside, writeInside } from './insideProject.ts';
import { jsonText } from './jsonFile.ts';
import { retryWhileBusy, unlessMissing } from './retryWhileBusy.ts';
import { type WriteOptions, writeWhole } from './writeWhole.ts';

/**
 * Small files that hold what a person has chosen or put in order. Each has a second copy beside it, and one that is empty
 * or damaged, as after a power cut or a sync program's mishap, costs nothing: it is set aside and told, and the copy takes
 * its place. What can be found out again at any time needs none of this: see `readJsonOr`.
 */
type Found<Nothing> = Nothing extends readonly unknown[] ? unknown[] : Record<string, unknown>;

/** What the reports call it; the person hears of it. */
export const damagedRecord = 'damagedRecord';

const secondOf = (file: string) => `${file}.last`;

/** `anew`: what can be said without the file and its copy, perhaps from what is left of it. */
export async function readKept<Nothing extends object>(
  file: string,
  nothing: Nothing,
  anew?: (damaged: string) => Promise<Nothing>,
): Promise<Found<Nothing>> {
  const place = inProject(file);
  const read = () =>
    unlessMissing(
      retryWhileBusy(async () => (place ? (await readOwn(...place))?.toString('utf8') : readFile(file, 'utf8'))),
    );
  const text = await read();
  if (text === undefined) return nothing as Found<Nothing>;
  return (
    parse(text, nothing) ??
    withFileLock(file, async () => {
      const now = (await read()) ?? '';
      const value = parse(now, nothing) ?? putSecondBack(file, nothing);
      if (value || !anew) return value ?? (nothing as Found<Nothing>);
      const made = await anew(now);
      await writeKept(file, made).catch((failure: unknown) => noteError(failure, 'keptRecord'));
      return made as Found<Nothing>;
    })
  );
}

/** For what must be known before anything else can begin. */
export function readKeptNow<Nothing extends object>(file: string, nothing: Nothing): Found<Nothing> {
  const text = readNow(file);
  if (text !== undefined) return parse(text, nothing) ?? putSecondBack(file, nothing) ?? (nothing as Found<Nothing>);
  // One that is there may be in a virus scanner's hands: its copy says the same.
  const copy = existsSync(file) ? readNow(secondOf(file)) : undefined;
  return parse(copy ?? '', nothing) ?? (nothing as Found<Nothing>);
}

export async function writeKept(file: string, value: object, options: WriteOptions = {}): Promise<void> {
  const text = jsonText(value);
  const place = inProject(file);
  if (place) await writeInside(...place, text, options);
  else await writeWhole(file, text, options);
  const flag = constants.O_WRONLY | constants.O_CREAT | constants.O_TRUNC | (constants.O_NOFOLLOW ?? 0);
  await writeFile(secondOf(file), text, { flag, mode: options.mode ?? 0o600 }).catch(() => undefined);
}

/** A project may be a stranger's, and its record a link to any file of the person's. */
function inProject(file: string): [project: string, path: string] | undefined {
  const [, project, path] = /^(.+?)[/\\](\.vantora[/\\].+)$/.exec(file) ?? [];
  return project && path ? [project, path] : undefined;
}

/** A link is no record of the app's; the next write takes its place. */
const readOwn = (project: string, path: string) =>
  readInside(project, path).catch((failure: unknown) => {
    if (!(failure instanceof Refusal)) throw failure;
    return undefined;
  });

function parse<Nothing extends object>(text: string, nothing: Nothing): Found<Nothing> | undefined {
  try {
    const value: unknown = JSON.parse(text);
    const isLike = typeof value === 'object' && value !== null && Array.isArray(value) === Array.isArray(nothing);
    return isLike ? (value as Found<Nothing>) : undefined;
  } catch {
    return undefined;
  }
}

function readNow(file: string): string | undefined {
  try {
    return readFileSync(file, 'utf8');
  } catch {
    return undefined;
  }
}

/** So seldom and small that nobody notices the wait. */
function putSecondBack<Nothing extends object>(file: string, nothing: Nothing): Found<Nothing> | undefined {
  const value = parse(readNow(secondOf(file)) ?? '', nothing);
  const aside = `${file}.damaged-${new Date().toISOString().replace(/[:.]/g, '-')}`;
  const name = basename(file);
  try {
    renameSync(file, aside);
    if (value) copyFileSync(secondOf(file), file);
  } catch (failure) {
    noteError(failure, 'setAside');
  }
  const how = value ? 'Its last good copy is in use again' : 'It has been made anew';
  const sentence = `${name} was damaged. ${how}; the damaged file is kept as ${basename(aside)}.`;
  noteError(new Error(sentence), damagedRecord, { aside });
  return value;
}
