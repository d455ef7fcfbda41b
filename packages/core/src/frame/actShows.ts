/*
 * Turns one stage change into an animation that a caller drives by passing a progress from 0 to 1.
 * The kind of change picks a maker, which reads the present look of the element, takes hold of the
 * styles it will overwrite and draws the first frame at once. Later frames depend on what was read
 * at the start, and only retyping remembers what it last wrote. A removed thing has no element, so
 * a copy built from its remains is animated instead. A show must be ended, since a last draw alone
 * leaves its styles or its copy in place.
 */
import type { ActDraw, Remains, StageNote } from '@vantora/studio-contracts/stage/stageElement.ts';
import type { Box } from '@vantora/studio-contracts/units.ts';
import type { StageChange } from './stageChanges.ts';
import { holdStyles } from './styleHold.ts';

/** One change at any point of its way. It stands at its beginning as soon as it is made. */
export interface Show {
  draw: (draw: ActDraw) => void;
  end: () => void;
}

/** How a thing looks, apart from what its classes say in its old place. */
export const KEPT_STYLES = [
  'color',
  'background-color',
  'border',
  'border-radius',
  'font',
  'letter-spacing',
  'rotate',
  'box-shadow',
  'padding',
  'display',
  'place-items',
  'align-items',
  'justify-content',
  'text-align',
];
/** Pixels of the film: what is smaller turns as it comes. */
const SMALL = 160;

const start: ActDraw = { progress: 0, heading: { x: 1, y: 0 } };
const within = (value: number) => Math.min(1, Math.max(0, value));
const between = (from: number, to: number, progress: number) => from + (to - from) * progress;
/**
 * Fast at first, then slowing: halfway through the time, 0.5 gives 0.875. Above 1 it would go on
 * rising, so callers that stretch progress clamp it first.
 */
const easeOut = (progress: number) => 1 - (1 - progress) ** 3;
/**
 * Runs past 1 and comes back to it: with an overshoot of 2.6, progress 0.5 gives 1 - 0.45 + 0.65 =
 * 1.2.
 */
const backOut = (progress: number, overshoot: number) =>
  1 + (overshoot + 1) * (progress - 1) ** 3 + overshoot * (progress - 1) ** 2;

/** Null for what is no longer there to be shown. */
export function showChange(
  page: Document,
  change: StageChange,
  element: HTMLElement | undefined,
  remains: StageNote['remains'],
  corner: { left: number; top: number },
): Show | null {
  // Has to come before the check for an element, because a removed thing has none and would always
  // give null.
  if (change.kind === 'removed') {
    const left = remains[change.before.key];
    return left ? showGoing(page, left, change.before.box, corner) : null;
  }
  if (!element) return null;
  switch (change.kind) {
    case 'moved':
      return showMove(element, change.before.box, change.after.box);
    case 'recoloured':
      return showColour(element, change.before, change.after);
    case 'resized':
      return showSize(element, change.before.fontSize, change.after.fontSize);
    case 'retexted':
      return showTyping(element, change.before.text);
    case 'added':
      return showComing(element, change.after.box);
  }
}

function begun(show: Show): Show {
  show.draw(start);
  return show;
}

function showMove(element: HTMLElement, before: Box, after: Box): Show {
  const hold = holdStyles(element, ['translate']);
  // What it lies in may be shown larger or smaller than it is.
  const around = element.parentElement!;
  // The boxes differ in shown pixels, while translate counts in the parent's own. A parent 600
  // wide shown at 300 gives 0.5, so a difference of 50 becomes 100. Zero by zero is NaN, and 1 is
  // used.
  const scale = around.getBoundingClientRect().width / around.offsetWidth || 1;
  // Read before the first draw, which writes over translate; the element's own offset is where the
  // move must end.
  const { translate } = getComputedStyle(element);
  const [x = 0, y = 0] = translate === 'none' ? [] : translate.split(' ').map(Number.parseFloat);
  return begun({
    draw({ progress }) {
      const left = (1 - progress) / scale;
      const at = [x + (before.x - after.x) * left, y + (before.y - after.y) * left];
      hold.write([['translate', `${at.map((pixels) => `${pixels}px`).join(' ')} !important`]]);
    },
    end: hold.release,
  });
}

function showColour(element: HTMLElement, before: Colours, after: Colours): Show {
  const hold = holdStyles(element, ['color', 'background-color']);
  return begun({
    draw({ progress }) {
      // The share is that of the new colour. Progress must stay within 0 and 1, as color-mix is
      // invalid with percentages outside 0 to 100.
      const mixed = (from: string, to: string) => `color-mix(in srgb, ${from}, ${to} ${progress * 100}%) !important`;
      hold.write([
        ['color', mixed(before.color, after.color)],
        ['background-color', mixed(before.background, after.background)],
      ]);
    },
    end: hold.release,
  });
}

interface Colours {
  color: string;
  background: string;
}

function showSize(element: HTMLElement, before: string, after: string): Show {
  const [from, to] = [Number.parseFloat(before), Number.parseFloat(after)];
  const hold = holdStyles(element, ['font-size']);
  return begun({
    draw: ({ progress }) => hold.write([['font-size', `${between(from, to, easeOut(progress))}px !important`]]),
    end: hold.release,
  });
}

/** The old words stand until the first new letter; what lies between them stays. */
function showTyping(element: HTMLElement, before: string): Show {
  // Only text directly inside the element is typed; words in child elements are left alone.
  const texts = [...element.childNodes]
    .filter((node) => node instanceof Text)
    .map((node) => ({ node, whole: node.data, wrote: node.data }));
  const length = texts.reduce((sum, { whole }) => sum + whole.length, 0);
  // Whoever has written there since knows better.
  const ours = () => texts.filter(({ node, wrote }) => node.data === wrote);
  return begun({
    draw({ progress }) {
      // Letters to be shown over all nodes together. For "Hello" and "you" at 0.75 it is 6: the
      // first node takes five, the second shows "y".
      let left = Math.ceil(length * progress);
      const mayWrite = new Set(ours());
      for (const [place, text] of texts.entries()) {
        // The old text is one string, so the first node carries it whole and the others are empty
        // until typing begins.
        const old = place === 0 ? before : '';
        const words = progress === 0 ? old : text.whole.slice(0, Math.max(0, left));
        // Both are set together, or the next draw would take its own words for somebody else's and
        // stop.
        if (mayWrite.has(text)) text.node.data = text.wrote = words;
        // Counted down even for a node that was not written, so that later nodes still start at
        // their turn.
        left -= text.whole.length;
      }
    },
    end() {
      for (const { node, whole } of ours()) node.data = whole;
    },
  });
}

function showComing(element: HTMLElement, { height, width }: Box): Show {
  const { opacity, rotate, scale } = getComputedStyle(element);
  const hold = holdStyles(element, ['scale', 'rotate', 'opacity']);
  const isSmall = Math.max(width, height) <= SMALL;
  const [across = 1, down = across] = scale === 'none' ? [] : scale.split(' ').map(Number);
  const turned = Number.parseFloat(rotate) || 0;
  return begun({
    draw({ progress }) {
      // A small thing at 0.5 has size 0.4 + 0.6 * 1.2 = 1.12, larger than it will end.
      const size = progress > 0 ? between(0.4, 1, backOut(progress, isSmall ? 2.6 : 1.2)) : 0.4;
      const turn = isSmall ? -30 * (1 - easeOut(progress)) : 0;
      hold.write([
        ['scale', `${across * size} ${down * size} !important`],
        ['rotate', `${turned + turn}deg !important`],
        ['opacity', `${Number(opacity) * easeOut(within(progress * 1.6))} !important`],
      ]);
    },
    end: hold.release,
  });
}

/** A copy of what is gone is lifted, and flies off the way the hand came. */
function showGoing(
  page: Document,
  { html, styles }: Remains,
  box: Box,
  corner: { left: number; top: number },
): Show | null {
  const template = page.createElement('template');
  template.innerHTML = html;
  const copy = template.content.firstElementChild;
  if (!(copy instanceof HTMLElement)) return null;
  for (const one of copy.querySelectorAll('script, audio')) one.remove();
  // The runtime would take it for a part of the film.
  for (const one of [copy, ...copy.querySelectorAll('*')])
    for (const name of one.getAttributeNames())
      if (name === 'id' || name.startsWith('data-')) one.removeAttribute(name);
  // Kept styles go on first, so that the placing below wins where both name a property.
  for (const [name, value] of styles) copy.style.setProperty(name, value);
  Object.assign(copy.style, {
    position: 'fixed',
    left: `${box.x + corner.left}px`,
    top: `${box.y + corner.top}px`,
    width: `${box.width}px`,
    height: `${box.height}px`,
    boxSizing: 'border-box',
    margin: '0',
    transform: 'none',
    visibility: 'visible',
    pointerEvents: 'none',
    zIndex: '2147483000',
  });
  // Read before the first draw replaces rotate, so that the copy turns on from its old angle.
  const turned = Number.parseFloat(copy.style.rotate) || 0;
  page.body.append(copy);
  return begun({
    draw({ heading, progress }) {
      // Lifting is complete at 0.3, and only then does flying off begin.
      const lift = easeOut(within(progress / 0.3));
      const away = easeOut(within((progress - 0.3) / 0.7));
      Object.assign(copy.style, {
        translate: `${heading.x * 170 * away}px ${heading.y * 170 * away - 8 * lift}px`,
        scale: String(1 + 0.06 * lift - 0.1 * away),
        rotate: `${turned + (heading.x < 0 ? -22 : 22) * away}deg`,
        opacity: String(1 - away),
        filter: `drop-shadow(0 ${10 * lift}px 14px #18181b30)`,
      });
    },
    end: () => copy.remove(),
  });
}
