/** Fetches of font files: once and forgivingly for a preview, or again and again until a deadline for a render. */
import { timeLimit } from '@vantora/studio-contracts/timeLimit.ts';

export interface FontContext {
  fetch: typeof fetch;
  signal?: AbortSignal;
  /** Renders only: a font that does not come stops them, since another one would change the picture. */
  retry?: { maxAttempts: number; attemptTimeoutMs: number; baseDelayMs: number; deadline: number };
  cache: FontCache;
  warn: (message: string) => void;
  info?: (message: string) => void;
  /** Previews only: something has not come that may come another time. */
  onMissed?: () => void;
}

/** What became of one request for a family's style sheet. */
export interface FontAttempt {
  path: 'mapped' | 'declared' | 'bundled_supplement';
  urlSource: 'default' | 'authored';
  cssCache: 'fresh' | 'hit';
  cssStatus: number | null;
  blocksTotal: number;
  regexMatches: number;
  assets: { total: number; diskCacheHit: number; fetchedOk: number; nonOk: Record<string, number> };
}

/** Keeps what was fetched, whole or not at all. Keys are plain file names. */
export interface FontCache {
  read: (key: string) => Promise<Uint8Array | null>;
  write: (key: string, bytes: Uint8Array) => Promise<void>;
  /** Where that is, for the log. */
  folder: () => string;
}

export class DeterministicFontError extends Error {
  override name = 'DeterministicFontError';
  /** All attempts were made, or the time was over. */
  readonly exhausted: boolean;

  constructor(label: string, family: string, cause: unknown, exhausted: boolean) {
    const what = typeof cause === 'number' ? `returned HTTP ${cause}` : `failed: ${(cause as Error).message}`;
    super(
      `[deterministicFonts] ${label} fetch for ${JSON.stringify(family)} ${what}. Distributed renders require ` +
        'deterministic fonts; system-font fallback would produce non-byte-identical output.',
      { cause },
    );
    this.exhausted = exhausted;
  }
}

export const RETRYABLE = new Set([408, 425, 429, 500, 502, 503, 504]);
/** The service answers with WOFF2 files only to a browser of today. */
export const BROWSER_AGENT =
  'Mozilla/5.0 (X11; Linux x86_64) AppleWebKit/537.36 (KHTML, like Gecko) Chrome/130.0.0.0 Safari/537.36';
export const FONT_HOSTS = new Set(['fonts.googleapis.com', 'fonts.gstatic.com']);

export type FontAnswer = { status: number; bytes: Uint8Array | null };

/** The bytes of a good answer; null with the status of any other. */
export async function fetchFontResource(
  address: string,
  family: string,
  label: string,
  context: FontContext,
): Promise<FontAnswer> {
  // The addresses come out of style sheets: nothing else on the network is ever asked.
  const url = new URL(address);
  if (url.protocol !== 'https:' || !FONT_HOSTS.has(url.hostname)) return { status: 0, bytes: null };
  const request = (signal?: AbortSignal) =>
    readAnswer(
      context.fetch(url, { headers: { 'User-Agent': BROWSER_AGENT }, redirect: 'error', ...(signal && { signal }) }),
    );
  const { retry, signal } = context;
  if (!retry) return request(signal);

  let cause: unknown = new DOMException('Font fetch budget exhausted', 'TimeoutError');
  for (let attempt = 0; attempt < retry.maxAttempts; attempt += 1) {
    signal?.throwIfAborted();
    const left = retry.deadline - Date.now();
    if (left <= 0) break;
    const limit = timeLimit(Math.max(1, Math.min(retry.attemptTimeoutMs, left)));
    try {
      const answer = await request(signal ? AbortSignal.any([signal, limit]) : limit);
      if (!RETRYABLE.has(answer.status)) return answer;
      cause = answer.status;
    } catch (failure) {
      signal?.throwIfAborted();
      cause = failure;
    }
    const delay = retry.baseDelayMs * 2 ** attempt;
    if (attempt === retry.maxAttempts - 1 || Date.now() + delay >= retry.deadline) break;
    await wait(delay, signal);
  }
  throw new DeterministicFontError(label, family, cause, true);
}

async function readAnswer(pending: Promise<Response>): Promise<FontAnswer> {
  const response = await pending;
  if (!response.ok) {
    await response.body?.cancel();
    return { status: response.status, bytes: null };
  }
  return { status: response.status, bytes: new Uint8Array(await response.arrayBuffer()) };
}

function wait(milliseconds: number, signal: AbortSignal | undefined): Promise<void> {
  return new Promise((resolve, reject) => {
    const timer = setTimeout(() => {
      signal?.removeEventListener('abort', stop);
      resolve();
    }, milliseconds);
    const stop = () => {
      clearTimeout(timer);
      reject(signal!.reason as Error);
    };
    signal?.addEventListener('abort', stop, { once: true });
  });
}
