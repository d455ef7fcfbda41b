/*
 * Draws the pointer, with an optional name tag, over the banner's page and moves it. createGuide
 * adds both to the body and keeps his point, lean and pressure; place, press and glide change
 * these and redraw. glide follows an arc frame by frame on the held clock. It starts from the last
 * point, so without a first place he would come from the top left corner.
 */
import type { Point } from '@vantora/studio-contracts/units.ts';
import { along, arcBetween, glideMs, glideShare } from './glide.ts';
import type { HeldClock } from './heldClock.ts';

/** Where he goes: a point, and how wide the thing around it is. */
export interface Target extends Point {
  width: number;
}

/** Degrees. At rest he points up and left. */
const rest = -45;
const mostLean = 40;
const tagGap = { side: 14, below: 30 };

const box = (place: string) => `position:fixed;left:0;top:0;pointer-events:none;${place}`;

/** Zibbo in a banner: he flies to its steps and presses them as an agent does in the app. */
export function createGuide({ forFrames }: HeldClock, label: string) {
  // The page must hold this template, with an svg in it; without the template this line throws.
  const glyph = document.querySelector<HTMLTemplateElement>('template[data-zibbo-glyph]')!.content.cloneNode(true);
  const body = document.createElement('div');
  body.dataset.zibboCursor = '';
  body.style.cssText = box('z-index:2147483647');
  const figure = document.createElement('div');
  figure.append(glyph);
  body.append(figure);
  document.body.append(body);
  const tip = tipOf(figure.querySelector('svg')!);
  // He turns and shrinks about his tip, so the tip stays on the point.
  figure.style.transformOrigin = `${tip.x}px ${tip.y}px`;
  const tag = label ? addTag(label) : undefined;
  let at: Point = { x: 0, y: 0 };
  let lean = 0;
  let pressed = 0;

  function draw() {
    body.style.translate = `${at.x - tip.x}px ${at.y - tip.y}px`;
    figure.style.transform = `rotate(${rest + lean}deg) scale(${1 - pressed})`;
  }
  function place(point: Point, leaning = 0) {
    [at, lean] = [point, leaning];
    draw();
    if (tag) placeTag(tag, at);
  }
  function hide(hidden: boolean) {
    body.hidden = hidden;
    if (tag) tag.hidden = hidden;
  }

  return {
    at: () => at,
    place,
    press(how: number) {
      pressed = how;
      draw();
      if (tag) placeTag(tag, at);
    },
    /** Nothing to go to: he is not seen meanwhile. */
    async glide(target: Target | undefined) {
      hide(!target);
      if (!target) return;
      // place swaps the point for another and does not alter it, so this keeps the start.
      const from = at;
      const distance = Math.hypot(target.x - from.x, target.y - from.y);
      if (distance >= 0.5) {
        const way = arcBetween(from, target);
        const lasts = glideMs(distance, target.width);
        await forFrames(lasts, (passed) => {
          const time = passed / lasts;
          const next = along(way, glideShare(time, distance));
          // The lean follows from the last two points; the sine makes it 0 at both ends and full
          // halfway.
          place(next, leanOf(at, next) * Math.sin(Math.PI * time));
        });
      }
      // Ends exactly on the target without a lean, also when the way was too short to fly.
      place(target);
    },
  };
}

export type BannerGuide = ReturnType<typeof createGuide>;

/** He leans to where he goes, but never lies down. */
function leanOf(from: Point, to: Point): number {
  if (Math.hypot(to.x - from.x, to.y - from.y) <= 0.3) return 0;
  // Measured against the way he points at rest: up and left gives 45 - 45 = 0, to the right 180 -
  // 45 = 135, which is cut to 40.
  const heading = (Math.atan2(from.y - to.y, from.x - to.x) * 180) / Math.PI + rest;
  const turned = ((heading + 540) % 360) - 180;
  return Math.min(mostLean, Math.max(-mostLean, turned));
}

/** The drawing's origin, in pixels of its box. */
function tipOf(svg: SVGSVGElement): Point {
  const [width, height] = [svg.width.baseVal.value, svg.height.baseVal.value];
  const view = svg.viewBox.baseVal;
  // A box of 48 by 48 pixels with the view "-4 -4 24 24" gives a fit of 2 and the tip at 8, 8.
  const fit = Math.min(width / view.width, height / view.height);
  return { x: (width - view.width * fit) / 2 - view.x * fit, y: (height - view.height * fit) / 2 - view.y * fit };
}

function addTag(label: string): HTMLElement {
  const tag = document.createElement('span');
  tag.dataset.zibboTag = '';
  tag.textContent = label;
  tag.style.cssText = box(
    'z-index:2147483647;height:22px;padding:0 9px;border-radius:11px;background:var(--agent);color:#16130f;font:600 11px/22px var(--font-sans);white-space:nowrap',
  );
  document.body.append(tag);
  return tag;
}

/** Beside him, wherever it covers no step and no words. */
function placeTag(tag: HTMLElement, { x, y }: Point) {
  const { offsetHeight: height, offsetWidth: width } = tag;
  const taken = [...document.body.querySelectorAll<HTMLElement>('*')]
    .filter(
      (element) => !element.closest('[data-zibbo-cursor],[data-zibbo-tag],style,script,template') && isSaying(element),
    )
    .map((element) => element.getBoundingClientRect());
  // Home draws its lines over this corner.
  taken.push(new DOMRect(0, innerHeight - 28, 170, 28));
  // In order: below right, below left, above right, above left. The first free one wins.
  const spots = [y + tagGap.below, y - tagGap.below].flatMap((top) =>
    [x + tagGap.side, x - tagGap.side - width].map((left) => ({ left, top })),
  );
  const free = spots.find(
    ({ left, top }) =>
      left >= 0 &&
      top >= 0 &&
      left + width <= innerWidth &&
      top + height <= innerHeight &&
      !taken.some((box) => box.left < left + width && box.right > left && box.top < top + height && box.bottom > top),
  );
  // Unlike hidden, visibility leaves the tag a size to measure at the next try; hidden is left to
  // glide.
  tag.style.visibility = free ? 'visible' : 'hidden';
  if (free) tag.style.translate = `${free.left}px ${free.top}px`;
}

/**
 * Text counts only where it lies directly in the element, or else the body and its wrappers would
 * take up the whole window.
 */
const isSaying = (element: HTMLElement) =>
  'zibboStep' in element.dataset ||
  [...element.childNodes].some((node) => node.nodeType === Node.TEXT_NODE && node.textContent?.trim());
