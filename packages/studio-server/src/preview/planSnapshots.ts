/*
 * Turns options into a plan and itself writes and deletes nothing. The page is found first, since
 * its length decides where spread moments fall; the ending of the output then decides between a
 * picture's path and a folder. Once the pictures are taken, `sheetOf` pairs them with the plan's
 * stills by position. Options that cannot be met end in a `Refusal`.
 */
import { FILM_PAGE } from '@vantora/studio-contracts/projects/filmPage.ts';
/** What `vantora snapshot` is asked for, the same whether the command takes the stills or the app does it for an agent. */
import { compositionFactsOf, filmDuration } from '@vantora/core/facts/compositionFacts.ts';
import { Refusal } from '@vantora/studio-contracts/refusal.ts';
import type { Folder, ProjectPath, Seconds } from '@vantora/studio-contracts/units.ts';
import { readInside } from '@vantora/system/files/insideProject.ts';
import { drawSheet } from '@vantora/system/pictures/drawSheet.ts';
import { openPicture } from '@vantora/system/pictures/openPicture.ts';
import { readdir } from 'node:fs/promises';
import { extname, join, resolve } from 'node:path';

const mostStills = 40;
const usualCount = 5;

export const SNAPSHOT_OPTIONS = {
  at: { type: 'string', value: 'SECONDS', help: 'One moment, or several with commas between them' },
  range: {
    type: 'string',
    value: 'START,END',
    help: 'Moments spread over this stretch; the whole film without either',
  },
  frames: { type: 'string', value: 'NUMBER', help: `How many are spread; ${usualCount} when left out` },
  composition: { type: 'string', short: 'c', value: 'SCENE', help: 'A scene alone, by its id or its page' },
  output: {
    type: 'string',
    short: 'o',
    value: 'PATH',
    help: 'A .png or .jpg, or a folder; stills are named by their second',
  },
  'no-end': { type: 'boolean', help: 'With --at and a folder: leaves out the last frame, which is taken besides' },
  keep: { type: 'boolean', help: 'Keeps the stills that the folder holds from before' },
  sheet: { type: 'boolean', help: 'One more picture, with all of them side by side' },
  json: { type: 'boolean', help: 'The stills as JSON' },
  describe: { type: 'string' }, // whoever asked looks at them
} as const;

export interface SnapshotPlan {
  page: ProjectPath;
  type: 'png' | 'jpeg';
  /** The picture or the folder that was asked for. */
  output: string;
  stills: { seconds: Seconds; file: string }[];
  /** All of them side by side. */
  sheet?: string;
  /** Stills of an earlier call, which would be taken for new ones. */
  stale: string[];
}

type Options = Partial<Record<keyof typeof SNAPSHOT_OPTIONS, string | boolean>>;

export async function planSnapshots(project: Folder, cwd: Folder, options: Options): Promise<SnapshotPlan> {
  const read = (path: ProjectPath) => readInside(project, path).then(String, () => null);
  const page = await findPage(String(options.composition ?? FILM_PAGE), read);
  const seconds = await filmDuration((await read(page))!, read);
  const output = options.output ? resolve(cwd, String(options.output)) : join(project, '.vantora', 'snapshots');
  // Keeps its dot and its case, such as ".PNG". Undefined means that the output is a folder.
  const ending = /^\.(png|jpe?g)$/i.exec(extname(output))?.[0];
  // `at` wins: beside it, `range` and `frames` are not even checked.
  const asked = options.at === undefined ? spread(options, seconds) : numbersOf('at', options.at);
  // A length that is unknown or 0 adds no last frame.
  const withEnd = options.at !== undefined && !ending && !options['no-end'] && seconds ? [seconds] : [];
  // Files are named by their moment, so a repeated one would be written twice: `--at 2,2,10` in a
  // film of 10 seconds leaves 2 and 10.
  const moments = [...new Set([...asked, ...withEnd])];
  // Counts what was asked for, before repeats are dropped and without the added last frame, so 40
  // moments can give 41 stills.
  if (asked.length > mostStills) throw new Refusal(`Ask for ${mostStills} stills at most.`);

  if (ending) {
    if (options.sheet) throw new Refusal('--sheet wants a folder for --output, or none.');
    // One still takes the path as given. With several, the second goes before the ending:
    // "shot.png" at 1 and 2.5 becomes "shot-1s.png" and "shot-2.5s.png".
    const fileAt = (at: Seconds) =>
      moments.length === 1 ? output : `${output.slice(0, -ending.length)}-${at}s${ending}`;
    const stills = moments.map((at) => ({ seconds: at, file: fileAt(at) }));
    return { page, type: /png/i.test(ending) ? 'png' : 'jpeg', output, stills, stale: [] };
  }
  if (options.sheet && moments.length === 0) throw new Refusal('There are no stills to put side by side.');
  const stills = moments.map((at) => ({ seconds: at, file: join(output, `frame-${at}s.png`) }));
  // A folder that does not exist yet has nothing stale in it.
  const there = options.keep ? [] : await readdir(output).catch(() => []);
  // Matches just the names that this plan gives its stills, so other files in the folder are never
  // listed. Those about to be written again are taken out below: with frames for 1 and 3 there and
  // only 3 asked for, the one for 1 is stale.
  const older = there.filter((name) => /^frame-[\d.]+s\.png$/.test(name)).map((name) => join(output, name));
  return {
    page,
    type: 'png',
    output,
    stills,
    ...(options.sheet && { sheet: join(output, 'sheet.jpg') }),
    stale: older.filter((file) => !stills.some((still) => still.file === file)),
  };
}

/** What the command prints when they are taken. */
export function snapshotReport({ sheet, stills }: SnapshotPlan, json: boolean): string {
  const files = [...stills.map(({ file }) => file), ...(sheet ? [sheet] : [])];
  // Without a sheet, JSON.stringify leaves the `sheet` key out.
  return `${json ? JSON.stringify({ ok: true, stills, sheet }, null, 2) : files.join('\n')}\n`;
}

/** The sheet of a plan that has one. */
export async function sheetOf({ stills }: SnapshotPlan, pictures: readonly Uint8Array[]): Promise<Buffer> {
  // The first picture's size goes for the whole sheet, so there must be at least one, and
  // `pictures` must be in the order of `stills`.
  const { height, width } = await (await openPicture(pictures[0]!)).metadata();
  const frames = stills.map(({ seconds }, at) => ({ label: `${seconds} s`, picture: pictures[at]! }));
  return drawSheet(frames, { width, height });
}

/**
 * A path is looked at directly; anything else is taken for an id and searched for from the film's
 * page through its scenes, nearest first.
 */
async function findPage(wanted: string, read: (path: ProjectPath) => Promise<string | null>): Promise<ProjectPath> {
  const pages = [/\.html?$/i.test(wanted) ? wanted : FILM_PAGE];
  for (const page of pages) {
    const html = await read(page);
    const facts = html === null ? null : compositionFactsOf(html);
    if (facts && (page === wanted || facts.compositionId === wanted)) return page;
    // The loop also visits what is added while it runs. Leaving out pages already listed ends the
    // search where scenes name each other in a circle.
    pages.push(...(facts?.scenes ?? []).filter((scene) => !pages.includes(scene)));
  }
  throw new Refusal(/\.html?$/i.test(wanted) ? `There is no film in ${wanted}.` : `The film has no scene "${wanted}".`);
}

function spread({ range, frames = String(usualCount) }: Options, seconds: Seconds | null): Seconds[] {
  // A lone number makes `end` equal to `start`, so `--range 3` is refused below. A film of unknown
  // length puts every moment at 0, which then becomes one still.
  const [start = 0, end = start, ...more] = range === undefined ? [0, seconds ?? 0] : numbersOf('range', range);
  if (range !== undefined && (end <= start || more.length > 0))
    throw new Refusal(`--range is a start and a later end, such as 2,5, not "${range}".`);
  const count = Number(frames);
  if (!Number.isInteger(count) || count < 1 || count > mostStills)
    throw new Refusal(`--frames is a whole number from 1 to ${mostStills}, not "${frames}".`);
  // A single still comes from the middle, which also avoids dividing 0 by 0. Otherwise both ends
  // are included: 5 over 10 seconds are 0, 2.5, 5, 7.5 and 10.
  const part = (at: number) => (count === 1 ? 0.5 : at / (count - 1));
  return Array.from({ length: count }, (_, at) => Number((start + (end - start) * part(at)).toFixed(2)));
}

function numbersOf(option: string, written: string | boolean): number[] {
  const numbers = String(written)
    .split(',')
    .map((part) => (part.trim() ? Number(part.replace(/s$/, '')) : NaN));
  if (numbers.every((number) => Number.isFinite(number) && number >= 0)) return numbers;
  throw new Refusal(`--${option} takes seconds with commas between them, not "${written}".`);
}
