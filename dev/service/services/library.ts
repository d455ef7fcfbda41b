import { createHash } from 'node:crypto';
import { gzipSync } from 'node:zlib';
import type { House } from '../house.ts';
import { movingType } from '../references.data.ts';

/** An archive with nothing in it. */
const archive = gzipSync(Buffer.alloc(1024));
export const libraryMoment = {
  id: 'opening',
  bundle: { sha256: createHash('sha256').update(archive).digest('hex'), bytes: archive.length },
};

/** The library: two films, one to a page, and the code of their Moments. The films are only a few words. */
export function install({ app, account }: House): void {
  app.get('/v1/inspirations', (context) => {
    account(context);
    const id = context.req.query('token') ?? 'harbour';
    const film = {
      id,
      title: `The ${id}`,
      preview: { status: 'ready', url: new URL(`/library/films/${id}`, context.req.url).href },
      moments: [{ id: libraryMoment.id, title: 'Opening', start_ms: 0, end_ms: 2000, facets: { role: 'hook' } }],
    };
    return context.json({ inspirations: [film], expires_in: 3600, next_token: id === 'harbour' ? 'lighthouse' : null });
  });
  app.get('/library/films/:id', (context) => context.text(`The film of the ${context.req.param('id')}`));
  app.get('/library/templates/moving-type.tgz', (context) => context.body(new Uint8Array(movingType.archive)));
  app.get('/library/moments/:id/:file', (context) => {
    account(context);
    return context.body(new Uint8Array(archive));
  });
}
