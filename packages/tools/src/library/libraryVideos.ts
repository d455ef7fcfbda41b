import type { Epoch } from '@vantora/studio-contracts/units.ts';
import { readJsonOr } from '@vantora/system/files/jsonFile.ts';
import { readBody, request } from '@vantora/system/http/request.ts';

import { type Fields, fieldsOf, listOf, numberOf, textOf } from '@vantora/agents/parsers/parser.ts';

export interface LibraryVideo {
  id: string;
  title: string;
  job: string | null;
  postUrl: string | null;
  /** Signed: good until the list expires. */
  videoUrl: string | null;
  posterUrl: string | null;
  tags: Record<string, string | string[] | null>;
  /** In the order of the film. */
  moments: { id: string; title: string; startMs: number; endMs: number; role: string | null }[];
}

interface LibraryRead {
  videos: LibraryVideo[];
  expiresAt: Epoch;
}

interface LibraryParts {
  /** Nothing while nobody is signed in. */
  access: () => Promise<{ address: string; token: string } | undefined>;
  /** A page of the library in a file, for working on the app. */
  standInFile?: string;
}

const pageSize = 100;
const mostPages = 20;
const pageMs = 15_000;
const mostPageBytes = 16 * 1024 * 1024;

const orNull = (value: unknown) => (typeof value === 'string' ? value : null);
const tagNames = ['type', 'pattern', 'audio', 'industry', 'brand', 'arc', 'audience', 'aspect'];

function videoOf({ id, title, job, post_url, preview: given, tags: told, moments }: Fields): LibraryVideo {
  const [preview, tags] = [fieldsOf(given), fieldsOf(told) ?? {}];
  // Until the preview is ready its addresses are ignored, and both `videoUrl` and `posterUrl`
  // become null.
  const ready = preview?.status === 'ready' ? preview : {};
  // `format` may come as one string or as a list, and `flat` makes a list of either. A moment
  // without a start or an end gets NaN, for which `endMs > startMs` is false, so the filter drops
  // it along with those that have no length.
  return {
    id: textOf(id),
    title: textOf(title),
    job: orNull(job),
    postUrl: orNull(post_url),
    videoUrl: orNull(ready.url),
    posterUrl: orNull(ready.poster_url),
    tags: {
      ...Object.fromEntries(tagNames.map((name) => [name, orNull(tags[name])])),
      format: [tags.format].flat().filter((format) => typeof format === 'string'),
      onCamera: orNull(tags.on_camera),
    },
    moments: listOf(moments)
      .map((moment) => ({
        id: textOf(moment.id),
        title: textOf(moment.title),
        role: orNull(fieldsOf(moment.facets)?.role),
        startMs: numberOf(moment.start_ms) ?? NaN,
        endMs: numberOf(moment.end_ms) ?? NaN,
      }))
      .filter(({ startMs, endMs }) => endMs > startMs)
      .toSorted((a, b) => a.startMs - b.startMs),
  };
}

function readOf(pages: readonly Fields[]): LibraryRead {
  // Pages that give no lifetime are skipped here and don't shorten the list's life.
  const lives = pages.flatMap(({ expires_in }) => numberOf(expires_in) ?? []);
  const videos = pages.flatMap(({ inspirations }) => listOf(inspirations).map(videoOf));
  // The shortest life counts for all: pages of 3600 and 900 seconds give an expiry 900,000 ms from
  // now. With no lifetime at all the list expires at once, so the reader's default margin keeps it
  // from being served again.
  return { videos, expiresAt: Date.now() + (lives.length ? Math.min(...lives) * 1000 : 0) };
}

async function readPages({ address: service, token }: { address: string; token: string }): Promise<Fields[]> {
  const pages: Fields[] = [];
  do {
    const address = new URL('/v1/inspirations', service);
    address.searchParams.set('limit', String(pageSize));
    if (pages.length) address.searchParams.set('token', textOf(pages.at(-1)!.next_token));
    const answer = await request(address, { headers: { authorization: `Bearer ${token}` }, timeoutMs: pageMs });
    if (!answer.ok) {
      await answer.body?.cancel();
      // Pages read before a 404 are still returned; a 404 on the first page gives an empty
      // library.
      if (answer.status === 404) break;
      throw new Error(`Library videos: HTTP ${answer.status}`);
    }
    // An answer that is no object becomes an empty page, which has no token and so ends the loop.
    pages.push(fieldsOf(JSON.parse(String(await readBody(answer, mostPageBytes)))) ?? {});
  } while (pages.length < mostPages && textOf(pages.at(-1)!.next_token));
  return pages;
}

/** The films of the maker's library, kept for as long as their addresses hold. */
export function libraryVideosReader({ access, standInFile }: LibraryParts) {
  let kept: { key: string; read: LibraryRead } | undefined;
  return async ({ minLeftMs = 60_000, offlineIsNone = false } = {}): Promise<LibraryRead> => {
    if (standInFile) return readOf(listOf([await readJsonOr(standInFile, {})]));
    const right = await access();
    if (!right) return readOf([]);
    const key = `${right.address} ${right.token}`;
    // The caller sets how long the addresses must still hold. A list that lives 900 seconds is
    // served for 840 with the default margin of 60.
    if (kept?.key === key && kept.read.expiresAt - minLeftMs > Date.now()) return kept.read;
    try {
      // Assigned after the read has succeeded, so a failed read leaves the earlier entry as it
      // was.
      kept = { key, read: readOf(await readPages(right)) };
      return kept.read;
    } catch (failure) {
      // Covers failed requests but not HTTP error answers, which are plain errors from
      // `readPages`. The empty list is not kept, so the next call tries the service again.
      if (offlineIsNone && (failure as Error).name === 'RequestFailure') return readOf([]);
      throw failure;
    }
  };
}
