/*
 * Serves a small film library out of memory: a paged listing, the films as MP4 and the gzip
 * bundles of their moments. The listing makes its links from the address of the request, and its
 * film links lead back to the film route, which draws a film once and keeps it for later requests.
 * The digest and size exported with the opening moment are taken from the same buffer that the
 * moments route sends, so they must change together.
 */
import { createHash } from 'node:crypto';
import { gzipSync } from 'node:zlib';
import type { House } from '../house.ts';
import { drawFilm } from '../libraryFilms.ts';
import { movingType } from '../references.data.ts';

/** An archive with nothing in it. */
const archive = gzipSync(Buffer.alloc(1024));
export const libraryMoment = {
  id: 'opening',
  bundle: { sha256: createHash('sha256').update(archive).digest('hex'), bytes: archive.length },
};

/** Which moments each film has, one after another. */
const films: Record<string, string[]> = {
  harbour: [libraryMoment.id, 'm1', 'm2', 'm4', 'm5', 'm6'],
  lighthouse: ['m7', 'm8', 'm9', 'm11'],
};
/**
 * Each moment ends 500 ms before the next begins: the third, at index 2, runs from 8000 to 11500.
 */
const momentMs = 4000;
const titles = ['Opening', 'The way there', 'Two words', 'A number', 'Side B', 'The end'];

/** The library: two films, one to a page, and the code of their Moments. The films are drawn when they are first asked for. */
export function install({ app, account }: House): void {
  // Promises are kept, not finished buffers, so that two requests for one film at the same time
  // share one drawing.
  const drawn = new Map<string, Promise<Buffer>>();

  app.get('/v1/inspirations', (context) => {
    account(context);
    // The token is itself the id of a film. Without one the listing starts at harbour, which names
    // lighthouse as the next page, and there the null ends it.
    const id = context.req.query('token') ?? 'harbour';
    const film = {
      id,
      title: `The ${id}`,
      preview: {
        status: 'ready',
        url: new URL(`/library/films/${id}`, context.req.url).href,
        poster_url: new URL(`/library/pieces/${id === 'harbour' ? 0 : 7}.webp`, context.req.url).href,
      },
      moments: (films[id] ?? []).map((moment, at) => ({
        ...{ id: moment, title: titles[at], start_ms: at * momentMs, end_ms: (at + 1) * momentMs - 500 },
        facets: { role: at === 0 ? 'hook' : 'body' },
      })),
    };
    return context.json({ inspirations: [film], expires_in: 3600, next_token: id === 'harbour' ? 'lighthouse' : null });
  });
  app.get('/library/films/:id', async (context) => {
    const id = context.req.param('id');
    const moments = films[id];
    if (!moments) return context.notFound();
    if (!drawn.has(id)) drawn.set(id, drawFilm(moments.length, id === 'harbour' ? 0 : 7, momentMs / 1000));
    const film = await drawn.get(id)!;
    const headers = {
      'content-type': 'video/mp4',
      'accept-ranges': 'bytes',
      'access-control-allow-origin': '*',
    };
    // A player that goes to another moment asks for the rest from there.
    const from = Number(/^bytes=(\d+)-/.exec(context.req.header('range') ?? '')?.[1] ?? Number.NaN);
    // NaN means that no range was asked for. Zero could not mean that, since "bytes=0-" is a range
    // and gets a 206.
    if (Number.isNaN(from)) return context.body(new Uint8Array(film), 200, headers);
    const range = `bytes ${from}-${film.length - 1}/${film.length}`;
    return context.body(new Uint8Array(film.subarray(from)), 206, { ...headers, 'content-range': range });
  });
  app.get('/library/templates/moving-type.tgz', (context) => context.body(new Uint8Array(movingType.archive)));
  app.get('/library/moments/:id/:file', (context) => {
    account(context);
    return context.body(new Uint8Array(archive));
  });
}
