/*
 * Builds the markup, position and moving parts of the graphics that the app draws by itself.
 * `drawGraphic` picks a template by the graphic's kind and puts the returned look, style and inner
 * HTML on the outer element; `graphicsPage` makes tweens from the layers. Selectors and ids are
 * both formed from the same `dom`, so an ending changed in the markup must be changed in its layer
 * too. Cards that must keep clear of people take their position from `cardPlace`, which reads
 * faces as fractions of the picture.
 */
import type { Graphic, GraphicsLook } from '@vantora/studio-contracts/podcast/graphics.ts';
import { listItems } from '@vantora/studio-contracts/podcast/graphicKinds.data.ts';
import type { Box } from '@vantora/studio-contracts/units.ts';
import { escapeText } from '@vantora/core/source/patchElement.ts';

/** An element of a graphic that comes in by itself; lower ones first, and equal ones together. */
export interface Layer {
  selector: string;
  /**
   * Multiplies the delay after the graphic's start; 0 comes in at once.
   */
  i: number;
  /** "reveal": as if a sheet were drawn off it. Others rise and fade in, or run up to a number. */
  fx?: 'reveal' | 'scaleX' | { countTo: number };
}

interface Drawn {
  /** Classes and styles of the outer element. */
  look: string;
  style: string;
  /**
   * Goes into the page as it is, so text must be escaped before it gets here.
   */
  inner: string;
  layers: Layer[];
}

export interface Layout {
  /** Id of the outer element; its parts add an ending. */
  dom: string;
  portrait: boolean;
  look: GraphicsLook;
}

/** Where a card stands that must not cover anybody. */
export function cardPlace(portrait: boolean, faces: readonly Box[], widest: number): string {
  // The card goes 3 percent below the lowest chin, but stays between 44 and 60 percent. A face
  // with `y` 0.2 and height 0.25 ends at 45, so the card's top is at 48%. Without faces it is 44%.
  if (portrait) {
    const chin = Math.max(0, ...faces.map((face) => face.y + face.height)) * 100;
    return `left:6%;width:88%;top:${percent(Math.min(60, Math.max(44, chin + 3)))}`;
  }
  // Of the free room, 5 percent goes to the margin and 2 to a gap beside the person. A face from
  // 0.4 to 0.6 leaves 40 on either side, so the card is 33% wide if `widest` allows. It never gets
  // narrower than 28%, even where there is less room.
  const { side, free } = freeSide(faces);
  return `${side}:5%;top:9%;width:${percent(Math.max(28, Math.min(widest, free - 7)))}`;
}

/** The side of the picture with more room beside the people, and how much of the width it is. */
function freeSide(faces: readonly Box[]): { side: 'left' | 'right'; free: number } {
  if (!faces.length) return { side: 'left', free: 100 };
  // People are taken as one group from the leftmost to the rightmost edge; a gap between two of
  // them does not count as room. Equal sides give the left.
  const left = Math.min(...faces.map((face) => face.x)) * 100;
  const right = 100 - Math.max(...faces.map((face) => face.x + face.width)) * 100;
  return left >= right ? { side: 'left', free: left } : { side: 'right', free: right };
}

export const percent = (value: number) => `${Math.round(value * 10) / 10}%`;

type Template = (graphic: Graphic, layout: Layout, faces: readonly Box[]) => Drawn;

/**
 * A blank label gives no element. Templates that use this test the same trimmed label before
 * adding its layer, so that no tween looks for a missing id.
 */
const label = (graphic: Graphic, part: (text: string) => string) => {
  const text = graphic.label?.trim();
  return text ? part(escapeText(text)) : '';
};
const box = (dom: string, fx?: Layer['fx']): Layer => ({ selector: `#${dom}`, i: 0, ...(fx && { fx }) });
/**
 * `fx` is left out rather than set to undefined when a part has no special effect.
 */
const part = (dom: string, ending: string, i: number, fx?: Layer['fx']): Layer => ({
  selector: `#${dom}-${ending}`,
  i,
  ...(fx && { fx }),
});

const name: Template = (graphic, { dom }) => ({
  look: 'g-panel g-lower g-name',
  style: '',
  inner: `<i class="g-bar"></i><div class="g-column"><div id="${dom}-a" class="g-who">${escapeText(graphic.text ?? '')}</div>${label(graphic, (text) => `<div id="${dom}-b" class="g-role">${text}</div>`)}</div>`,
  layers: [box(dom, 'reveal'), part(dom, 'a', 1), ...(graphic.label?.trim() ? [part(dom, 'b', 2)] : [])],
});

/**
 * The panel has no layer of its own, so the words come in one by one on a panel that already
 * stands, and the rule follows last. Beside people, `width` becomes `max-width`, which lets a
 * short title have a narrower panel.
 */
const title: Template = ({ text = '' }, { dom, portrait }, faces) => {
  const words = text.split(/\s+/).filter(Boolean);
  const spans = words.map((word, at) => `<span id="${dom}-w${at}">${escapeText(word)}</span>`);
  return {
    look: 'g-panel g-title',
    style: portrait ? 'left:6%;max-width:88%;top:8%' : cardPlace(false, faces, 48).replace('width', 'max-width'),
    inner: `<div class="g-words">${spans.join(' ')}</div><i id="${dom}-rule" class="g-rule"></i>`,
    layers: [...words.map((_, at) => part(dom, `w${at}`, 1 + at)), part(dom, 'rule', 1 + words.length, 'scaleX')],
  };
};

/** "42%" is a number with a sign; a year or "1,200" would look odd while it runs. */
const counting = /^(\D{0,3})(\d{1,3})(?!\d|[.,]\d)(.{0,12})$/su;

const figure: Template = (graphic, { dom }) => {
  // "42%" splits into 42 and "%". "2024" and "1,200" do not match, so `number` is undefined, the
  // comparison with NaN is false and the text is shown whole.
  const [, before = '', number, after = ''] = counting.exec(graphic.text ?? '') ?? [];
  // Numbers below 10 stand still: "7 days" matches the pattern but does not count up.
  const counts = Number(number) >= 10;
  const shown = counts
    ? `${escapeText(before)}<span id="${dom}-n">${number}</span>${escapeText(after)}`
    : escapeText(graphic.text ?? '');
  return {
    look: 'g-panel g-lower g-figure',
    style: '',
    inner: `<div id="${dom}-f" class="g-number">${shown}</div>${label(graphic, (text) => `<div id="${dom}-l" class="g-meaning">${text}</div>`)}`,
    layers: [
      box(dom),
      part(dom, 'f', 1),
      ...(counts ? [part(dom, 'n', 1, { countTo: Number(number) })] : []),
      ...(graphic.label?.trim() ? [part(dom, 'l', 2)] : []),
    ],
  };
};

/**
 * The mark and the words share step 1 and rise together; the credit follows.
 */
const quote: Template = (graphic, { dom, portrait }, faces) => ({
  look: 'g-panel g-quote',
  style: cardPlace(portrait, faces, 37),
  inner: `<div id="${dom}-m" class="g-mark">“</div><div id="${dom}-t" class="g-said">${escapeText(graphic.text ?? '')}</div>${label(graphic, (text) => `<div id="${dom}-c" class="g-credit"><i></i>${text}</div>`)}`,
  layers: [
    box(dom, 'reveal'),
    part(dom, 'm', 1),
    part(dom, 't', 1),
    ...(graphic.label?.trim() ? [part(dom, 'c', 2)] : []),
  ],
});

/**
 * `drawGraphic` has already put the running number in place of a blank label, so the first part is
 * written without a check.
 */
const chapter: Template = (graphic, { dom }) => ({
  look: 'g-panel g-chapter',
  style: '',
  inner: `<div id="${dom}-n" class="g-place">${escapeText(graphic.label ?? '')}</div><i class="g-line"></i><div id="${dom}-t" class="g-topic">${escapeText(graphic.text ?? '')}</div>`,
  layers: [box(dom), part(dom, 'n', 1), part(dom, 't', 2)],
});

const list: Template = ({ items = [] }, { dom }) => {
  // Items beyond the limit are not drawn, and the layers are made from the same shortened list.
  const shown = items.slice(0, listItems.most);
  return {
    look: 'g-panel g-lower g-list',
    style: '',
    inner: shown
      .map((item, at) => `<div id="${dom}-i${at}" class="g-item"><b>${at + 1}</b>${escapeText(item)}</div>`)
      .join(''),
    layers: [box(dom), ...shown.map((_, at) => part(dom, `i${at}`, 1 + at))],
  };
};

const chart: Template = (graphic, { dom, portrait }, faces) => {
  const figures = graphic.figures ?? [];
  // Bars are measured by size without sign: 50 and -25 give 100% and 50%. `|| 1` avoids dividing
  // by zero when all values are 0. With no figures the maximum is -Infinity, but then no row uses
  // it.
  const most = Math.max(...figures.map(({ value }) => Math.abs(value))) || 1;
  const rows = figures.map(
    ({ label: what, value }, at) =>
      `<div id="${dom}-r${at}" class="g-row"><span>${escapeText(what)}</span><b>${escapeText(value.toLocaleString('en'))}</b><i id="${dom}-v${at}" style="width:${percent((Math.abs(value) / most) * 100)}"></i></div>`,
  );
  const heading = escapeText(graphic.text?.trim() ?? '');
  return {
    look: 'g-panel g-chart',
    style: cardPlace(portrait, faces, 40),
    inner: (heading && `<div class="g-heading">${heading}</div>`) + rows.join(''),
    layers: [
      box(dom),
      ...figures.flatMap((_, at) => [part(dom, `r${at}`, 1 + at), part(dom, `v${at}`, 1 + at, 'scaleX')]),
    ],
  };
};

/**
 * Kinds without a template must come with an entry of another sort, because `drawGraphic` calls
 * what it finds here without a check.
 */
export const templates: Partial<Record<Graphic['kind'], Template>> = {
  ...{ name, title, figure, quote, chapter, list, chart },
};
