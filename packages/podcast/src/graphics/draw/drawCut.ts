/*
 * Turns the planned graphics of a cut into one HTML page and reports which of them were drawn.
 * `drawCut` filters the list, places the graphics on the cut's words and asks `entryOf` what each
 * is drawn from. `entryOf` decides by the graphic's source, by what lies on disk or in the
 * catalogue, and by whether the graphic is still a proposal. `lookAround` then writes faces and
 * brightness into the shared `seen` objects, so it must finish before `graphicsPage` reads them.
 */
import { compositionFactsOf } from '@vantora/core/facts/compositionFacts.ts';
import { CAPTION_ATTRIBUTES, COMPOSITION_ATTRIBUTES as ATTRIBUTE } from '@vantora/core/contract/names.ts';
import { openSource } from '@vantora/core/source/openSource.ts';
import { scenePathOf } from '@vantora/core/references/projectPaths.ts';
import { escapeAttribute } from '@vantora/parsers/html/patchTag.ts';
import type { Graphic, GraphicsList, GraphicsLook } from '@vantora/studio-contracts/podcast/graphics.ts';
import { FILM_PAGE } from '@vantora/studio-contracts/projects/filmPage.ts';
import type { Folder, ProjectPath, Seconds, Size } from '@vantora/studio-contracts/units.ts';
import { existsSync } from 'node:fs';
import { join } from 'node:path';
import { drawingProblem } from '../checkEntry.ts';
import { type CutOutStretch, isCutOut, stretchAt } from '../cutOutFit.ts';
import { type Placed, placeGraphics, windowOf } from '../cutWords.ts';
import { brightnessOf, type CutFrames } from '../look/cutFrames.ts';
import type { Cut } from '../readCut.ts';
import { vettedItems } from '../vettedItems.data.ts';
import type { RenderEntry } from './drawGraphic.ts';
import { graphicsPage, type SeenGraphic } from './graphicsPage.ts';

export interface FilmFacts extends Size {
  html: string;
  hasCaptions: boolean;
}

/**
 * Width and height fall back separately to 1920 and 1080. Captions are found by a plain text
 * search, so the attribute's name counts wherever it stands in the HTML.
 */
export function filmFactsOf(html: string): FilmFacts {
  const { height = 1080, width = 1920 } = compositionFactsOf(html) ?? {};
  return { html, width, height, hasCaptions: html.includes(CAPTION_ATTRIBUTES.style) };
}

interface DrawParts {
  film: FilmFacts;
  frames: CutFrames;
  look: GraphicsLook;
  fonts: string;
  register: string | null | undefined;
  /** Where an item of the catalogue lies in the project, and how long it lasts. */
  itemOf: (item: string) => { file: ProjectPath; seconds: Seconds } | undefined;
}

/**
 * A graphic that was placed but got no entry, or has a drawing problem, is in neither list.
 */
export interface DrawnCut {
  page: string;
  drawn: Placed[];
  /** Their words are cut out. */
  dropped: Graphic[];
}

/** The page with all graphics that can be seen. What is only planned has a place held for it, until it is built. */
export async function drawCut(project: Folder, list: GraphicsList, cut: Cut, parts: DrawParts): Promise<DrawnCut> {
  const { film, frames, itemOf, register } = parts;
  // Once the list is settled as skipped, open proposals go as well, while graphics with another
  // status stay.
  const standing = list.items.filter(
    ({ removed, status }) => !removed && !(list.settled === 'skipped' && status === 'proposed'),
  );
  const { dropped, placed } = placeGraphics(standing, cut.words);
  const drawn: Placed[] = [];
  const seen: SeenGraphic[] = [];
  for (const place of placed) {
    const { graphic } = place;
    const window = windowOf(place, { duration: cut.duration, register });
    const entry = entryOf(project, graphic, { at: window.start, stretch: stretchAt(window, cut), film, itemOf });
    if (!entry || drawingProblem({ ...graphic, ...window })) continue;
    // Set for catalogue scenes alone; a custom file keeps its window. With a window from 10 to 13
    // and an item of 5 seconds, the scene ends at 15, or at 14 if the cut is 14 seconds long.
    const item = entry.mount && graphic.source.catalog && itemOf(graphic.source.catalog.item);
    // A ready-made scene comes and leaves in its own time.
    const end = item ? Math.min(cut.duration, Math.max(window.end, window.start + item.seconds)) : window.end;
    drawn.push(place);
    seen.push({ graphic, entry, start: window.start, end, faces: [] });
  }
  // Both frame reads catch their own errors, so one unreadable frame does not reject the whole
  // batch.
  await Promise.all(seen.map((graphic) => lookAround(graphic, frames)));
  return { page: graphicsPage(seen, { ...parts, ...film, duration: cut.duration }), drawn, dropped };
}

/** A frame that cannot be read leaves the graphic where it would be without people. */
async function lookAround(graphic: SeenGraphic, frames: CutFrames): Promise<void> {
  graphic.faces = await frames.facesAt(graphic.start).catch(() => []);
  // Brightness serves to choose the colour of words behind a person. If it stays unset,
  // `graphicsPage` takes 0.5.
  if (graphic.graphic.kind !== 'behind') return;
  const picture = await frames.pictureAt(graphic.start, 64).catch(() => undefined);
  if (picture) graphic.luma = brightnessOf(picture, 0.5);
}

/** Nothing for what could not be built: a finished film holds no empty places. */
function entryOf(
  project: Folder,
  { kind, label, source, status, text = '' }: Graphic,
  {
    at,
    film,
    itemOf,
    stretch,
  }: Pick<DrawParts, 'film' | 'itemOf'> & {
    at: Seconds;
    stretch: CutOutStretch | undefined;
  },
): RenderEntry | undefined {
  const isThere = (path: ProjectPath | undefined): path is ProjectPath =>
    path !== undefined && existsSync(join(project, path));
  // A placeholder is given for proposals; for any other status the result is undefined and
  // `drawCut` skips the graphic. An empty title becomes the kind.
  const planned = (pending: NonNullable<RenderEntry['pending']>) =>
    status === 'proposed' ? { pending: { ...pending, title: pending.title || kind } } : undefined;
  // The order of these branches decides which source wins. An item the catalogue does not know
  // ends here with undefined, without a placeholder.
  if (source.catalog) {
    const item = itemOf(source.catalog.item);
    // These are spread after the stored `vars`, so the graphic's current text or label replaces a
    // stored value of the same name. A missing one becomes an empty string.
    const own = Object.entries(vettedItems[source.catalog.item]?.shows ?? {}).map(([name, shown]) => [
      name,
      (shown === 'text' ? text : label) ?? '',
    ]);
    return item && { mount: { src: item.file, vars: { ...source.catalog.vars, ...Object.fromEntries(own) } } };
  }
  if (source.custom && isThere(source.custom.file)) return { mount: { src: source.custom.file, vars: {} } };
  if (source.moment || source.custom)
    return planned({ what: 'moment', title: text, sub: 'Made from a Moment at Build' });
  if (source.picture)
    return isThere(source.picture.path)
      ? { picture: source.picture.path }
      : planned({ what: 'picture', title: 'Picture to make', sub: source.picture.wanted ?? text });
  if (source.matte) {
    if (!stretch || !isCutOut(project, source, stretch))
      return planned({ what: 'cutout', title: text, sub: 'Stands behind the person once it is built' });
    return {
      matte: { src: source.matte.file!, mediaStart: source.matte.at ?? 0, ...cameraLook(film.html, stretch, at) },
    };
  }
  // An empty entry is still truthy, so it passes the check in `drawCut` and is drawn from the
  // template of its kind.
  return {};
}

const looks = [ATTRIBUTE.colorGrading, ATTRIBUTE.colorGroup, ATTRIBUTE.visualEffects];

/** Whoever stands before the words is framed and coloured as the camera's clip behind them. */
function cameraLook(html: string, { input }: CutOutStretch, at: Seconds): { style: string; more: string } {
  const { page } = openSource(html);
  const clips = page
    .querySelectorAll('video')
    .filter((video) => scenePathOf(video.getAttribute('src') ?? '', FILM_PAGE) === input);
  // The last matching clip that has begun by `at` wins, with a millisecond of tolerance for
  // rounding. With clips at 0 and 12, a graphic at 12 takes the second and one at 5 the first. If
  // none has begun, the first is used.
  const clip = clips.findLast((video) => Number(video.getAttribute(ATTRIBUTE.start)) <= at + 0.001) ?? clips[0];
  // `drawGraphic` appends its own z-index, so the clip's must go, and loose semicolons with it:
  // `left:0;z-index:3;width:50%;` becomes `left:0;width:50%`.
  const style = (clip?.getAttribute('style') ?? '')
    .replaceAll(/(?:^|;)\s*z-index\s*:[^;]*/gi, '')
    .replace(/^;+|;\s*$/g, '');
  // Every piece starts with a space, because the joined text is put straight behind the attributes
  // of the matte's video tag.
  const more = looks.flatMap((name) => {
    const value = clip?.getAttribute(name);
    return value ? [` ${name}="${escapeAttribute(value, '"')}"`] : [];
  });
  return { style, more: more.join('') };
}
