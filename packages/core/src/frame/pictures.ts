import { COMPOSITION_ATTRIBUTES as names } from '../contract/names.ts';
import { painted } from '../runtime/painted.ts';
import { pendingAssets } from '../runtime/readiness.ts';
import type { Runtime } from '../runtime/runtime.ts';
import type { Handles } from './handles.ts';
import type { Answers } from './reading.ts';

const MOST_ELEMENTS = 2_000;
const SKIPPED = 'script, style, link, meta, template, noscript';

export function pictureRequests({ page, runtime, handles }: { page: Document; runtime: Runtime; handles: Handles }) {
  return {
    'assets-loading'() {
      const { media, images, fontsLoading } = pendingAssets(page, (element) =>
        runtime.stage.isOn(element, runtime.state.currentTime),
      );
      return fontsLoading || media.length > 0 || images.length > 0;
    },
    levels: runtime.levels,
    async presented() {
      await painted();
      return true as const;
    },
    /** The picture of one video, image or canvas. A page cannot photograph itself: whole films are captured from outside. */
    async capture(handle) {
      const element = handle === undefined ? undefined : handles.element(handle);
      const isPicture =
        element instanceof HTMLVideoElement ||
        element instanceof HTMLImageElement ||
        element instanceof HTMLCanvasElement;
      return isPicture ? createImageBitmap(element) : null;
    },
    grade(handle, grade, effect) {
      const element = handles.element(handle);
      if (element) runtime.tryGrade(element, grade, effect);
      return element ? (true as const) : null;
    },
    'stage-elements'() {
      const keys = new Map<Element, string>();
      const all = [...page.body.querySelectorAll<HTMLElement>('*')].filter((element) => !element.closest(SKIPPED));
      return all.slice(0, MOST_ELEMENTS).map((element) => {
        const around = element.parentElement!;
        const parent = keys.get(around) ?? null;
        const vnaId = element.getAttribute(names.editId);
        const place = [...around.children].indexOf(element);
        const key = vnaId ?? (parent === null ? String(place) : `${parent}>${place}`);
        keys.set(element, key);
        const { fontSize, color, backgroundColor, position } = getComputedStyle(element);
        const { x, y, width, height } = element.getBoundingClientRect();
        return {
          key,
          vnaId,
          id: element.id || null,
          tag: element.localName,
          parent,
          text: ownText(element),
          box: { x, y, width, height },
          fontSize,
          color,
          background: backgroundColor,
          placed: position === 'absolute' || position === 'fixed',
        };
      });
    },
  } satisfies Partial<Answers>;
}

function ownText(element: Element): string {
  const texts = [...element.childNodes].filter((node) => node.nodeType === Node.TEXT_NODE);
  return texts
    .map((node) => node.nodeValue)
    .join('')
    .replaceAll(/\s+/g, ' ')
    .trim();
}
