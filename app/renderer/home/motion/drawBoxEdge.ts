/*
 * Lays an SVG rectangle over the box, draws its outline once, fades it and takes it out again. The
 * picture is positioned absolutely, so the box has to be a positioned element. With reduced motion
 * nothing is added.
 */
import { reducedMotion } from '../../frame/motionPreference.ts';

const EDGE_MS = 620;
const svg = <Tag extends keyof SVGElementTagNameMap>(tag: Tag) =>
  document.createElementNS('http://www.w3.org/2000/svg', tag);

/** A line runs once around a box into which something has just been put. */
export function drawBoxEdge(box: HTMLElement): void {
  if (reducedMotion()) return;
  const { clientHeight: height, clientWidth: width } = box;
  // The line runs half a pixel inside the box, so its corners are rounder by that much less.
  const radius = Number.parseFloat(getComputedStyle(box).borderTopLeftRadius) - 0.5;
  const [picture, line] = [svg('svg'), svg('rect')];
  // A path length of 1 lets a single dash of 1 cover the outline whatever the box measures; moving
  // the dash offset from 1 to 0 then draws it.
  const place = { x: 0.5, y: 0.5, width: width - 1, height: height - 1, rx: radius, pathLength: 1 };
  for (const [name, value] of Object.entries(place)) line.setAttribute(name, String(value));
  picture.setAttribute('aria-hidden', 'true');
  picture.setAttribute(
    'class',
    'pointer-events-none absolute inset-0 size-full fill-none stroke-accent-ink stroke-[1.5]',
  );
  line.setAttribute('stroke-dasharray', '1');
  picture.append(line);
  box.append(picture);
  const drawn = line.animate([{ strokeDashoffset: 1 }, { strokeDashoffset: 0 }], {
    duration: EDGE_MS,
    easing: 'cubic-bezier(0.65, 0, 0.35, 1)',
    fill: 'forwards',
  });
  const leave = () => picture.animate([{ opacity: 1 }, { opacity: 0 }], { duration: 200, fill: 'forwards' }).finished;
  // A cancelled animation rejects `finished`. That is swallowed, and the picture is removed either
  // way.
  drawn.finished
    .then(leave)
    .catch(() => undefined)
    .finally(() => picture.remove());
}
