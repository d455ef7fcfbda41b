import type { PageEdit } from '@vantora/studio-contracts/preview/requests.ts';
import type { ProjectPath, Seconds } from '@vantora/studio-contracts/units.ts';
import { COMPOSITION_ATTRIBUTES as names } from '../contract/names.ts';
import { parseNumeric } from '../contract/startExpression.ts';
import { realTime } from '../runtime/realTime.ts';
import type { Runtime } from '../runtime/runtime.ts';
import { readElementPlaybackRate, readMediaStart } from '../timing/mediaTiming.ts';
import { writeInline } from './inlineStyle.ts';
import type { Answers } from './reading.ts';
import { sourceOf } from './sources.ts';

/** So long the old picture stays while that of a new clip is fetched. Milliseconds. */
const LONGEST_FETCH = 1_500;

/** A running page becomes what its file says now. Nothing here writes a file. */
export function pageEditRequests({ page, runtime }: { page: Document; runtime: Runtime }) {
  return {
    async 'edit-page'({ file, elements, selectors }) {
      const found = elementsOf(page, file, elements);
      const sheets = withSelectors(page, selectors);
      const added = new Map(elements.flatMap(({ come = [] }) => come.map((one) => [one, elementFrom(page, one.html)])));
      if (!found || !sheets || [...added.values()].includes(null)) return { applied: false };
      const media = [...added.values()].flatMap((element) => mediaIn(element!));
      for (const medium of media) runtime.takeIn(medium);
      await Promise.all(media.map((medium) => fetchPicture(medium, runtime.state.currentTime)));

      for (const [sheet, css] of sheets) sheet.textContent = css;
      for (const { vnaId, styles, attributes, html, gone = [], come = [] } of elements)
        for (const element of found.get(vnaId)!) {
          writeInline(element, styles);
          for (const [name, value] of attributes) {
            if (value === null) element.removeAttribute(name);
            else element.setAttribute(name, value);
          }
          if (html !== undefined) element.innerHTML = html;
          for (const id of gone) childOf(element, id)?.remove();
          // From the last to the first: what each stands before is there by then.
          for (const one of come.toReversed())
            element.insertBefore(added.get(one)!, one.before === null ? null : childOf(element, one.before));
        }
      await Promise.resolve(); // whoever watches the page learns of new media first
      runtime.redraw();
      return { applied: true };
    },
  } satisfies Partial<Answers>;
}

/** Null where one is missing, or where children would come into several copies of a scene. */
function elementsOf(
  page: Document,
  file: ProjectPath,
  changes: PageEdit['elements'],
): Map<string, HTMLElement[]> | null {
  const found = new Map(changes.map(({ vnaId }): [string, HTMLElement[]] => [vnaId, []]));
  const name = names.editId;
  const [only] = found.size === 1 ? found.keys() : [];
  const selector = only === undefined ? `[${name}]` : `[${name}="${CSS.escape(only)}"]`;
  for (const element of page.querySelectorAll<HTMLElement>(selector)) {
    const list = found.get(element.getAttribute(name)!);
    if (list && sourceOf(element) === file) list.push(element);
  }
  const isThere = changes.every(({ vnaId, gone, come }) => {
    const { length } = found.get(vnaId)!;
    return gone || come ? length === 1 : length > 0;
  });
  return isThere ? found : null;
}

const SELECTOR = /[{}]/;

/** The page's own sheets with the new selectors; null where one is not found. */
function withSelectors(page: Document, selectors: PageEdit['selectors']): [HTMLStyleElement, string][] | null {
  const wanted = new Map(selectors);
  const missing = new Set(wanted.keys());
  const sheets = selectors.length === 0 ? [] : [...page.querySelectorAll('style')];
  const written = sheets.flatMap((sheet): [HTMLStyleElement, string][] => {
    const css = sheet.textContent;
    const changed = css
      .split(/(?<=[{}])/)
      .map((part) => {
        const was = part.replace(SELECTOR, '').trim();
        const now = wanted.get(was);
        if (now === undefined) return part;
        missing.delete(was);
        return part.replace(was, () => now);
      })
      .join('');
    return changed === css ? [] : [[sheet, changed]];
  });
  return missing.size === 0 ? written : null;
}

function elementFrom(page: Document, html: string): HTMLElement | null {
  const holder = page.createElement('template');
  holder.innerHTML = html;
  return page.importNode(holder.content, true).firstElementChild as HTMLElement | null;
}

const mediaIn = (element: HTMLElement): HTMLMediaElement[] =>
  element instanceof HTMLMediaElement ? [element] : [...element.querySelectorAll<HTMLMediaElement>('video, audio')];

/** A new clip that is to be seen at once has its picture before it comes into the page. */
async function fetchPicture(medium: HTMLMediaElement, time: Seconds): Promise<void> {
  const [start, seconds] = [names.start, names.duration].map((name) => parseNumeric(medium.getAttribute(name)));
  if (!(medium instanceof HTMLVideoElement) || start == null || seconds == null) return;
  if (time < start || time >= start + seconds) return;
  medium.preload = 'auto';
  medium.currentTime = readMediaStart(medium) + (time - start) * readElementPlaybackRate(medium);
  await new Promise<void>((settle) => {
    const look = () => (medium.readyState >= 2 && !medium.seeking) || medium.error !== null;
    const end = () => look() && settle();
    for (const name of ['loadeddata', 'seeked', 'error']) medium.addEventListener(name, end);
    realTime.setTimeout(settle, LONGEST_FETCH);
  });
}

/** A template goes by what lies in it. */
const childOf = (parent: Element, id: string): Element | null =>
  [...parent.children].find(
    (child) =>
      (child instanceof HTMLTemplateElement ? child.content.firstElementChild : child)?.getAttribute(names.editId) ===
      id,
  ) ?? null;
