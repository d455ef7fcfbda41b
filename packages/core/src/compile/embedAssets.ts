/** A page with its files inside it, for places where nothing stands beside it. */
import { HtmlDocument } from '@vantora/parsers/html/document.ts';
import { toBase64 } from '../base64.ts';
import { EMBEDDED_FILE_BYTES, EMBEDDED_PAGE_BYTES } from '../limits.ts';
import { decodePath, isRelativeReference } from '../references/projectPaths.ts';
import { rewriteReferences } from '../references/rebaseReferences.ts';
import { stripPngChunks } from './pngChunks.ts';

/**
 * Doubles as the list of what may be embedded: a reference with another extension stays as it is.
 */
const MEDIA_TYPES: Record<string, string> = {
  png: 'image/png',
  jpg: 'image/jpeg',
  jpeg: 'image/jpeg',
  gif: 'image/gif',
  webp: 'image/webp',
  avif: 'image/avif',
  svg: 'image/svg+xml',
  mp4: 'video/mp4',
  webm: 'video/webm',
  mov: 'video/quicktime',
  mp3: 'audio/mpeg',
  m4a: 'audio/mp4',
  wav: 'audio/wav',
  ogg: 'audio/ogg',
  woff2: 'font/woff2',
  woff: 'font/woff',
  ttf: 'font/ttf',
  otf: 'font/otf',
  css: 'text/css',
  js: 'text/javascript',
  json: 'application/json',
  cube: 'text/plain',
};

/** Answers a relative reference with the file itself, or null where it has to stay as it is. */
export type DataUrlMaker = (reference: string) => Promise<string | null>;

/** `readBytes` gets the decoded path, from the page's folder; null where there is no such file. */
export function createDataUrlMaker(
  readBytes: (path: string) => Promise<Uint8Array | null>,
  warn: (message: string) => void,
  limits: { file: number; page: number } = { file: EMBEDDED_FILE_BYTES, page: EMBEDDED_PAGE_BYTES },
): DataUrlMaker {
  // Holds promises, not results, so that a file asked for again, even while it is still being
  // read, is read once. Missing files are remembered too.
  const files = new Map<string, Promise<{ size: number; dataUrl: string | null } | null>>();
  // Counts characters of the data URLs handed out, base64 growth included, and counts a file again
  // for each place that uses it.
  let total = 0;

  const load = async (path: string, mediaType: string) => {
    // A read that fails counts as a missing file.
    const bytes = await readBytes(path).catch(() => null);
    if (!bytes) return null;
    // The limit applies to the file as read, before PNG chunks are dropped.
    if (bytes.length > limits.file) return { size: bytes.length, dataUrl: null };
    const written = mediaType === 'image/png' ? (stripPngChunks(bytes) ?? bytes) : bytes;
    return { size: bytes.length, dataUrl: `data:${mediaType};base64,${toBase64(written)}` };
  };

  return async (reference) => {
    if (total > limits.page || !isRelativeReference(reference)) return null;
    // Query and fragment go before decoding, so that an encoded "#" or "?" in a file name
    // survives.
    const path = decodePath(reference.replace(/[?#].*$/, ''));
    const extension = /\.([^./]+)$/.exec(path)?.[1]?.toLowerCase() ?? '';
    if (path === '' || !Object.hasOwn(MEDIA_TYPES, extension)) return null;

    const pending = files.get(path) ?? load(path, MEDIA_TYPES[extension]!);
    files.set(path, pending);
    const file = await pending;
    if (!file) return null;
    if (file.dataUrl === null) {
      warn(`${reference} (${Math.round(file.size / 1024 / 1024)} MB) is too large to stand inside the page.`);
      return null;
    }
    // Another call may have filled the page during the wait; it has then given the warning
    // already.
    if (total > limits.page) return null;
    // The file that does not fit is added as well. That keeps the total above the limit, so later
    // calls stop at the first check and the warning comes once: with a limit of 70, 60 + 25 leaves
    // it at 85.
    total += file.dataUrl.length;
    if (total > limits.page) {
      warn(`The page has reached its largest size; ${reference} and what follows stay outside it.`);
      return null;
    }
    // The fragment still picks a part of the file, so it returns; the query is dropped.
    return file.dataUrl + (/#.*$/.exec(reference)?.[0] ?? '');
  };
}

export async function embedAssets(
  html: string,
  makeDataUrl: DataUrlMaker,
  warn: (message: string) => void,
): Promise<string> {
  const page = new HtmlDocument(html);
  const found: string[] = [];
  // The callback has to answer at once while data URLs take time, so this pass only collects
  // addresses and changes none.
  rewriteReferences(page.documentElement, ({ address, isLoose }) => {
    if (!isLoose) found.push(address);
    return address;
  });
  // Each place holds the whole file, so each is asked for.
  const written: string[] = [];
  // One after another, so that earlier references get the room first.
  for (const reference of found) {
    const dataUrl = await makeDataUrl(reference);
    written.push(dataUrl ?? reference);
    if (dataUrl !== null) continue;
    if (isRelativeReference(reference) && /\.cube(?:[?#]|$)/i.test(reference))
      warn(`The LUT ${reference} could not be put into the page, so its grade is shown without it.`);
  }
  let place = 0;
  // Relies on the same order and the same skipping of loose addresses as the first pass; a
  // difference would shift every later file to the wrong place.
  rewriteReferences(page.documentElement, ({ address, isLoose }) => (isLoose ? address : written[place++]!));
  return page.toString();
}
