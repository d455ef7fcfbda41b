import type { HtmlElement } from '@vantora/parsers/html/document.ts';

/** A file of the timeline library at one of its public addresses: "gsap@3.12.5/dist/SplitText.min.js". */
const LIBRARY_FILE = /^(?:https?:)?\/\/[^?#]*gsap[^/?#]*\/(?:[\d.]+\/)?(?:dist\/)?([\w./-]+?\.js)(?:[?#].*)?$/i;

/** The library's file that an address names, or null. */
export function libraryFileOf(address: string): string | null {
  return LIBRARY_FILE.exec(address.trim())?.[1] ?? null;
}

/** Lets scripts load the timeline library from `base`, whichever public address they were written with. */
export function useLibraryFrom(base: string, scripts: readonly HtmlElement[]): void {
  for (const script of scripts) {
    const file = libraryFileOf(script.getAttribute('src') ?? '');
    if (file === null) continue;
    script.setAttribute('src', `${base.replace(/\/+$/, '')}/${file}`);
    script.removeAttribute('integrity'); // that of another version's bytes
    script.removeAttribute('crossorigin');
  }
}

const LOOPBACK = /^(?:localhost|127(?:\.\d+){3}|\[::1\]|[\w-]+\.localhost)$/i;

/** Checks a configured base address; a blank one gives `usual`. */
export function resolveTimelineLibraryBaseUrl(value: string | undefined, usual: string): string {
  const text = value?.trim() ?? '';
  if (text === '') return usual;
  const address = /^https?:\/\//i.test(text) && !/[?#]/.test(text) && URL.canParse(text) ? new URL(text) : null;
  if (!address) throw new Error('GSAP base URL must be an absolute HTTP(S) URL without a query or fragment');
  if (address.username !== '' || address.password !== '') {
    throw new Error('GSAP base URL must not contain credentials');
  }
  if (address.protocol === 'http:' && !LOOPBACK.test(address.hostname)) {
    throw new Error('GSAP base URL must use HTTPS unless it points at this machine');
  }
  return address.href.replace(/\/+$/, '');
}

/** Checks the folder of the page's own server that the library is served from. */
export function resolveTimelineLibraryRoot(value: string): string {
  const text = value.trim();
  const origin = 'http://page.invalid';
  const address = /^\/(?![/\\])[^?#\\]*$/.test(text) ? new URL(text, origin) : null;
  const path = address?.origin === origin ? address.pathname.replace(/\/+$/, '') : '';
  if (path === '') throw new Error('GSAP local root must be a same-origin path such as /vendor/npm');
  return path;
}
