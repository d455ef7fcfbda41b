/*
 * Fetches what a list is judged by, runs the checks, and joins their answers into one list of
 * sentences. Words, counts and sources are judged over all entries; Moments and files only for
 * graphics that are well formed and not removed. The check of a single page can also be called by
 * itself.
 */
import type { Folder } from '@vantora/studio-contracts/units.ts';
import type { Graphic } from '@vantora/studio-contracts/podcast/graphics.ts';
import { isGraphic } from './checkEntry.ts';
import { pictureProblem, portedProblems } from './checkFiles.ts';
import { checkGraphics, isMomentId, momentOf } from './checkGraphics.ts';
import { placeGraphics, windowOf } from './cutWords.ts';
import type { GraphicsParts } from './graphicsParts.ts';
import type { Cut } from './readCut.ts';

/** All that keeps a list from being drawn: its words and counts, its Moments, and the files that it names. */
export async function checkList(
  project: Folder,
  entries: readonly unknown[],
  { cut, register }: { cut: Cut; register: string | undefined },
  { catalog, moments, peopleOf }: Pick<GraphicsParts, 'catalog' | 'moments' | 'peopleOf'>,
): Promise<string[]> {
  const { duration, words } = cut;
  const people = await peopleOf(project);
  // A catalog that cannot be had counts as empty, so the other checks still run.
  const items = (await catalog().catch(() => [])).map(({ item }) => item);
  // People are passed on only when there are some to go by; otherwise names are not judged.
  const problems = checkGraphics(entries, words, { duration, register, catalog: items, ...(people && { people }) });
  const standing = entries.filter(isGraphic).filter(({ removed }) => !removed);

  const borrowed = standing.flatMap((graphic) => momentOf(graphic) ?? []);
  // The Moments are fetched only if a graphic borrows one.
  const known = new Set(borrowed.length ? (await moments().catch(() => [])).map(({ id }) => id) : []);
  const ofMoments = standing.flatMap((graphic) => {
    const moment = momentOf(graphic);
    // A Moment source without an id goes on, to be reported with empty quotes.
    if (moment === undefined && !graphic.source.moment) return [];
    // Where no Moments are known, only the form of the id can be tested.
    if (known.size ? known.has(moment!) : isMomentId(moment)) return [];
    return [`${graphic.id}: "${moment ?? ''}" is not a Moment; pick one from podcast.findMoments`];
  });

  // Promise.all keeps the order, which is how each answer finds its graphic by place below.
  const ofFiles = await Promise.all(
    standing.map(async (graphic) => {
      const { custom, picture } = graphic.source;
      if (picture?.path) return [(await pictureProblem(project, picture.path)) ?? []].flat();
      return custom ? customProblems(project, graphic, { cut, register }) : [];
    }),
  );
  return [
    ...problems,
    ...ofMoments,
    ...ofFiles.flatMap((found, place) => found.map((problem) => `${standing[place]!.id}: ${problem}`)),
  ];
}

/** A page that an agent has made must fit the time in which its graphic is seen. */
export async function customProblems(
  project: Folder,
  graphic: Graphic,
  { cut, register }: { cut: Cut; register: string | undefined },
): Promise<string[]> {
  const { placed } = placeGraphics([graphic], cut.words);
  // Words that are not in the cut give no answer here, because checkGraphics reports them.
  if (!placed[0] || !graphic.source.custom) return [];
  // The page may last longer than the words, as the hold and the exit are part of the window, up
  // to the end of the cut.
  const { end, start } = windowOf(placed[0], { duration: cut.duration, register });
  return portedProblems(project, String(graphic.source.custom.file), end - start);
}
