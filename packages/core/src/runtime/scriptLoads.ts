import { RUNTIME_BOOTSTRAP_ATTR, SCRIPT_LOADER_ATTR } from '../marks.ts';
import { realTime } from './realTime.ts';

/** Between the answer to a request and what a script makes of it. Milliseconds. */
const QUIET = 40;
const LOOK = 10;
/** The last are those of captures. */
const OURS = `[${RUNTIME_BOOTSTRAP_ATTR}], [${SCRIPT_LOADER_ATTR}], [id^="vna-"]`;

/** A film that only builds its timelines has nothing to wait for. */
const WAITS = /\b(?:load|onload|then|await|requestAnimationFrame|set(?:Timeout|Interval))\b/;
const mayWait = ({ src, type, text }: HTMLScriptElement) =>
  src ? !/\bgsap\b/i.test(src) : type === 'module' || WAITS.test(text);

/** What the film's scripts ask for by themselves: data, models, pictures that are no part of the page. */
export function watchScriptLoads(page: Window & typeof globalThis) {
  const pictures = new Set<HTMLImageElement>();
  let open = 0;
  let changedAt = -Infinity;
  const note = (by: number) => {
    open += by;
    changedAt = realTime.now();
  };

  const { fetch, XMLHttpRequest: Request, HTMLImageElement: Picture } = page;
  page.fetch = (...asked) => {
    note(1);
    return fetch.apply(page, asked).finally(() => note(-1));
  };
  const { send } = Request.prototype;
  Request.prototype.send = function (this: XMLHttpRequest, ...given) {
    note(1);
    this.addEventListener('loadend', () => note(-1), { once: true });
    send.apply(this, given);
  };
  const source = Object.getOwnPropertyDescriptor(Picture.prototype, 'src')!;
  Object.defineProperty(Picture.prototype, 'src', {
    ...source,
    set(this: HTMLImageElement, address: string) {
      source.set!.call(this, address);
      pictures.add(this);
      changedAt = realTime.now();
    },
  });

  // Many libraries begin only then.
  page.addEventListener('load', () => note(0), { once: true });
  const isOpen = () => {
    if (page.document.readyState !== 'complete') return true;
    for (const picture of pictures) {
      if (!picture.complete) return true;
      pictures.delete(picture);
      changedAt = realTime.now();
    }
    return open > 0 || realTime.now() - changedAt < QUIET;
  };

  return {
    /** Resolves when all has come, or when the time is up. Milliseconds. */
    async settled(longest: number): Promise<void> {
      const scripts = [...page.document.scripts].filter((script) => !script.matches(OURS));
      if (open === 0 && pictures.size === 0 && !scripts.some(mayWait)) return;
      const began = realTime.now();
      while (isOpen() && realTime.now() - began < longest) await new Promise((done) => realTime.setTimeout(done, LOOK));
    },
  };
}
