import { COMPOSITION_ATTRIBUTES as names } from '../contract/names.ts';
import { realTime } from './realTime.ts';

/** Nothing of it is seen, or it is put in its place by whoever draws the film. */
const NOT_LOOKED_AT = `script, style, link, template, [${names.lottieSource}] > *, vna-picture, vna-footage`;
/** Wider canvases are looked at in this width. */
const WIDEST = 960;

/**
 * All that a page's scripts have made of it, to be compared with itself at another time. `moved` are elements whose looks
 * the film's timelines set.
 */
export function pageLooks(page: Document, moved: ReadonlySet<unknown>): string {
  const seen: (string | number)[] = [];
  const look = (node: Node) => {
    if (node instanceof Text) return void seen.push(node.data);
    if (!(node instanceof Element) || node.matches(NOT_LOOKED_AT)) return;
    seen.push(node.tagName);
    if (!moved.has(node)) {
      for (const { name, value } of node.attributes) if (!name.startsWith('data-vna-')) seen.push(name, value);
    }
    if (node instanceof HTMLCanvasElement && !node.hasAttribute('layoutsubtree')) seen.push(markOf(node));
    node.shadowRoot?.childNodes.forEach(look);
    node.childNodes.forEach(look);
  };
  page.body.childNodes.forEach(look);
  return seen.join('\n');
}

/** A number for a canvas's pixels. One that may not be read never looks the same. */
function markOf(canvas: HTMLCanvasElement): number {
  const width = Math.min(canvas.width, WIDEST);
  const height = Math.round((canvas.height * width) / canvas.width) || 0;
  if (width === 0 || height === 0) return 0;
  const copy = new OffscreenCanvas(width, height).getContext('2d', { willReadFrequently: true })!;
  try {
    copy.drawImage(canvas, 0, 0, width, height);
    const pixels = new Uint32Array(copy.getImageData(0, 0, width, height).data.buffer);
    return pixels.reduce((mark, pixel) => (Math.imul(mark, 31) + pixel) | 0, 7);
  } catch {
    return -realTime.now();
  }
}
