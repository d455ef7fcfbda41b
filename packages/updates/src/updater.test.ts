/*
 * Drives the real updater from check to restart against a small release server, with signed feeds
 * and programs that are shell scripts in a temporary folder. `openRelease` builds that world, and
 * its `open` starts a copy of the app in it; copies of one release share the program file, the
 * holders and the `relaunch` spy. A test mostly checks first, so that there is an offer, then
 * installs, stages or quits, and judges by three things: the status, what the program file prints
 * when it is run, and what the server has sent.
 */
import type { RestartHolder, UpdateStatus } from '@vantora/studio-contracts/updates/updateStatus.ts';
import { runFile } from '@vantora/system/process/runFile.ts';
import { generateKeyPairSync } from 'node:crypto';
import { once } from 'node:events';
import { mkdir, mkdtemp, readFile, readdir, rm, stat, writeFile } from 'node:fs/promises';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { expect, onTestFinished, test, vi } from 'vitest';
import { publishFolder } from '../../../dev/releases/publishFolder.ts';
import { serveReleases } from '../../../dev/releases/serveReleases.ts';
import { liftTimeLimits } from '../../system/src/lifecycle/timeLimits.testkit.ts';
import { createReleaseFolder, releaseFiles } from './feed/releaseFeed.ts';
import { signedFeed } from './feed/signature.ts';
import { checkVerdict } from './feed/verdict.ts';
import type { InstallOrder } from './install/installStep.ts';
import { createRestartWait } from './install/restartWait.ts';
import { installAppImage } from './linux/installAppImage.ts';
import { type UpdaterParts, createUpdater } from './updater.ts';

const { privateKey, publicKey } = generateKeyPairSync('ec', {
  namedCurve: 'P-256',
  publicKeyEncoding: { type: 'spki', format: 'pem' },
  privateKeyEncoding: { type: 'pkcs8', format: 'pem' },
});

/** A program of one file that says which build it is, as large as its download has to be. */
const program = (label: string) => `#!/bin/sh\necho ${label}\nexit\n${'x'.repeat(500_000)}`;

/** A signed release of b2, and a copy of b1 that may install it. */
async function openRelease() {
  liftTimeLimits();
  const root = await mkdtemp(join(tmpdir(), 'updater-'));
  const [folder, own] = [join(root, 'releases'), join(root, 'own')];
  const [dest, download] = [join(own, 'Vantora.AppImage'), join(folder, 'b2/Vantora.AppImage')];
  for (const made of [own, join(folder, 'b2')]) await mkdir(made, { recursive: true });
  // Executable, because `says` runs this file to learn which build is in place.
  await writeFile(dest, program('b1'), { mode: 0o755 });
  await writeFile(download, program('b2'));
  await writeFile(join(folder, 'b2/build.json'), '{"sha":"two"}');
  const server = await serveReleases(folder);
  onTestFinished(async () => {
    server.close();
    await rm(root, { recursive: true });
  });
  // Comes after the server has started, as it needs the address, and after the files of b2 are
  // written. It signs with the private key; the copies get only the public one.
  await publishFolder(folder, server.address, privateKey);

  const holders: RestartHolder[] = [];
  const log: string[] = [];
  const relaunch = vi.fn();
  /** As after a start of the app. */
  function open(more: Partial<UpdaterParts> = {}) {
    const running = { label: 'b1', sha: 'one' };
    const releases = createReleaseFolder({ folder: server.address, keys: [publicKey] }, { log: () => {} });
    const feed = (file: string) => releases.feed(file, 'linux');
    const updater = createUpdater({
      running,
      platform: { key: 'linux', dest, install: (order) => installAppImage({ ...order, stall }) },
      look: async () => checkVerdict(await feed(releaseFiles.latest), { ...running, keeps: () => false }),
      feed,
      // `quit` puts a staged build in place only while this is true.
      isAutomatic: () => true,
      mayRestart: createRestartWait({
        // Read anew at each call, so a test can add or remove a holder while an install already
        // waits.
        holding: () => [...holders],
        log: () => {},
        pauseMs: 5,
      }),
      committed: async () => {},
      relaunch,
      openDownload: async () => {},
      earlier: Promise.resolve(undefined),
      isAfterCrash: () => false,
      failures: { failed: () => {}, answered: () => {} },
      log: (line) => void log.push(line),
      ...more,
    });
    const told: UpdateStatus[] = [];
    updater.onStatus((status) => told.push(status));
    // `told` has only the statuses that differ from the one before, since the updater does not
    // publish the same one twice.
    return Object.assign(updater, { told });
  }
  return {
    ...{ folder, holders, log, open, relaunch, server },
    download,
    says: async () => (await runFile(dest, [])).stdout.trim(),
    own: async () => (await readdir(own)).sort(),
    downloads: () => server.sent.filter(({ path }) => path.endsWith('.AppImage')),
    // Size of the unfinished download beside the program, or 0 while there is none, so that a test
    // can poll it from the start.
    partial: async () => {
      const name = (await readdir(own)).find((one) => one.includes('.update-'));
      return name ? (await stat(join(own, name))).size : 0;
    },
  };
}

const stall = { connectMs: 60_000, bytesPerSecond: 1, seconds: 60, tries: 2, backoffMs: 1 };

test('a press replaces the program by the signed one, once nothing holds the restart', async () => {
  const release = await openRelease();
  const updater = release.open();
  await updater.check();
  expect(updater.status).toEqual({ state: 'available', phase: 'ready', version: 'b2' });
  release.holders.push({ kind: 'agents', projects: ['Launch'] });
  const installed = updater.install();
  // No await comes before this: `install` publishes the first phase before it gives back its
  // promise, so a press shows at once.
  expect(updater.status).toMatchObject({ state: 'installing', phase: 'preparing', by: 'press' });
  await expect
    .poll(() => updater.status)
    .toMatchObject({ phase: 'waiting', holders: [{ kind: 'agents', projects: ['Launch'] }] });
  expect([await release.says(), release.relaunch.mock.calls.length]).toEqual(['b1', 0]);

  // The holder is still in the list. `restartNow` only marks the order as released, which lets it
  // through both waits: the one before the swap and the one before the relaunch.
  await updater.restartNow();
  await installed;
  expect([await release.says(), await release.own(), release.relaunch.mock.calls.length]).toEqual([
    'b2',
    ['Vantora.AppImage'],
    1,
  ]);
  expect(updater.status).toMatchObject({ phase: 'quitting' });
  // Progress without a percent is dropped by the empty list, while a percent of 0 stays, as `??`
  // replaces only null and undefined.
  const percents = updater.told.flatMap((status) => (status.state === 'installing' ? (status.percent ?? []) : []));
  expect([percents[0], percents.at(-1)]).toEqual([0, 100]);
});

test.each([
  { changed: 'the feed', file: 'latest.json', says: /not what its makers signed/, code: 'feed' },
  { changed: 'the download', file: 'b2/Vantora.AppImage', says: /not what its makers signed/, code: 'checksum' },
])('one byte changed in $changed: a sentence, and the old program stays', async ({ file, says, code }) => {
  const release = await openRelease();
  const updater = release.open();
  await updater.check();
  const path = join(release.folder, file);
  const content = await readFile(path, 'utf8');
  // Both changes keep the length of the file, so its size cannot give them away. They come after
  // the check: the offer of b2 stands, and the install reads the feed again and meets the change
  // there or in the download.
  await writeFile(path, file.endsWith('.json') ? content.replace('"two"', '"tow"') : content.replace(/x$/, 'y'));
  await updater.install();
  expect(updater.status).toMatchObject({ state: 'error', code, retry: 'install', version: 'b2' });
  expect(updater.status).toHaveProperty('reason', expect.stringMatching(says));
  expect([await release.says(), await release.own()]).toEqual(['b1', ['Vantora.AppImage']]);

  // The failed install has cleared its order but not the offer, so a press begins anew without
  // another look. A build with a wrong checksum is skipped by `stage` only, not by a press.
  await writeFile(path, content);
  await updater.install();
  expect(await release.says(), 'the retry').toBe('b2');
});

test('a download that was cut off goes on where it was after the next start', async () => {
  const release = await openRelease();
  release.server.holdsAfter = 200_000;
  const first = release.open();
  await first.check();
  const cut = first.install();
  await expect.poll(release.partial).toBe(200_000);
  // The order is still downloading, not waiting, so `quit` cancels it instead of putting the build
  // in place. The part that has come stays on the disk.
  await first.quit();
  await cut;
  release.server.holdsAfter = undefined;

  const second = release.open();
  await second.check();
  await second.install();
  expect(await release.says()).toBe('b2');
  // The program of b2 has 500,023 bytes: 23 of script and 500,000 of filling. The first request
  // got 200,000 of them, so the second starts there and brings the other 300,023.
  expect(release.downloads().map(({ from, bytes }) => [from, bytes])).toEqual([
    [0, 200_000],
    [200_000, program('b2').length - 200_000],
  ]);
});

test('what is fetched unseen installs with the press, also while it still comes', async () => {
  const release = await openRelease();
  release.server.holdsAfter = 100_000;
  const updater = release.open();
  await updater.check();
  const stage = updater.stage();
  await expect.poll(release.partial).toBe(100_000);
  expect([updater.staged, updater.status.state]).toEqual(['downloading', 'available']);
  release.server.holdsAfter = undefined;
  // The stage has not reached its wait, so it cannot simply be let go on: the press begins a new
  // order in its place. The ended stage counts as no failure, and its promise still settles.
  await updater.install();
  await stage;
  expect([await release.says(), release.relaunch.mock.calls.length]).toEqual(['b2', 1]);
  expect(release.downloads().map(({ from }) => from)).toEqual([0, 100_000]);
});

test.each([
  { why: 'was fetched unseen', begin: 'stage', told: ['checking', 'available'] },
  { why: 'waits for an agent', begin: 'install', told: ['checking', 'available', 'installing'] },
] as const)('what $why takes its place at the quit, which opens nothing again', async ({ begin, told }) => {
  const release = await openRelease();
  release.holders.push({ kind: 'agents', projects: [] });
  const updater = release.open();
  await updater.check();
  const ended = updater[begin]();
  // A staged build never shows in the status, so its phase is read from `staged`; a pressed
  // install has it in the status.
  const phase = () => (updater.status.state === 'installing' ? updater.status.phase : updater.staged);
  await expect.poll(phase).toBe('waiting');
  expect(await release.says()).toBe('b1');
  // The holder is still there, but `quit` does not wait for it. It marks the order as ending with
  // the app, so the swap is done and `perform` returns before the relaunch.
  await updater.quit();
  await ended;
  expect([await release.says(), release.relaunch.mock.calls.length]).toEqual(['b2', 0]);
  expect([...new Set(updater.told.map(({ state }) => state))]).toEqual(told);
});

test('two copies of one file download once, and both restart', async () => {
  const release = await openRelease();
  await Promise.all(
    [release.open(), release.open()].map(async (updater) => {
      await updater.check();
      await updater.install();
    }),
  );
  expect([await release.says(), await release.own()]).toEqual(['b2', ['Vantora.AppImage']]);
  // Both copies call the same spy, hence two relaunches for one download.
  expect([release.downloads().length, release.relaunch.mock.calls.length]).toEqual([1, 2]);
});

test.each<{ why: string; change: (linux: object) => object }>([
  { why: 'was withdrawn', change: () => ({ bad: ['b2'] }) },
  {
    why: 'gives this kind of copy an older build now',
    change: (linux) => ({ build: 'b3', linux: { ...linux, build: 'b0' } }),
  },
])('a release that $why leaves the running build as it is', async ({ change }) => {
  const release = await openRelease();
  const updater = release.open();
  await updater.check();
  const file = join(release.folder, 'latest.json');
  const latest = JSON.parse(await readFile(file, 'utf8')) as { linux: object };
  // Signed again, or the install would end in a feed error as in the test of the changed byte.
  // Here the feed is valid but b2 is no longer on offer: the updater drops the order without
  // telling of a failure and looks again, and that look gives the status below.
  await writeFile(file, JSON.stringify(signedFeed({ ...latest, ...change(latest.linux) }, privateKey)));
  await updater.install();
  expect([updater.status, await release.says()]).toEqual([{ state: 'up-to-date', current: 'b1' }, 'b1']);
});

test('a press begins a stalled install anew, and what was begun while it ran holds the restart', async () => {
  const release = await openRelease();
  let tries = 0;
  async function install({ committed, dest, onProgress, ready, signal }: InstallOrder) {
    tries++;
    if (tries === 1) {
      onProgress({ phase: 'downloading', percent: 3, stalled: true });
      // Stays stalled until the second press, which ends this try and begins another. The throw
      // after it comes with an aborted signal, so it is not told as a failure.
      await once(signal, 'abort');
      signal.throwIfAborted();
    }
    await ready();
    // Added once `ready` has let the install through, so only the second wait, after the
    // platform's install has returned, can still see it.
    release.holders.push({ kind: 'exports', projects: [] });
    await committed();
    return dest;
  }
  const updater = release.open({ platform: { key: 'linux', dest: '', install } });
  await updater.check();
  void updater.install();
  await expect.poll(() => updater.status).toMatchObject({ stalled: true });
  const installed = updater.install();
  await expect.poll(() => updater.status).toMatchObject({ phase: 'waiting', holders: [{ kind: 'exports' }] });
  expect([tries, release.relaunch.mock.calls.length]).toEqual([2, 0]);
  // Empties the list in place, as `holding` reads this very array.
  release.holders.length = 0;
  await installed;
  expect(release.relaunch).toHaveBeenCalledOnce();
});

test('the first offer after an install that came to nothing says so, and its button tries again', async () => {
  const release = await openRelease();
  const updater = release.open({ earlier: Promise.resolve({ why: 'the update did not finish', detail: 'lost_swap' }) });
  // The look itself succeeds and sets the offer; only what is shown for it is the earlier failure.
  // So the press below has a target without another check.
  await updater.check({ unasked: true });
  expect(updater.status).toEqual({
    state: 'error',
    reason: 'The update did not install (the update did not finish). Try again.',
    code: 'other',
    detail: 'lost_swap',
    retry: 'install',
    version: 'b2',
  });
  await updater.install();
  expect(await release.says()).toBe('b2');
});

test('a feed that cannot be read leaves an offer as it was, unless the person has asked', async () => {
  const release = await openRelease();
  const updater = release.open();
  await updater.check();
  release.server.close();
  // This failure is reported but not shown, because an offer is in view. The check below first
  // publishes `checking`, so its answer is shown, and without `retry`, as no install has failed.
  await updater.check({ unasked: true });
  expect(updater.status.state).toBe('available');
  await updater.check();
  expect(updater.status).toMatchObject({ state: 'error', code: 'feed', detail: 'network' });
  expect(updater.status).not.toHaveProperty('retry');
});
