/*
 * Renders projects to films by running the command line tool in a child process. A client
 * registers a list of files, uploads the contents that are still wanted, orders a render and asks
 * for it until it is done. Contents are kept by digest and shared by all assets, so known bytes
 * need not be sent again. The order is answered while `make` works on in the background. It
 * reports through the `Render` record, which `told` turns into answers.
 */
import type { Context } from 'hono';
import { RunFailure, runFile } from '@vantora/system/process/runFile.ts';
import { writeInside } from '@vantora/system/files/insideProject.ts';
import { createHash, randomUUID } from 'node:crypto';
import { mkdtemp, readFile, rm } from 'node:fs/promises';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import type { House } from '../house.ts';

const command = join(import.meta.dirname, '../../../packages/cli/bin/vantora.mjs');
const priceUsd = 0.1;

type Files = { path: string; sha256: string }[];
type Order = Record<'asset_id' | 'entry' | 'format' | 'quality', string> & { fps: number };

interface Render {
  accountId: string;
  status: 'rendering' | 'completed' | 'failed' | 'cancelled';
  /**
   * Handed to the child process as its signal, so that a cancel can end the run.
   */
  stop: AbortController;
  film?: Buffer;
  error?: string;
}

/** Cloud renders, made for real by this tree's own command, in the film's own size. */
export function install(house: House): void {
  const { app } = house;
  const contents = new Map<string, Uint8Array>();
  const assets = new Map<string, Files>();
  const renders = new Map<string, Render>();
  /** By account and idempotency key. */
  const ordered = new Map<string, string>();
  // JSON keeps the two parts apart whatever they contain. Joined by a space, `a b` with `c` and
  // `a` with `b c` would become the same key.
  const orderOf = (context: Context, key: string) => JSON.stringify([house.buyer(context), key]);

  // Lays the files out in a temporary folder of its own, runs the command there and keeps the film
  // in memory. The film must be read before `finally` removes the folder, which happens after a
  // failure as well.
  async function make(render: Render, files: Files, { entry, format, fps, quality }: Order) {
    const folder = await mkdtemp(join(tmpdir(), 'vantora-cloud-'));
    try {
      // The `!` holds because the order route calls this only when every digest has its content,
      // and nothing is removed from `contents`.
      for (const { path, sha256 } of files) await writeInside(folder, path, contents.get(sha256)!);
      const output = join(folder, 'renders', `film.${format}`);
      const settings = [`--composition=${entry}`, `--fps=${fps}`, `--quality=${quality}`];
      await runFile(process.execPath, [command, 'render', folder, '-o', output, ...settings], {
        signal: render.stop.signal,
      });
      Object.assign(render, { film: await readFile(output), status: 'completed' });
    } catch (failure) {
      // For a failed run the last line of its error output becomes the message. Other failures are
      // turned into text whole.
      const error = failure instanceof RunFailure ? failure.stderr.trim().split('\n').at(-1) : String(failure);
      // A cancel sets its status before it aborts, so the failure that follows must not overwrite
      // `cancelled`.
      if (render.status === 'rendering') Object.assign(render, { status: 'failed', error });
    } finally {
      await rm(folder, { recursive: true, force: true });
    }
  }

  // The id must exist, so callers look it up first. Progress knows two values, 50 until there is a
  // film and 100 after, so a failed render stays at 50.
  const told = (id: string, url: string) => {
    const { status, error, film } = renders.get(id)!;
    return {
      data: {
        id,
        status,
        error,
        progress: film ? 100 : 50,
        ...(film && { video_url: new URL(`/dev/films/${id}`, url).href }),
      },
    };
  };

  app.post('/v3/vantora/assets', async (context) => {
    house.buyer(context);
    const { files } = await context.req.json<{ files: Files }>();
    const id = randomUUID();
    assets.set(id, files);
    // Files with the same digest end up as one entry, since `Object.fromEntries` keeps one value
    // per key.
    const wanted = files.filter(({ sha256 }) => !contents.has(sha256));
    const uploads = wanted.map(({ sha256 }) => [sha256, new URL(`/dev/uploads/${sha256}`, context.req.url).href]);
    return context.json({ data: { asset_id: id, uploads: Object.fromEntries(uploads) } });
  });
  app.put('/dev/uploads/:hash', async (context) => {
    const bytes = new Uint8Array(await context.req.arrayBuffer());
    // Filed under the digest worked out here and not the one in the address. Wrong bytes therefore
    // leave the wanted digest missing, and the order is refused.
    contents.set(createHash('sha256').update(bytes).digest('hex'), bytes);
    return context.body(null, 204);
  });
  app.post('/v3/vantora/renders', async (context) => {
    const order = await context.req.json<Order>();
    const files = assets.get(order.asset_id);
    // An unknown asset makes `every` yield `undefined`, which the negation turns into a refusal
    // too.
    if (!files?.every(({ sha256 }) => contents.has(sha256)) || !['mp4', 'webm', 'mov'].includes(order.format))
      return context.json({ error: { code: 'bad_request', message: 'The project has not arrived whole.' } }, 400);
    const id = await house.buy(context, priceUsd, () => {
      const [made, render] = [
        randomUUID(),
        { accountId: house.buyer(context), status: 'rendering', stop: new AbortController() } satisfies Render,
      ];
      renders.set(made, render);
      ordered.set(orderOf(context, context.req.header('idempotency-key')!), made);
      // Not awaited, so that the answer goes out while the status is still `rendering`.
      void make(render, files, order);
      return made;
    });
    return context.json(told(id, context.req.url));
  });
  // Has to be registered before the route with `:id/:verb?`, which also matches this path and
  // would look for a render called `by-key`.
  app.get('/v3/vantora/renders/by-key/:key', (context) => {
    const id = ordered.get(orderOf(context, context.req.param('key')));
    return id ? context.json(told(id, context.req.url)) : context.json({ error: { code: 'not_found' } }, 404);
  });
  app.on(['GET', 'POST'], '/v3/vantora/renders/:id/:verb?', (context) => {
    const { id, verb } = context.req.param();
    const render = renders.get(id);
    if (render?.accountId !== house.buyer(context)) return context.json({ error: { code: 'not_found' } }, 404);
    // Cancelling a render that has already ended changes nothing and just tells how it stands.
    if (verb === 'cancel' && render.status === 'rendering') {
      render.status = 'cancelled';
      render.stop.abort();
    }
    return context.json(told(id, context.req.url));
  });
  app.get('/dev/films/:id', (context) => {
    const film = renders.get(context.req.param('id'))?.film;
    return film ? context.body(new Uint8Array(film)) : context.notFound();
  });
}
