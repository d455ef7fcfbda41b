import { COMPOSITION_ATTRIBUTES as names } from '@vantora/core/contract/names.ts';
import { isTransparent } from './filmFacts.ts';
import type { Glass } from './glass.ts';
import { type FootagePicture, SOUND_TAG } from './messages.ts';
import { type Placed, createPanes } from './panes.ts';

/** On footage that lies below the page, and on what would cover it there. */
const UNSEEN = 'data-vna-under';
const CLEAR = 'data-vna-clear';
const NOT_DRAWN = new Set([
  'SCRIPT',
  'STYLE',
  'LINK',
  'TEMPLATE',
  SOUND_TAG.toUpperCase(),
  'VNA-AUDIO-GROUP',
  'VNA-COLOR-GROUP',
]);
const OPAQUE = /^rgb\(/;

/**
 * Footage that lies below all else of the film, as it does in most films that are cut from footage. Its pictures go
 * straight into the capture, with the page drawn over them: a tenth of the work of a picture that is part of the page.
 * Undefined where there is none.
 */
export function createGround(film: HTMLElement, videos: HTMLElement[], scale: number) {
  const root = film.querySelector<HTMLElement>(`:scope > [${names.compositionId}]`);
  const lowest = root ? videos.filter((video) => liesLowest(video, root, videos)) : [];
  const colours = [root, film].flatMap((element) => (element && !isTransparent(element) ? [element] : []));
  const { backgroundColor, backgroundImage } = getComputedStyle(colours[0] ?? film);
  if (!root || lowest.length === 0 || !OPAQUE.test(backgroundColor) || backgroundImage !== 'none') return undefined;

  const style = document.createElement('style');
  style.textContent = `[${UNSEEN}] { visibility: hidden !important } [${CLEAR}] { background: none !important }`;
  document.head.append(style);
  const panes = createPanes({ width: film.offsetWidth * scale, height: film.offsetHeight * scale }, scale);
  let taken: Placed[] = [];

  const placeAll = (footage: FootagePicture[]) => {
    const placed: Placed[] = [];
    let isCovered = false;
    const shown = footage.filter(({ index, pixels }) => {
      const video = videos[index]!;
      const isLowest = lowest.includes(video);
      const place = isLowest && !isCovered && placeOf(video, root, scale);
      isCovered ||= isLowest && !place;
      if (place) placed.push({ ...place, pixels, video });
      video.toggleAttribute(UNSEEN, place !== false);
      return place === false;
    });
    return { placed, shown };
  };

  return {
    /**
     * Answers the pictures that the page has to show itself: one that is just fading in, with the footage above it, and all
     * of them while something in the page changes with what lies behind it, unless a piece of the lowest is enough for that.
     */
    take(footage: FootagePicture[], glass: Glass | undefined): FootagePicture[] {
      for (const element of [film, root]) element.toggleAttribute(CLEAR, true);
      const { placed, shown } = placeAll(footage);
      const isEnough = !glass || (!glass.isAnywhere && !glass.isBlended && panes.show(placed, glass.boxes));
      if (isEnough) {
        taken = placed;
        return shown;
      }
      panes.hide();
      taken = [];
      for (const element of [film, root]) element.toggleAttribute(CLEAR, false);
      for (const { video } of placed) video.toggleAttribute(UNSEEN, false);
      return footage;
    },
    draw(context: CanvasRenderingContext2D) {
      context.fillStyle = backgroundColor;
      context.fillRect(0, 0, context.canvas.width, context.canvas.height);
      for (const { pixels, left, top, video } of taken) {
        const { width, height } = video.firstElementChild as HTMLCanvasElement;
        context.putImageData(new ImageData(new Uint8ClampedArray(pixels), width, height), left, top);
      }
      taken = [];
    },
  };
}

/** Nothing is drawn before it but other footage, and all that follows is drawn after it. */
function liesLowest(video: HTMLElement, root: HTMLElement, videos: HTMLElement[]): boolean {
  if (video.parentElement !== root || Number(getComputedStyle(video).zIndex || 0) > 0) return false;
  const others = [...root.children].filter((element) => !NOT_DRAWN.has(element.tagName) && element !== video);
  return others.every((element) => {
    if (videos.includes(element as HTMLElement)) return true;
    const { position, zIndex } = getComputedStyle(element);
    const follows = (video.compareDocumentPosition(element) & Node.DOCUMENT_POSITION_FOLLOWING) !== 0;
    return follows && position !== 'static' && !(Number(zIndex) < 0);
  });
}

/** Where its pixels fall in the picture, when they fall there one to one; false when anything else is done to them. */
function placeOf(video: HTMLElement, root: HTMLElement, scale: number) {
  const isPlain = [video, root].every((element) => {
    const { opacity, filter, transform, rotate, clipPath, maskImage, mixBlendMode, borderRadius, perspective } =
      getComputedStyle(element);
    const rest = [filter, rotate, clipPath, maskImage, perspective];
    return (
      opacity === '1' &&
      rest.every((value) => value === 'none') &&
      /^none$|^matrix\(1, 0, 0, 1, /.test(transform) &&
      mixBlendMode === 'normal' &&
      borderRadius === '0px'
    );
  });
  if (!isPlain || getComputedStyle(video).border.startsWith('0px') === false) return false;
  const box = video.getBoundingClientRect();
  const [left, top, width, height] = [box.left, box.top, box.width, box.height].map((value) => value * scale) as [
    number,
    number,
    number,
    number,
  ];
  const picture = video.firstElementChild as HTMLCanvasElement;
  const isExact = width === picture.width && height === picture.height && left % 1 === 0 && top % 1 === 0;
  return isExact && { left, top };
}
