import { COMPOSITION_ATTRIBUTES as names } from '@vantora/core/contract/names.ts';
import { REDRAWN_ATTR } from '@vantora/core/runtime/contract.ts';
import { HtmlDocument, type HtmlElement } from '@vantora/parsers/html/document.ts';
import type { Size } from '@vantora/studio-contracts/units.ts';
import { CAPTURE_ID, FOOTAGE_TAG, HIDDEN_ATTR, SOUND_TAG, SOURCE_ATTR } from '../page/messages.ts';
import { sheetWithStandIns } from '../page/standIns.ts';

export interface CapturePageOptions extends Size {
  /** What the page is captured with; runs before the film's own scripts. */
  script: string;
  /** The address of that script's worker. */
  worker: string;
  /** How large a video is, by the address that the page names it with. */
  sizeOf: (source: string) => Size;
  /** False: the page stays as a browser shows it, but for its videos and sounds. */
  drawsItself: boolean;
}

const FILM = 'data-vna-film';

/**
 * The film's page, ready to be captured. All that it shows is put into a canvas that can draw it; moving it there in the
 * running page would start frames anew and lose what scripts hold. Videos and sounds give way to elements that the browser need not play.
 */
export function capturePage(html: string, options: CapturePageOptions): string {
  const { width, height, script, worker, sizeOf, drawsItself } = options;
  const page = new HtmlDocument(html);
  const styles = [
    `:where(${FOOTAGE_TAG}) { display: inline-block; position: relative; overflow: hidden; object-fit: contain }`,
    // Drawn into another canvas, a canvas has the size of its pixels, whatever its style says; but transforms count.
    `${FOOTAGE_TAG} > canvas { all: initial !important; visibility: inherit !important; position: absolute !important; left: 0 !important; top: 0 !important; transform-origin: 0 0 !important; transform: var(--vna-fit) !important }`,
    `${SOUND_TAG} { display: none !important }`,
  ];
  for (const [index, video] of page.querySelectorAll('video').entries()) {
    const source = sourceOf(video);
    const picture = sizeOf(source);
    const written = (name: 'width' | 'height') => Number.parseFloat(video.getAttribute(name) ?? '') || undefined;
    const [boxWidth, boxHeight] = [written('width'), written('height')];
    const box = boxHeight
      ? `height: ${boxHeight}px; width: ${boxWidth ? `${boxWidth}px` : 'auto'}`
      : `width: ${boxWidth ?? picture.width}px`;
    styles.push(`:where([data-vna-box="${index}"]) { ${box}; aspect-ratio: ${picture.width} / ${picture.height} }`);
    const footage = standIn(page, video, FOOTAGE_TAG, { [SOURCE_ATTR]: source, 'data-vna-box': String(index) });
    const pixels = { width: String(picture.width), height: String(picture.height) };
    footage.append(page.createElement('canvas', pixels));
  }
  for (const sound of page.querySelectorAll('audio'))
    standIn(page, sound, SOUND_TAG, { [SOURCE_ATTR]: sourceOf(sound) });
  for (const style of page.querySelectorAll('style')) style.textContent = sheetWithStandIns(style.textContent);

  if (drawsItself) {
    const size = `width: ${width}px; height: ${height}px`;
    const film = page.createElement('div', { [FILM]: '' });
    film.append(...page.body!.childNodes);
    const canvas = page.createElement('canvas', { id: CAPTURE_ID, layoutsubtree: '' });
    canvas.append(film);
    page.body!.append(canvas);
    styles.push(
      // It must lie in view for the film to be painted. Itself it is hidden: to show it too costs as much again.
      `#${CAPTURE_ID} { position: absolute; left: 0; top: 0; ${size}; visibility: hidden }`,
      `#${CAPTURE_ID}, [${FILM}] { background: inherit }`,
      `[${FILM}] { position: relative; overflow: hidden; visibility: visible; ${size} }`,
      `:where([${HIDDEN_ATTR}] > *) { visibility: hidden }`,
      `:where([${FILM}] > [${names.compositionId}]) { ${size} }`,
      // Its pixels would be drawn all the same, beside the copy that stands for them.
      `canvas[${REDRAWN_ATTR}] { visibility: hidden !important }`,
      // Without a transform of its own, a canvas away from the corner is not drawn.
      `:where(canvas) { translate: 0px }`,
    );
  }
  // Before the film's own rules, which win over these.
  page.head.prepend(page.createElement('style', {}, styles.join('\n')));
  page.head.prepend(
    page.createElement('script', { id: `${CAPTURE_ID}-script`, ...(drawsItself && { 'data-worker': worker }) }, script),
  );
  page.head.prepend(page.createElement('meta', { charset: 'utf-8' }));
  return page.toString();
}

/** Puts an element in the place of a video or a sound, with all that it was written with. */
function standIn(page: HtmlDocument, media: HtmlElement, tag: string, attributes: Record<string, string>) {
  const written = Object.fromEntries(media.attrs.map(({ name, value }) => [name, value]));
  const element = page.createElement(tag, { ...written, ...attributes });
  for (const name of ['src', 'width', 'height']) element.removeAttribute(name);
  media.before(element);
  media.remove();
  return element;
}

export function sourceOf(media: HtmlElement): string {
  return media.getAttribute('src') ?? media.querySelector('source')?.getAttribute('src') ?? '';
}
