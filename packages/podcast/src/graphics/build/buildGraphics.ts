/*
 * Approves the graphics that are to be built, cuts out people, fetches Moments, checks custom
 * pages, and settles for each graphic whether it is built or why not. Work runs one job after
 * another, with progress told before and after each. Reasons gather in one map by id while new
 * sources go into the list, and both meet in the settling at the end. The caller gets the new
 * list, the files that were made and, if something is left to make or mend, a request for another
 * run.
 */
import type {
  Graphic,
  GraphicsBuild,
  GraphicsBuilt,
  GraphicsList,
} from '@vantora/studio-contracts/podcast/graphics.ts';
import type { Moment } from '@vantora/studio-contracts/bridge/areas/moments.ts';
import type { Folder } from '@vantora/studio-contracts/units.ts';
import { existsSync } from 'node:fs';
import { join } from 'node:path';
import { customProblems } from '../checkList.ts';
import { isMomentId } from '../checkGraphics.ts';
import { placeGraphics } from '../cutWords.ts';
import { filmFactsOf } from '../draw/drawCut.ts';
import { nameOf } from '../draw/drawGraphic.ts';
import type { GraphicsParts } from '../graphicsParts.ts';
import type { Cut } from '../readCut.ts';
import { type CutOutMade, cutOutPerson, mostCutOuts } from './cutOuts.ts';

/**
 * Those beyond it are not fetched, and their reason asks for another build.
 */
const mostMoments = 4;

interface BuildWork {
  list: GraphicsList;
  cut: Cut;
  html: string;
  register: string | undefined;
  /** Only this graphic. */
  only: string | undefined;
  signal: AbortSignal;
}

export interface BuildResult extends GraphicsBuilt {
  list: GraphicsList;
  /**
   * Made files with the place they go to; they count as built by that place, even if nothing is
   * there on the disk yet.
   */
  files: NonNullable<CutOutMade['file']>[];
}

/** Makes what no template can draw. One graphic that cannot be made keeps none of the others back. */
export async function buildGraphics(
  project: Folder,
  { cut, html, list, only, register, signal }: BuildWork,
  parts: GraphicsParts,
): Promise<BuildResult> {
  // Who builds has looked the graphics over.
  let items = list.items.map((graphic): Graphic => {
    // Removed graphics, and those outside the chosen one, keep their status and their old reason.
    if (graphic.removed || (only !== undefined && graphic.id !== only)) return graphic;
    // The old reason goes, so that a chosen graphic is judged only by this build.
    const { failed: _, ...rest } = graphic;
    return { ...rest, status: 'approved' };
  });
  // These are the very objects of the list at this point. The includes below compare by identity,
  // so they have to run before change puts copies in their place.
  const standing = items.filter(({ id, removed }) => !removed && (only === undefined || id === only));
  const { placed } = placeGraphics(standing, cut.words);
  // The limit counts over the whole cut, even when one graphic is built alone: the seventh in time
  // stays out either way.
  const behind = placeGraphics(
    items.filter(({ kind, removed }) => kind === 'behind' && !removed),
    cut.words,
  ).placed.toSorted((one, other) => one.start - other.start);
  // Cut to the limit first and narrowed to the chosen ones after; the other way round, a graphic
  // built alone would always fit.
  const cutOuts = behind.slice(0, mostCutOuts).filter(({ graphic }) => standing.includes(graphic));
  const toPort = placed.filter(({ graphic }) => graphic.source.moment);
  const failures = new Map<string, string>();
  for (const { graphic } of behind.slice(mostCutOuts))
    if (standing.includes(graphic))
      failures.set(graphic.id, `a cut takes ${mostCutOuts} cutouts at most; this one is left out`);

  // All jobs are listed as waiting from the start, cutouts before Moments, which is the order they
  // run in.
  const jobs: GraphicsBuild['jobs'] = [
    ...cutOuts.map(({ graphic }) => ({ id: graphic.id, kind: 'cutout' as const, state: 'waiting' as const })),
    ...toPort.map(({ graphic }) => ({ id: graphic.id, kind: 'moment' as const, state: 'waiting' as const })),
  ];
  const tell = (id: string, state: 'now' | 'done' | 'failed', more: Partial<GraphicsBuild> = {}) => {
    for (const job of jobs) if (job.id === id) job.state = state;
    // A copy is sent, because the same job objects change their state later on.
    parts.tellBuild(project, { jobs: structuredClone(jobs), ...more });
  };
  const change = (id: string, now: Partial<Graphic>) =>
    (items = items.map((graphic) => (graphic.id === id ? { ...graphic, ...now } : graphic)));

  const files: BuildResult['files'] = [];
  const film = filmFactsOf(html);
  for (const [place, one] of cutOuts.entries()) {
    const { id } = one.graphic;
    tell(id, 'now', { cutting: { name: nameOf(one.graphic), at: place + 1, of: cutOuts.length } });
    const made = await cutOutPerson(project, one, { cut, film, register, signal }, parts);
    // The source is taken over even when the cutting out failed; the reason is kept apart from it.
    change(id, { source: made.source });
    if (made.failed !== undefined) failures.set(id, made.failed);
    if (made.file) files.push(made.file);
    tell(id, made.failed === undefined ? 'done' : 'failed');
  }

  // Asked for only when a Moment is wanted. A failed request becomes an empty list, which
  // fetchMoment reports as out of reach.
  const known = toPort.length ? await parts.moments().catch(() => []) : [];
  let fetched = 0;
  for (const [place, { graphic }] of toPort.entries()) {
    tell(graphic.id, 'now', { porting: nameOf(graphic) });
    // The place counts, not the success: the fifth waits for another build even if the first four
    // failed.
    const why =
      place < mostMoments
        ? await fetchMoment(project, graphic.source.moment!.id, known, parts)
        : `a build makes ${mostMoments} Moments at most; build again for this one`;
    if (why === undefined) fetched++;
    else failures.set(graphic.id, why);
    tell(graphic.id, why === undefined ? 'done' : 'failed');
  }

  let isToMend = false;
  // Looks at custom pages outside the chosen one too. A problem found there enters their reasons
  // only if they are approved already.
  for (const graphic of items.filter(({ removed, source }) => !removed && source.custom)) {
    const problems = await customProblems(project, graphic, { cut, register });
    if (!problems.length) continue;
    failures.set(graphic.id, problems.join('; '));
    // Only a faulty page that came from a Moment asks for another run; other custom pages just get
    // their reason.
    isToMend ||= graphic.source.custom?.moment !== undefined;
  }
  parts.tellBuild(project, null);

  const placing = new Set(files.map(({ to }) => to));
  const settled = items.map((graphic): Graphic => {
    // What is still proposed was not part of this build and is passed on as it is.
    if (graphic.removed || graphic.status !== 'approved') return graphic;
    const { failed: before, ...rest } = graphic;
    // A reason from this build comes first, even if the file exists. What is built loses any older
    // reason; the rest keep theirs or get one from notMade. A Moment fetched without trouble thus
    // still reads as to be made, until its page is there.
    const why =
      failures.get(graphic.id) ?? (isBuilt(project, graphic, placing) ? undefined : (before ?? notMade(graphic)));
    return why === undefined ? rest : { ...rest, failed: why };
  });
  const mine = settled.filter(({ id, removed }) => !removed && (only === undefined || id === only));
  // One graphic built alone does not finish the list while others that stand are still proposed.
  const isOpen = settled.some(({ removed, status }) => !removed && status === 'proposed');
  return {
    list: { ...list, stage: isOpen ? 'proposed' : 'built', items: settled },
    files,
    built: mine.filter(({ failed }) => failed === undefined).map(({ id }) => id),
    failed: mine.flatMap(({ failed, id }) => (failed === undefined ? [] : [{ id, why: failed }])),
    ...((fetched > 0 || isToMend) && { run: 'build' as const }),
  };
}

/**
 * Gives the reason for a failure, or undefined once the Moment is fetched. Errors become text
 * here, so one bad Moment does not end the build.
 */
async function fetchMoment(
  project: Folder,
  id: string,
  known: readonly Moment[],
  { fetchMoment: fetch }: GraphicsParts,
): Promise<string | undefined> {
  if (!isMomentId(id)) return `"${id}" is not a Moment id`;
  // An empty list is taken as one that could not be reached, so that the id is not blamed for it.
  if (!known.length) return 'the Moments list cannot be reached now; build again in a while';
  const moment = known.find((one) => one.id === id);
  if (!moment) return `"${id}" is not a Moment in the Moments list now`;
  if (!moment.bundle) return `the Moment "${moment.name ?? id}" has no bundle to fetch`;
  if (!fetch) return 'Moments cannot be fetched in this version of Vantora; draw it instead';
  try {
    await fetch(project, moment);
    return undefined;
  } catch (failure) {
    return `Couldn't fetch the Moment "${moment.name ?? id}": ${(failure as Error).message}`;
  }
}

/**
 * Drawn and catalog graphics need no file of their own. The others need one that is on the disk or
 * among those just made.
 */
function isBuilt(project: Folder, { source }: Graphic, placing: ReadonlySet<string>): boolean {
  if (source.drawn || source.catalog) return true;
  const file = source.custom?.file ?? source.picture?.path ?? source.matte?.file;
  return file !== undefined && (placing.has(file) || existsSync(join(project, file)));
}

/**
 * Picks the words by the kind of source, for graphics without a file and without any other reason.
 */
function notMade({ source }: Graphic): string {
  if (source.picture) return 'its picture is still to be made or chosen';
  if (source.moment) return 'it is still to be made from its Moment';
  if (source.matte) return 'the person is not cut out yet';
  return source.custom ? 'its page is missing' : 'nothing says what it is made from';
}
