/** The faces of a family as the web-font service gives them. */
import { toBase64 } from '../base64.ts';
import { familyKey } from './families.ts';
import { DeterministicFontError, fetchFontResource, type FontContext } from './fontFetch.ts';

export interface FontFace {
  /** "400", or a range such as "100 900". */
  weight: string;
  style: string;
  dataUri: string;
  unicodeRange?: string;
}

const CSS_ENDPOINT = 'https://fonts.googleapis.com/css2';
const ALL_STYLES = '0,100;0,200;0,300;0,400;0,500;0,600;0,700;0,800;0,900;1,400;1,700';
/** Largest family name that is asked for; longer ones are no names. */
const LONGEST_NAME = 100;

interface CssAnswer {
  css: string | null;
  status: number;
}

/** Answers that are being fetched, for compiles that run side by side. */
const pending = new Map<string, Promise<CssAnswer>>();

/** `links` are the service's own style sheets that the page carries for the family. */
export async function googleFontFaces(
  family: string,
  links: readonly string[],
  context: FontContext,
): Promise<FontFace[]> {
  const name = family.replaceAll('+', ' ').trim();
  if (name === '' || name.length > LONGEST_NAME) return [];
  const linked = await Promise.all(links.map((link) => facesOf(link, name, context)));
  const authored = linked.flatMap(({ faces }) => faces);
  if (authored.length > 0) return authored;

  const plain = `${CSS_ENDPOINT}?family=${encodeURIComponent(name)}`;
  const usual = await facesOf(`${plain}:ital,wght@${ALL_STYLES}`, name, context);
  // A family without all of these weights is refused as a whole, and then asked for as it is.
  const { faces } = usual.status === 400 ? await facesOf(plain, name, context) : usual;
  if (links.length > 0) {
    const outcomes = linked.map(({ status }) => (status === 200 ? 'no_faces' : `http_${status}`)).join();
    const found = `link_outcomes=${outcomes} fallback_faces=${faces.length}`;
    context.warn(`[Compiler] google_font_link_fallback family="${name}" ${found}`);
  }
  return faces;
}

/** A family that the page can do without: what does not come is told, and its fallback shows. */
export async function optionalGoogleFontFaces(family: string, context: FontContext): Promise<FontFace[]> {
  const { retry } = context;
  const patient = retry ? { ...context, retry: { ...retry, maxAttempts: Math.min(2, retry.maxAttempts) } } : context;
  try {
    return await googleFontFaces(family, [], patient);
  } catch (failure) {
    if (!(failure instanceof DeterministicFontError && failure.exhausted)) throw failure;
    context.warn(`[Compiler] Optional font "${family}" is unavailable, rendering its fallback: ${failure.message}`);
    return [];
  }
}

async function facesOf(address: string, family: string, context: FontContext) {
  const { css, status } = await fetchCss(address, family, context);
  const blocks = css === null ? [] : readBlocks(css);
  const faces = await Promise.all(
    blocks.map(async ({ url, ...face }) => {
      const bytes = await fetchFile(url, family, face, context);
      return bytes ? { ...face, dataUri: `data:font/woff2;base64,${toBase64(bytes)}` } : null;
    }),
  );
  return { status, faces: faces.filter((face) => face !== null) };
}

async function fetchCss(address: string, family: string, context: FontContext): Promise<CssAnswer> {
  const key = `${context.retry ? 'closed' : 'open'}:${address}`;
  let answer = pending.get(key);
  if (!answer) {
    answer = loadCss(address, family, context);
    pending.set(key, answer);
    const done = () => pending.delete(key);
    answer.then(done, done);
  }
  return untilAborted(answer, context);
}

async function loadCss(address: string, family: string, { signal: _, ...shared }: FontContext): Promise<CssAnswer> {
  // Others may wait for this answer too, so that no single caller can cancel it.
  let status = 200;
  const bytes = await readThroughCache(await cacheKey(family, address, 'css'), shared, async () => {
    const answer = await fetchFontResource(address, family, 'Google Fonts CSS', shared);
    ({ status } = answer);
    return answer.bytes;
  });
  return { status, css: bytes && new TextDecoder().decode(bytes) };
}

async function fetchFile(url: string, family: string, face: { weight: string; style: string }, context: FontContext) {
  const label = `Google Fonts woff2 (${face.weight}/${face.style})`;
  const key = await cacheKey(family, url, 'woff2');
  return readThroughCache(key, context, async () => (await fetchFontResource(url, family, label, context)).bytes);
}

/** In a preview, what fails is left out. */
async function readThroughCache(key: string, context: FontContext, load: () => Promise<Uint8Array | null>) {
  const kept = await context.cache.read(key);
  if (kept) return kept;
  try {
    const bytes = await load();
    if (bytes) await context.cache.write(key, bytes);
    return bytes;
  } catch (failure) {
    context.signal?.throwIfAborted();
    if (context.retry) throw failure;
    return null;
  }
}

function untilAborted<Answer>(answer: Promise<Answer>, { signal }: FontContext): Promise<Answer> {
  if (!signal) return answer;
  return new Promise((resolve, reject) => {
    const stop = () => reject(signal.reason as Error);
    if (signal.aborted) stop();
    signal.addEventListener('abort', stop, { once: true });
    answer.then(resolve, reject).finally(() => signal.removeEventListener('abort', stop));
  });
}

const BLOCK =
  /@font-face\s*\{[^}]*?font-style:\s*(normal|italic|oblique(?:\s+-?[\d.]+deg){0,2})\s*;[^}]*?font-weight:\s*(\d+(?:\s+\d+)?)\s*;[^}]*?src:\s*url\(\s*["']?([^"')\s]+)["']?\s*\)\s*format\(\s*["']woff2["']\s*\)\s*;(?:[^}]*?unicode-range:\s*([^;}]+))?[^}]*\}/g;

function readBlocks(css: string): (Omit<FontFace, 'dataUri'> & { url: string })[] {
  return [...css.matchAll(BLOCK)].flatMap(([, style, weight, url, range]) => {
    const unicodeRange = range?.trim();
    const isSafe = unicodeRange === undefined || /^[uU+\dA-Fa-f?, -]+$/.test(unicodeRange);
    if (!isSafe || !URL.canParse(url!)) return [];
    return [{ style: style!, weight: weight!, url: url!, ...(unicodeRange === undefined ? {} : { unicodeRange }) }];
  });
}

async function cacheKey(family: string, address: string, kind: string): Promise<string> {
  const digest = new Uint8Array(await crypto.subtle.digest('SHA-256', new TextEncoder().encode(address)));
  const hex = [...digest.subarray(0, 16)].map((byte) => byte.toString(16).padStart(2, '0')).join('');
  return `${familyKey(family)
    .replaceAll(/[^a-z\d]+/g, '-')
    .slice(0, 40)}-${hex}.${kind}`;
}
