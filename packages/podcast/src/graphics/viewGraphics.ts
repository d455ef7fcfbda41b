/*
 * Joins the saved list of graphics with the current cut, so that each graphic carries its times on
 * the film, a title, a credit and notes on what it lacks. Without a cut that has words it returns
 * early with no items and a note, though stage, people and duration are still filled in. Otherwise
 * the footage profile comes first, because the pace, the palette and the look are all derived from
 * it, and the pace in turn decides the windows of the graphics.
 */
import type { Graphic, GraphicsView, PlacedGraphic } from '@vantora/studio-contracts/podcast/graphics.ts';
import { FILM_PAGE } from '@vantora/studio-contracts/projects/filmPage.ts';
import type { Folder } from '@vantora/studio-contracts/units.ts';
import { readInside } from '@vantora/system/files/insideProject.ts';
import { readRows } from '../episode/readEpisode.ts';
import { cutOutsNeeded } from './build/cutOuts.ts';
import { placeGraphics, windowOf } from './cutWords.ts';
import { nameOf } from './draw/drawGraphic.ts';
import type { GraphicsParts } from './graphicsParts.ts';
import { readGraphics } from './graphicsRecord.ts';
import { readProfile } from './look/footageProfile.ts';
import { lookFor, profileOf } from './overlay.ts';
import { noCut, readCut } from './readCut.ts';

const notInCut = 'its words are not in the cut now, so it is not drawn';

interface ViewOptions {
  measure: boolean;
  creditsOf: (items: readonly Graphic[]) => Promise<Map<string, string>>;
}

/** The graphics of a cut for pages and agents; nothing of them changes. */
export async function viewGraphics(
  project: Folder,
  { creditsOf, measure }: ViewOptions,
  parts: GraphicsParts,
): Promise<GraphicsView> {
  const [list, cut, people = []] = await Promise.all([
    readGraphics(project),
    readCut(project),
    parts.peopleOf(project),
  ]);
  const { items = [], settled, stage = 'proposed' } = list ?? {};
  // A cut in which nobody speaks has a length all the same.
  const duration = cut?.duration ?? (await readRows(project))?.duration ?? 0;
  // Shared by both ways out, so a view without a cut still tells whether a list was saved.
  const base = { stage, saved: list !== undefined, ...(settled && { settled }), people, duration };
  if (!cut) return { ...base, register: null, palette: null, look: null, items: [], note: noCut };

  const html = measure ? (await readInside(project, FILM_PAGE)).toString('utf8') : '';
  // Measuring needs the film page and may bring a note; otherwise the stored profile is taken as
  // it is, and may be missing.
  const { note, profile } = measure
    ? await profileOf(project, cut, html, parts)
    : { profile: await readProfile(project), note: undefined };
  // A pace written in the list wins over the one from the footage.
  const register = list?.register ?? profile?.register ?? null;
  // Fonts are left out of the view. Without a profile `look` is an empty object, which the test
  // for `panel` below turns into null.
  const { fonts: _, ...look } = profile ? await lookFor(project, list ?? {}, profile, parts) : { fonts: [] };
  const { placed } = placeGraphics(items, cut.words);
  const credits = await creditsOf(items);
  const seen = items.map((graphic): PlacedGraphic => {
    // Matched by identity, not by id, so `items` must be the same objects that were handed to
    // `placeGraphics`.
    const place = placed.find((one) => one.graphic === graphic);
    const window = place && windowOf(place, { duration: cut.duration, register });
    const credit = credits.get(graphic.id);
    const { picture } = graphic.source;
    return {
      ...graphic,
      start: window?.start ?? null,
      end: window?.end ?? null,
      title: nameOf(graphic),
      ...(credit !== undefined && { credit }),
      ...(picture && !picture.path && { needsPicture: true }),
      ...(!place && { note: notInCut }),
    };
  });
  // Removed graphics stay in `items` of the view, but no cut-outs are asked for on their account.
  const standing = placed.filter(({ graphic }) => !graphic.removed);
  return {
    ...base,
    register,
    palette: profile?.palette ?? null,
    look: 'panel' in look ? look : null,
    items: seen,
    toCut: cutOutsNeeded(project, standing, { cut, register }),
    ...(note !== undefined && { note }),
  };
}
