import {
  PAGE_GLOBALS,
  PREVIEW_PROXY_PARAM,
  PREVIEW_PROXY_RETRY_PARAM,
  type CodecMap,
  type MediaSourceFacts,
} from '../marks.ts';
import type { Post } from './bridge.ts';
import { realTime } from './realTime.ts';

/**
 * Files that the browser cannot play, or only too slowly, are played from copies that the server makes. The page's map
 * names the known ones; a file that fails without being named is asked for as a copy once.
 */
export function createPreviewCopies(page: Window, post: Post) {
  const copies = new Map<HTMLMediaElement, 'asked' | 'ready' | 'failed'>();
  const told = page as unknown as {
    [PAGE_GLOBALS.codecMap]?: CodecMap;
    [PAGE_GLOBALS.sourceFacts]?: Record<string, MediaSourceFacts>;
  };

  const tell = () => {
    const states = [...copies.values()];
    const count = (state: string) => states.filter((one) => one === state).length;
    post('preview-copies', { copies: { making: count('asked'), ready: count('ready'), failed: count('failed') } });
  };
  const settle = (element: HTMLMediaElement, state: 'ready' | 'failed') => {
    if (copies.get(element) !== 'asked') return;
    copies.set(element, state);
    tell();
  };
  const ask = (element: HTMLMediaElement, variant: string, again = false) => {
    const address = new URL(element.src, page.document.baseURI);
    address.searchParams.set(PREVIEW_PROXY_PARAM, variant);
    if (again) address.searchParams.set(PREVIEW_PROXY_RETRY_PARAM, String(realTime.date()));
    copies.set(element, 'asked');
    element.src = address.href;
    element.addEventListener('loadeddata', () => settle(element, 'ready'), { once: true });
    tell();
  };

  return {
    /** Before the element has begun to load its own file. */
    replace(element: HTMLMediaElement) {
      if (copies.has(element)) return;
      const entry = told[PAGE_GLOBALS.codecMap]?.[projectPath(element.getAttribute('src') ?? '')];
      if (entry) ask(element, entry.variant);
    },
    /** Asks for a copy where the project has the file and the browser cannot read it. */
    rescue(element: HTMLMediaElement): boolean {
      settle(element, 'failed');
      const isThere = told[PAGE_GLOBALS.sourceFacts]?.[projectPath(element.getAttribute('src') ?? '')] !== undefined;
      if (copies.has(element) || !isThere) return false;
      ask(element, 'auto');
      return true;
    },
    has: (element: HTMLMediaElement) => copies.has(element),
    allReady: () => [...copies.values()].every((state) => state === 'ready'),
    retry() {
      for (const [element, state] of copies) if (state === 'failed') ask(element, 'auto', true);
    },
  };
}

/** Addresses in a compiled page lead from the project's folder. */
export function projectPath(src: string): string {
  const path = src.split(/[?#]/, 1)[0]!.replace(/^\.\//, '');
  try {
    return decodeURIComponent(path).normalize('NFC');
  } catch {
    return path;
  }
}

/** The address of the file itself. */
export function withoutCopy(src: string): string {
  if (!src.includes(PREVIEW_PROXY_PARAM)) return src;
  const [path, query = ''] = src.split('?');
  const kept = new URLSearchParams(query);
  for (const name of [PREVIEW_PROXY_PARAM, PREVIEW_PROXY_RETRY_PARAM]) kept.delete(name);
  return kept.size > 0 ? `${path}?${kept}` : path!;
}
