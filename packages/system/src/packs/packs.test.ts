/*
 * Runs the download, the unpacking and the caching of packs, tools and models against a small HTTP
 * server on this computer, with a fresh folder for each test. A test queues odd answers in
 * `store.next`; once the queue is empty, the server sends what is asked for. `store.ranges` gets
 * one entry per request, so its length shows whether something was fetched again, and listings of
 * the cache folder show what was left behind.
 */
import { randomBytes } from 'node:crypto';
import { mkdir, readdir, readFile, rm, symlink, writeFile } from 'node:fs/promises';
import { join } from 'node:path';
import { setTimeout } from 'node:timers/promises';
import { expect, test } from 'vitest';

import { withLockFile } from '../locks/withLockFile.ts';
import { ensureFilmCached, type PackRequest } from './ensureFilmCached.ts';
import { ensureModelFiles } from './modelFiles.ts';
import { packInventory } from './packInventory.ts';
import { thisComputer } from './packList.ts';
import { openPackStore, sendRest } from './packStore.testkit.ts';
import { ensureRuntime } from './runtimes.ts';

async function setUp(prepare?: (source: string) => Promise<string[]> | string[]) {
  const store = await openPackStore();
  // Random bytes hardly shrink under gzip: the archive stays near 200,000 bytes, so a cut after
  // 80,000 leaves a real part.
  const archive = await store.offerArchive('films/1.tar.gz', { 'a/film.bin': randomBytes(200_000) }, prepare);
  const cacheDir = join(store.folder, 'cache');
  const ensure = (more: Partial<PackRequest> = {}) =>
    ensureFilmCached({ pack: { name: 'the films', archive }, cacheDir, baseUrl: store.baseUrl, ...more });
  return { store, archive, cacheDir, ensure };
}

// `asked` counts the requests of both calls together: one that is cut off and one that tries to go
// on. In the last case the server starts at byte 7 instead of the byte asked for, so that answer
// is no use and a third request follows, which the empty queue leaves to `sendRest`.
test.each([
  { why: 'goes on where the server does', answer: sendRest, asked: 2 },
  {
    why: 'begins anew where the server does',
    answer: ((file, _, response) => response.end(file)) as typeof sendRest,
    asked: 2,
  },
  {
    why: 'is asked for whole where the server goes on elsewhere',
    answer: ((file, _, response) =>
      response.writeHead(206, { 'content-range': 'bytes 7-9/10' }).end(file.subarray(7))) as typeof sendRest,
    asked: 3,
  },
])('a download that was cut off $why', async ({ answer, asked }) => {
  const { store, cacheDir, ensure } = await setUp();
  // Does nothing until the first answer has begun. The client's own progress then triggers the
  // cut, so it comes in the middle of the download.
  let cut = () => {};
  store.next.push((file, _, response) => {
    response.writeHead(200, { 'content-length': file.length }).write(file.subarray(0, 80_000));
    cut = () => void response.destroy();
  }, answer);
  await expect(ensure({ onProgress: () => cut() })).rejects.toMatchObject({ reason: 'film-offline' });
  // What had arrived is kept under a fixed name, where the next call finds it.
  expect(await readdir(cacheDir)).toEqual(['films.tar.gz.part']);
  expect((await readFile(join(await ensure(), 'a/film.bin'))).length).toBe(200_000);
  // Entry 0 is the request that was cut off. Entry 1 must start above byte 0, which shows that the
  // kept part was used.
  expect([store.ranges[1], store.ranges.length]).toEqual([expect.stringMatching(/^bytes=[1-9]\d*-$/), asked]);
  expect(await readdir(cacheDir)).toEqual(['films']);
});

test('an archive that had arrived whole is not asked for again, and a half unpacked folder does not count', async () => {
  const { store, cacheDir, ensure } = await setUp();
  // The folder has no `.complete`, so it must be replaced although it has the right name.
  await mkdir(join(cacheDir, 'films'), { recursive: true });
  await writeFile(
    join(cacheDir, 'films.tar.gz.part'),
    Buffer.from(await (await fetch(`${store.baseUrl}films/1.tar.gz`)).arrayBuffer()),
  );
  expect(await readdir(await ensure())).toEqual(['.complete', 'a']);
  // This one request is the test's own `fetch` above; `ensure` made none.
  expect(store.ranges).toHaveLength(1);
});

// The first three answers differ from the pin in one way each: twice the length, one byte short,
// and the right length with other bytes. `end` with a single buffer lets Node announce the
// matching length, so the short answer counts as finished and not as cut off. The unsafe archives
// arrive intact and fail on their listing: `-P` keeps the `..` in the entry's name, and the other
// one holds a link.
test.each<{ reason: string; answer?: typeof sendRest; prepare?: Parameters<typeof setUp>[0] }>([
  { reason: 'film-oversize', answer: (file, _, response) => response.end(Buffer.concat([file, file])) },
  { reason: 'film-size', answer: (file, _, response) => response.end(file.subarray(1)) },
  { reason: 'film-hash', answer: (file, _, response) => response.end(Buffer.alloc(file.length)) },
  { reason: 'film-missing', answer: (_file, _, response) => response.writeHead(403).end() },
  { reason: 'film-http', answer: (_file, _, response) => response.writeHead(503).end() },
  { reason: 'film-unsafe', prepare: () => ['-P', 'a/../a/film.bin'] },
  { reason: 'film-unsafe', prepare: (source) => symlink('/', join(source, 'out')).then(() => ['.']) },
])('$reason leaves nothing', async ({ reason, answer, prepare }) => {
  const { store, cacheDir, ensure } = await setUp(prepare);
  if (answer) store.next.push(answer);
  await expect(ensure()).rejects.toMatchObject({ reason });
  // Unlike a download that was cut off, these leave no part to go on from.
  expect(await readdir(cacheDir)).toEqual([]);
});

test('two who ask share one download, which goes on when one of them gives up', async () => {
  const { store, ensure } = await setUp();
  let answer: (() => void) | undefined;
  // Holds the request open, so that the first caller can leave while the download is under way.
  store.next.push((...asked) => void (answer = () => sendRest(...asked)));
  const first = new AbortController();
  const [leaves, stays] = [ensure({ signal: first.signal }), ensure()];
  await expect.poll(() => answer).toBeDefined();
  // The one who leaves is the one who asked first, so the download must not hang on that caller's
  // signal.
  first.abort(new Error('enough'));
  await expect(leaves).rejects.toThrow('enough');
  answer!();
  expect(Object.keys((await packInventory(await stays, { links: [], files: ['.complete'] }))!)).toEqual(['a/film.bin']);
  expect(store.ranges).toHaveLength(1);
});

test('a pack that another program is fetching is waited for', async () => {
  const { store, cacheDir, ensure } = await setUp();
  await mkdir(join(cacheDir, 'films'), { recursive: true });
  let leave: (() => void) | undefined;
  // Plays the other program: `leave` is set once the lock is held, and calling it lets go of the
  // lock.
  const other = withLockFile(join(cacheDir, 'films.lock'), () => new Promise<void>((settle) => (leave = settle)));
  await expect.poll(() => leave).toBeDefined();
  const asked = ensure();
  // Time for `ensure` to get as far as the lock. With the marker written at once, it could return
  // without having waited.
  await setTimeout(50);
  await writeFile(join(cacheDir, 'films/.complete'), '');
  leave!();
  await other;
  expect(await readdir(await asked)).toEqual(['.complete']);
  expect(store.ranges).toEqual([]);
});

test('a new version of a tool replaces the older one of this computer alone', async () => {
  const store = await openPackStore();
  const env = { VANTORA_DESKTOP_DATA: store.folder, VANTORA_PACK_LIST: join(store.folder, 'packs.json') };
  // `packs.json` isn't written yet, so there is no list and the tool counts as not available.
  await expect(ensureRuntime('agent', { env })).rejects.toThrow("The Vantora agent isn't available for this computer.");
  const archive = await store.offerArchive(`agent-${thisComputer}-2/pack.tar.gz`, {
    'node_modules/vantora-agent/a.js': '',
  });
  await writeFile(
    env.VANTORA_PACK_LIST,
    JSON.stringify({ baseUrl: store.baseUrl, runtimes: { agent: { [thisComputer]: archive } } }),
  );
  for (const old of [`agent-${thisComputer}-1`, 'agent-other-1'])
    await mkdir(join(store.folder, 'runtimes', old), { recursive: true });
  // With an app address set, the tool is asked for there and not downloaded here. Nothing is
  // expected to listen on port 1, so the request fails.
  await expect(ensureRuntime('agent', { env: { ...env, VANTORA_APP_URL: 'http://127.0.0.1:1' } })).rejects.toThrow(
    "Couldn't get the Vantora agent: Vantora isn't answering.",
  );
  expect(await readdir(await ensureRuntime('agent', { env }))).toEqual(['a.js']);
  // Version 1 of this computer is gone, while the folder of `other` doesn't match the prefix and
  // stays. The expected names are sorted because their order depends on the platform: `linux`
  // comes before `other`, `win32` after it.
  expect(await readdir(join(store.folder, 'runtimes'))).toEqual(
    [`agent-${thisComputer}-2`, 'agent-other-1'].toSorted(),
  );
});

test('a model is fetched again when its bytes are wrong, not when only its record is gone', async () => {
  const store = await openPackStore();
  const manifest = {
    baseUrl: store.baseUrl,
    models: { face: { file: 'face.onnx', ...store.offer('face.onnx', Buffer.from('face')) } },
  };
  const folder = join(store.folder, 'models');
  const ensure = () => ensureModelFiles(folder, ['face'], { manifest });
  // Called off before it begins, this call sends no request, but it does make the folder that the
  // next line writes to.
  expect(await ensureModelFiles(folder, ['face'], { manifest, signal: AbortSignal.abort() })).toBe(false);
  // As long as `face`, four bytes, so the size fits and only the hash can tell them apart.
  await writeFile(join(folder, 'face.onnx'), 'fake');
  await ensure();
  // The file itself is right, so the next call only hashes it and writes the record again. The
  // single request counted below is the one that replaced `fake`.
  await rm(join(folder, 'face.onnx.verified'));
  await ensure();
  expect([await readdir(folder), store.ranges.length]).toEqual([['face.onnx', 'face.onnx.verified'], 1]);
});
