/*
 * Gathers failures from window events, from `console.error` and from the methods it hands back,
 * and words each as a sentence for the host. They meet in one `tell`, whose set of things said is
 * shared by all of them. A medium that fails is first offered to `rescue`, and is reported only if
 * that declines. The listeners and the replaced `console.error` stay until `stop` is called.
 */
import { COMPOSITION_ATTRIBUTES } from '../contract/names.ts';
import { COMPOSITION_SCRIPT_ERROR_PREFIX } from '../marks.ts';
import { decodePath } from '../references/projectPaths.ts';
import type { Post } from './bridge.ts';

/** Tells the host, once each and in a sentence, what went wrong in the composition. Nothing that fails here stops the film. */
export function createDiagnostics(page: Window, post: Post, rescue: (element: HTMLMediaElement) => boolean) {
  const told = new Set<string>();
  const tell = (code: string, message: string, details: Record<string, unknown> = {}) => {
    // Code and message together make the key; differing details do not make a failure new. Once
    // 101 are told, the rest are dropped, so a script that fails with a new message at each frame
    // cannot flood the host.
    if (told.has(code + message) || told.size > 100) return;
    told.add(code + message);
    post('diagnostic', { code, details: { message, ...details } });
  };
  const sentence = (failure: unknown) => (failure instanceof Error ? failure.message : String(failure));

  const failed = (event: Event) => {
    const source = event.target;
    if (event instanceof ErrorEvent) {
      tell('composition_script_error', `A script of this film has failed: ${event.message}`, {
        source: event.filename,
        line: event.lineno,
      });
    } else if (source instanceof HTMLSourceElement && source.parentElement instanceof HTMLMediaElement) {
      // The browser tries the sources in turn, so only the failure of the last one means that the
      // medium has none left.
      if (source === source.parentElement.querySelector('source:last-of-type'))
        missing(source.parentElement, source.src);
    } else if (source instanceof HTMLMediaElement) missing(source, source.currentSrc || source.src);
    else if (source instanceof HTMLImageElement) {
      tell('runtime_media_load_failed', `The picture "${fileName(source.src)}" could not be loaded.`, {
        src: source.src,
        kind: 'image',
      });
    }
  };
  const missing = (element: HTMLMediaElement, src: string) => {
    if (rescue(element)) return;
    const sort = element instanceof HTMLVideoElement ? 'video' : 'sound';
    const message = `The ${sort} "${fileName(src)}" could not be loaded.`;
    // `error` is null while only a `source` child has failed, hence the null code.
    tell('runtime_media_load_failed', message, { src, kind: sort, code: element.error?.code ?? null });
    // A poster that the film has set is kept.
    if (element instanceof HTMLVideoElement && !element.poster) element.poster = noticePicture(message);
  };
  const rejected = (event: PromiseRejectionEvent) => {
    // A script may reject with anything, even undefined. An `AbortError` is what `play()` rejects
    // with when a pause interrupts it, which is no failure.
    const name = (event.reason as Error | undefined)?.name;
    if (name !== 'AbortError')
      tell('composition_script_error', `A script of this film has failed: ${sentence(event.reason)}`);
  };

  // Scripts of scenes are guarded, so that one that fails leaves the others alone. The guard writes to the console.
  const { console } = page as Window & typeof globalThis;
  const write = console.error;
  console.error = (...words: unknown[]) => {
    write.apply(console, words);
    if (words[0] === COMPOSITION_SCRIPT_ERROR_PREFIX) {
      tell('composition_script_error', `A script of the scene "${String(words[1])}" has failed: ${sentence(words[2])}`);
    }
  };

  // Error events of elements do not bubble, so the window hears them only while capturing.
  page.addEventListener('error', failed, true);
  page.addEventListener('unhandledrejection', rejected);
  return {
    /** A look that cannot be shown, and why. */
    tell: (sentence: string) => tell('runtime_look_failed', sentence),
    noFilm: () =>
      tell('root_missing', `This page is no film yet: no element has "${COMPOSITION_ATTRIBUTES.compositionId}".`),
    callbackFailed(prefix: string, failure: unknown) {
      const message = `A callback of this film has failed: ${sentence(failure)}`;
      // Has to come before `tell`, which enters this very key; after it, the console would never
      // be written to. The key must stay code plus message, as `tell` builds it.
      if (!told.has(`scene_callback_error${message}`)) console.error(prefix, failure);
      tell('scene_callback_error', message);
    },
    stop() {
      console.error = write;
      page.removeEventListener('error', failed, true);
      page.removeEventListener('unhandledrejection', rejected);
    },
  };
}

const fileName = (address: string): string => decodePath(address.split(/[?#]/, 1)[0]!.split('/').at(-1)!);

/** Stands in the place of a video that is not there, so that a hole in the film explains itself. */
function noticePicture(message: string): string {
  // The message holds a file name, whose signs could else break the markup: `&` becomes `&#38;`.
  const text = message.replace(/[<>&"]/g, (sign) => `&#${sign.charCodeAt(0)};`);
  const svg = `<svg xmlns="http://www.w3.org/2000/svg" width="960" height="540"><rect width="960" height="540" fill="#26262b"/><text x="480" y="280" fill="#c9c9d1" font-family="sans-serif" font-size="26" text-anchor="middle">${text}</text></svg>`;
  // Encoded as a whole, since the `#` of a colour would otherwise end the address.
  return `data:image/svg+xml,${encodeURIComponent(svg)}`;
}
