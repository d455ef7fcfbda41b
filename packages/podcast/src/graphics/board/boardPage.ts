/*
 * Turns placed graphics into one HTML page of cards, each with a still, a title, its times, its
 * words and a chip that tells how it comes about. boardPage wraps the cards in a root that also
 * describes the page as a film; card builds one of them, with chipOf choosing the chip and clock
 * writing the times. Nothing here touches the disk: stills are only linked by name, so the caller
 * must have them in place. Texts and attribute values taken from the graphics are escaped, while
 * icons go in as ready markup.
 */
import { escapeText } from '@vantora/core/source/patchElement.ts';
import { escapeAttribute } from '@vantora/parsers/html/patchTag.ts';
import type { Graphic } from '@vantora/studio-contracts/podcast/graphics.ts';
import type { ProjectPath, Seconds, Size } from '@vantora/studio-contracts/units.ts';
import { nameOf } from '../draw/drawGraphic.ts';
import type { Placed } from '../cutWords.ts';
import { icons } from './icons.data.ts';

/** The plan of a film in pictures, where the person looks graphics over before they are built. */
export const boardPath: ProjectPath = 'boards/storyboard.html';
/**
 * Must stay beside the page, because card links its pictures relative to it, as stills/name.
 */
export const stillsFolder: ProjectPath = 'boards/stills';
/**
 * The attribute that card puts on each frame serves as the mark of such a page. A page written
 * with no cards lacks it and counts as another plan.
 */
export const isGraphicsBoard = (html: string): boolean => html.includes('data-graphic=');

export interface Card {
  placed: Placed;
  /** In the folder of stills. */
  still: string | undefined;
  /** Titles and credits of what a graphic is borrowed from, by its id. */
  from: string | undefined;
}

/** How the app will come by a graphic. */
function chipOf({ failed, source }: Graphic, from: string | undefined) {
  // A Moment is known by the source itself or by a custom page that came from one. It is asked
  // before matte and custom, or such a page would be labelled as made at Build.
  const isMoment = source.moment !== undefined || source.custom?.moment !== undefined;
  // A catalog source wins over the others. Without a known title, the chip shows the id of the
  // item.
  if (source.catalog) return { text: `Catalog: ${from ?? source.catalog.item}`, icon: icons.catalog, isDashed: false };
  if (isMoment)
    return {
      text: from ? `Moment by ${from}` : 'Moment',
      icon: icons.sparkle,
      isDashed: source.moment !== undefined || failed !== undefined,
    };
  if (source.matte || source.custom) return { text: 'Made at Build', icon: icons.cutout, isDashed: true };
  // A picture with a path is there already; one without is only wished for, so its chip is dashed.
  if (source.picture?.path) return { text: 'Picture', icon: icons.image, isDashed: false };
  if (source.picture) return { text: 'Picture to make', icon: icons.image, isDashed: true };
  return { text: 'Drawn', icon: icons.drawn, isDashed: false };
}

/**
 * Fractions are dropped and hours appear only when there are some: 65.9 gives 1:05, 3725 gives
 * 1:02:05.
 */
function clock(at: Seconds): string {
  const whole = Math.floor(at);
  const parts = [Math.floor(whole / 3600), Math.floor(whole / 60) % 60, whole % 60];
  // Only the hours can fall away; minutes stay even at zero, so 5 gives 0:05.
  const shown = parts[0] ? parts : parts.slice(1);
  return shown.map((part, place) => (place ? String(part).padStart(2, '0') : part)).join(':');
}

/**
 * The place counts from 0 and sets three things: the number shown, the id of the frame and its
 * second in the film. The third card is 03, frame-3 and starts at 2.
 */
function card({ from, placed, still }: Card, place: number): string {
  const { end, graphic, start, words } = placed;
  const number = String(place + 1).padStart(2, '0');
  const title = `${number}: ${nameOf(graphic)}`;
  const { icon, isDashed, text } = chipOf(graphic, from);
  const attribute = (value: string) => escapeAttribute(value, '"');
  // The name is encoded for a URL first and escaped for the attribute after. Without a still, the
  // box stays empty but keeps its tag.
  const picture = still === undefined ? '' : `<img src="stills/${attribute(encodeURIComponent(still))}" alt="">`;
  // A film's plan gives each picture a second of its own.
  const clip = `id="frame-${place + 1}" data-start="${place}" data-duration="1" data-track-index="0" data-track-kind="graphics" data-label="${attribute(title)}"`;
  return `<div class="frame" data-graphic="${attribute(graphic.id)}" ${clip}>
<div class="still">${picture}<span class="tag">${escapeText(graphic.id)}</span></div>
<div class="meta"><div class="line"><div class="title">${escapeText(title)}</div><div class="time">${clock(start)} – ${clock(end)}</div></div><p class="words">${escapeText(words.map((word) => word.text).join(' '))}</p><div class="chips"><span class="chip${isDashed ? ' dashed' : ''}">${icon}${escapeText(text)}</span></div></div>
</div>`;
}

export function boardPage(cards: readonly Card[], { height, width }: Size): string {
  // One second for each card makes the length equal their number; an empty list still gets a
  // length of 1.
  const root = `id="board" data-composition-id="storyboard" data-no-timeline data-start="0" data-duration="${Math.max(1, cards.length)}" data-width="${width}" data-height="${height}"`;
  return `<!doctype html><html lang="en"><head><meta charset="utf-8"><title>Graphics</title><style>${styles}</style></head><body><main class="grid" ${root}>
${cards.map(card).join('\n')}
</main></body></html>
`;
}

/** By itself the page is a grid of cards; where the app shows it as a film, each card is a picture. */
const styles = `
  body { margin: 0; background: #101216; color: #f4f2ec; font-family: "Inter", sans-serif; }
  .frame { display: flex; flex-direction: column; overflow: hidden; background: #181a1f; --u: 1px; }
  .still { position: relative; flex: 1; min-height: 0; background: #0b0c0f; }
  .still img { display: block; width: 100%; height: 100%; object-fit: contain; }
  .tag { position: absolute; left: calc(12 * var(--u)); top: calc(12 * var(--u)); padding: calc(4 * var(--u)) calc(8 * var(--u)); border-radius: calc(4 * var(--u)); background: #000a; font-size: calc(12 * var(--u)); }
  .meta { padding: calc(12 * var(--u)) calc(16 * var(--u)) calc(14 * var(--u)); font-size: calc(13 * var(--u)); line-height: 1.4; }
  .line { display: flex; justify-content: space-between; gap: calc(16 * var(--u)); }
  .title { font-weight: 600; font-size: calc(15 * var(--u)); }
  .time { font-variant-numeric: tabular-nums; color: #b4b8c2; white-space: nowrap; }
  .words { display: -webkit-box; margin: calc(4 * var(--u)) 0 calc(8 * var(--u)); overflow: hidden; color: #b4b8c2; -webkit-box-orient: vertical; -webkit-line-clamp: 2; }
  .chip { display: inline-flex; align-items: center; gap: calc(6 * var(--u)); padding: calc(3 * var(--u)) calc(9 * var(--u)); border: calc(1 * var(--u)) solid #4b505b; border-radius: calc(20 * var(--u)); }
  .chip.dashed { border-style: dashed; }
  .chip svg { width: calc(12 * var(--u)); height: calc(12 * var(--u)); }
  html:has(meta[name="vna-page"]) .frame { position: absolute; inset: 0; --u: 2.2px; }
  html:not(:has(meta[name="vna-page"])) .grid { display: grid; grid-template-columns: repeat(auto-fill, minmax(320px, 1fr)); gap: 20px; padding: 24px; }
  html:not(:has(meta[name="vna-page"])) .frame { border-radius: 10px; }
`;
