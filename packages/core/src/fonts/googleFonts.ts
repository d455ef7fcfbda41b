/** The faces of a family as the web-font service gives them. */
import { toBase64 } from '../base64.ts';
import { familyKey, fontFaceFamilies } from './families.ts';
import {
  DeterministicFontError,
  fetchFontResource,
  RETRYABLE,
  type FontAttempt,
  type FontCache,
  type FontContext,
} from './fontFetch.ts';
import { holdsAny } from './usedCharacters.ts';

export interface FontFace {
  /** "400", or a range such as "100 900". */
  weight: string;
  /** "62% 125%", for a variable font that has widths. */
  stretch?: string;
  style: string;
  dataUri: string;
  unicodeRange?: string;
}

const CSS_ENDPOINT = 'https://fonts.googleapis.com/css2';
const ALL_STYLES = '0,100;0,200;0,300;0,400;0,500;0,600;0,700;0,800;0,900;1,400;1,700';
const OLDER_ENDPOINT = 'https://fonts.googleapis.com/css';
const ANY_STYLES = '100,200,300,400,500,600,700,800,900,400italic,700italic';
/** Largest family name that is asked for; longer ones are no names. */
const LONGEST_NAME = 100;

interface CssAnswer {
  css: string | null;
  status: number | null;
  isKept: boolean;
}

/** What is asked for one family. */
export interface FamilyRequest extends FontContext {
  /** Only faces that hold some of these are fetched. */
  characters: readonly number[];
  path: FontAttempt['path'];
  attempts: FontAttempt[];
}

/** Answers that are being fetched, for compiles that run side by side, and refusals that asking again would not change. */
const memos = new WeakMap<FontCache, Map<string, Promise<CssAnswer>>>();

/** `links` are the service's own style sheets that the page carries for the family. */
export async function googleFontFaces(
  family: string,
  links: readonly string[],
  request: FamilyRequest,
): Promise<FontFace[]> {
  const name = family.replaceAll('+', ' ').trim();
  if (name === '' || name.length > LONGEST_NAME) return [];
  const linked = await Promise.all(links.map((link) => facesOf(link, 'authored', name, request)));
  const authored = linked.flatMap(({ faces }) => faces);
  if (authored.length > 0) return authored;

  const asked = `?family=${encodeURIComponent(name)}`;
  let answer = await facesOf(`${CSS_ENDPOINT}${asked}:ital,wght@${ALL_STYLES}`, 'default', name, request);
  // A family without all of these weights is refused as a whole. The older form of the address gives those that it has.
  for (const address of [`${OLDER_ENDPOINT}${asked}:${ANY_STYLES}`, `${CSS_ENDPOINT}${asked}`])
    if (answer.status === 400) answer = await facesOf(address, 'default', name, request);
  const { faces } = answer;
  if (links.length > 0) {
    const outcomes = linked.map(({ status }) => (status === 200 || !status ? 'no_faces' : `http_${status}`)).join();
    const found = `link_outcomes=${outcomes} fallback_faces=${faces.length}`;
    request.warn(`[Compiler] google_font_link_fallback family="${name}" ${found}`);
  }
  return faces;
}

/** A family that the page can do without: what does not come is told, and its fallback shows. */
export async function optionalGoogleFontFaces(
  family: string,
  links: readonly string[],
  request: FamilyRequest,
): Promise<FontFace[]> {
  const { retry } = request;
  const patient = retry ? { ...request, retry: { ...retry, maxAttempts: Math.min(2, retry.maxAttempts) } } : request;
  try {
    return await googleFontFaces(family, links, patient);
  } catch (failure) {
    if (!(failure instanceof DeterministicFontError && failure.exhausted)) throw failure;
    request.warn(`[Compiler] Optional font "${family}" is unavailable, rendering its fallback: ${failure.message}`);
    return [];
  }
}

async function facesOf(address: string, urlSource: FontAttempt['urlSource'], family: string, request: FamilyRequest) {
  const { css, status, isKept } = await fetchCss(address, family, request);
  if (css === null && mayChange(status)) request.onMissed?.();
  // A page's own sheet brings its other families too.
  const isOwn = (rule: string) => urlSource === 'default' || fontFaceFamilies(rule).has(familyKey(family));
  const blocks = css === null ? [] : readBlocks(css, isOwn);
  const assets: FontAttempt['assets'] = { total: 0, diskCacheHit: 0, fetchedOk: 0, nonOk: {} };
  request.attempts.push({
    path: request.path,
    urlSource,
    cssCache: isKept ? 'hit' : 'fresh',
    cssStatus: status,
    blocksTotal: css?.match(/@font-face/g)?.length ?? 0,
    regexMatches: blocks.length,
    assets,
  });
  const fetched = await Promise.all(
    joinWeights(blocks.filter(({ unicodeRange }) => holdsAny(unicodeRange, request.characters))).map(
      async ({ url, ...face }) => {
        const bytes = await fetchFile(url, family, face, request, assets);
        return bytes ? { ...face, dataUri: `data:font/woff2;base64,${toBase64(bytes)}` } : null;
      },
    ),
  );
  const faces = fetched.filter((face) => face !== null);
  const kept = `(cached to ${request.cache.folder()})`;
  if (faces.length > 0)
    request.info?.(`[Compiler] Fetched ${faces.length} font face(s) for "${family}" from Google Fonts ${kept}`);
  return { status, faces };
}

type Block = Omit<FontFace, 'dataUri'> & { url: string };

/** The service names a variable font's one file for each weight; a page holds it once, for the whole range. */
function joinWeights(blocks: readonly Block[]): Block[] {
  const runs = new Map<string, Block>();
  for (const block of blocks) {
    const key = [block.url, block.style, block.unicodeRange].join();
    const weights = `${runs.get(key)?.weight ?? block.weight} ${block.weight}`.split(/\s+/).map(Number);
    runs.set(key, { ...block, weight: [...new Set([Math.min(...weights), Math.max(...weights)])].join(' ') });
  }
  return [...runs.values()];
}

const mayChange = (status: number | null) => status === null || RETRYABLE.has(status);

function fetchCss(address: string, family: string, context: FontContext): Promise<CssAnswer> {
  const memo = memos.get(context.cache) ?? new Map<string, Promise<CssAnswer>>();
  memos.set(context.cache, memo);
  const key = `${context.retry ? `closed${context.retry.maxAttempts}` : 'open'}:${address}`;
  const known = memo.get(key);
  if (known)
    return untilAborted(
      known.then((answer) => ({ ...answer, isKept: true })),
      context,
    );
  const answer = loadCss(address, family, context);
  memo.set(key, answer);
  answer.then(
    ({ css, status }) => (css !== null || mayChange(status)) && memo.delete(key),
    () => memo.delete(key),
  );
  return untilAborted(answer, context);
}

/** Others may wait for this answer too, so that no single caller can cancel it. */
async function loadCss(address: string, family: string, { signal: _, ...shared }: FontContext): Promise<CssAnswer> {
  const { bytes, ...answer } = await readThroughCache(address, 'css', family, 'Google Fonts CSS', shared);
  return { ...answer, css: bytes && new TextDecoder().decode(bytes) };
}

async function fetchFile(
  url: string,
  family: string,
  face: { weight: string; style: string },
  context: FontContext,
  assets: FontAttempt['assets'],
) {
  const label = `Google Fonts woff2 (${face.weight}/${face.style})`;
  const { bytes, status, isKept } = await readThroughCache(url, 'woff2', family, label, context);
  assets.total += 1;
  if (bytes) assets[isKept ? 'diskCacheHit' : 'fetchedOk'] += 1;
  else if (status !== null) assets.nonOk[status] = (assets.nonOk[status] ?? 0) + 1;
  if (!bytes && mayChange(status)) context.onMissed?.();
  return bytes;
}

/** In a preview, what fails is left out: it has no status then. */
async function readThroughCache(address: string, kind: string, family: string, label: string, context: FontContext) {
  const key = await cacheKey(family, address, kind);
  const kept = await context.cache.read(key).catch(() => null);
  if (kept?.length) return { bytes: kept, status: 200, isKept: true };
  try {
    const { bytes, status } = await fetchFontResource(address, family, label, context);
    // A font that cannot be kept is a font all the same.
    if (bytes) await context.cache.write(key, bytes).catch(() => {});
    return { bytes, status, isKept: false };
  } catch (failure) {
    context.signal?.throwIfAborted();
    if (!context.retry) return { bytes: null, status: null, isKept: false };
    throw failure instanceof DeterministicFontError
      ? failure
      : new DeterministicFontError(label, family, failure, false);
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

function readBlocks(css: string, isWanted: (rule: string) => boolean): Block[] {
  return [...css.matchAll(BLOCK)].flatMap(([rule, style, weight, url, range]) => {
    const unicodeRange = range?.trim();
    const isSafe = unicodeRange === undefined || /^[uU+\dA-Fa-f?, -]+$/.test(unicodeRange);
    if (!isSafe || !URL.canParse(url!) || !isWanted(rule)) return [];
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
