/*
 * Takes files in three steps. The first request announces a size and gets an id with an address,
 * the PUT brings the bytes there, and the last one confirms that they arrived. Until the bytes
 * come, the upload is known only in awaited; after that it is in the shared assets, where other
 * services find it by id.
 */
import { probe } from '@vantora/ffmpeg/probe.ts';
import { randomUUID } from 'node:crypto';
import { mkdtemp, rm, writeFile } from 'node:fs/promises';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import type { House } from '../house.ts';

/** Files that come before the order that they are for. */
export function install({ app, assets, buyer }: House): void {
  const awaited = new Map<string, { accountId: string; size: number }>();

  app.post('/v3/assets/direct-uploads', async (context) => {
    const accountId = buyer(context);
    const { size_bytes: size } = await context.req.json<{ size_bytes: number }>();
    const id = randomUUID().replaceAll('-', '');
    awaited.set(id, { accountId, size });
    const upload_url = new URL(`/uploads/${id}`, context.req.url).href;
    return context.json({ data: { asset_id: id, upload_url, upload_headers: { 'x-upload': id.slice(0, 8) } } });
  });
  app.put('/uploads/:id', async (context) => {
    const id = context.req.param('id');
    const upload = awaited.get(id);
    const bytes = new Uint8Array(await context.req.arrayBuffer());
    // The size must be the one announced, and the header must repeat the first 8 characters of the
    // id. For an unknown id the size is undefined, which equals no length.
    const isRight = upload?.size === bytes.length && context.req.header('x-upload') === id.slice(0, 8);
    if (!upload || !isRight) return context.text('This upload is not known.', 403);
    assets.set(id, { accountId: upload.accountId, bytes, seconds: await secondsOf(bytes) });
    return context.body(null, 200);
  });
  app.post('/v3/assets/:id/complete', (context) => {
    const id = context.req.param('id');
    // Somebody else's asset gets the same 404 as one that never arrived.
    const isThere = assets.get(id)?.accountId === buyer(context);
    return isThere ? context.json({ data: { asset_id: id } }) : context.json({ error: { code: 'not_found' } }, 404);
  });
}

async function secondsOf(bytes: Uint8Array): Promise<number> {
  const folder = await mkdtemp(join(tmpdir(), 'vantora-asset-'));
  try {
    await writeFile(join(folder, 'asset'), bytes);
    // A file that cannot be probed, or that has no length in time, counts as 0 seconds and is
    // still accepted.
    return (await probe(join(folder, 'asset')).catch(() => undefined))?.seconds ?? 0;
  } finally {
    await rm(folder, { recursive: true, force: true });
  }
}
