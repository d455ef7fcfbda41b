/*
 * Runs the install steps against a local HTTP server, temporary folders and a small shell script,
 * so real files, ranges and exit codes are exercised. The download tests queue odd answers in
 * `store.next`; once that queue is empty the store serves the file properly, and `store.ranges`
 * grows by one per request. The later tests cover the package install, the restart wait, tool
 * questions, staging files and scrubbed notes, mostly with limits and process checks passed in, so
 * that none waits for real time limits.
 */
import { createHash } from 'node:crypto';
import { chmod, mkdir, mkdtemp, readFile, readdir, rm, stat, writeFile } from 'node:fs/promises';
import { tmpdir } from 'node:os';
import { basename, join } from 'node:path';
import { expect, onTestFinished, test, vi } from 'vitest';
import { openPackStore, sendRest } from '../../../system/src/packs/packStore.testkit.ts';
import { createDebInstall } from '../linux/installDeb.ts';
import { ownAppImage } from '../linux/ownAppImage.ts';
import { scrubUpdateNote } from '../scrubUpdateNote.ts';
import type { UpdateFailure } from '../updateFailure.ts';
import { askTwice, timedRun } from './askTool.ts';
import { downloadProven } from './download.ts';
import type { InstallOrder } from './installStep.ts';
import { createRestartWait } from './restartWait.ts';
import { stagingFile } from './stagingFile.ts';

/**
 * The time limits are too long to end an attempt here, so only the server's answers do. Pauses
 * last a few milliseconds, and the third attempt in a row without new bytes is final.
 */
const stall = { connectMs: 60_000, bytesPerSecond: 1, seconds: 60, tries: 3, backoffMs: 1 };
/**
 * 10,000 bytes: ten portions of the thousand that `breakOff` sends.
 */
const content = Buffer.from('0123456789'.repeat(1000));

async function openDownload() {
  const store = await openPackStore();
  const { bytes, sha256 } = store.offer('file', content);
  const file = join(store.folder, 'part');
  const onProgress = vi.fn();
  const fetch = (signal = new AbortController().signal) =>
    downloadProven({
      entry: { build: 'b2', url: `${store.baseUrl}file`, sha256, bytes },
      ...{ file, onProgress, log: () => {}, signal, stall },
    });
  return { ...{ bytes, fetch, file, onProgress, sha256, store } };
}

type Answer = Parameters<typeof sendRest>;
/** Sends a thousand bytes, and breaks off once they are in the file. */
const breakOff =
  (part: string) =>
  (...[file, { headers }, response]: Answer) => {
    // "bytes=3000-" gives 3000; a first request has no range header and gives 0, which also
    // selects status 200 below.
    const from = Number(/\d+/.exec(headers.range ?? '')?.[0] ?? 0);
    const range = { 'content-range': `bytes ${from}-${file.length - 1}/${file.length}` };
    // The length promises all that remains, not the thousand bytes sent, so the client sees the
    // break as an interruption and not as the end.
    response.writeHead(from ? 206 : 200, { 'content-length': file.length - from, ...(from && range) });
    response.write(file.subarray(from, from + 1000));
    // Cutting the connection earlier could lose bytes on their way to the file, and the number of
    // requests would no longer be predictable.
    const arrived = async () => expect((await stat(part)).size).toBe(from + 1000);
    void vi.waitFor(arrived, { timeout: 60_000, interval: 1 }).finally(() => response.destroy());
  };
/**
 * Status 200 to a request for a range: the download starts again at byte 0 and overwrites what it
 * held.
 */
const wholeAgain = (...[file, , response]: Answer) => void response.writeHead(200).end(file);
/**
 * Refused before the file is opened, so what is held stays and the attempt counts as one in vain.
 */
const busy = (...[, , response]: Answer) => void response.writeHead(503).end();

test.each([
  {
    why: 'drops again and again, but always brings something',
    // Nine breaks are more than the three tries allowed, but each leaves the file longer, which
    // sets the count back to 0. The tenth request fetches bytes 9000 to 9999.
    next: (part: string) => Array<typeof sendRest>(9).fill(breakOff(part)),
    requests: 10,
  },
  { why: 'does not know ranges', next: (part: string) => [breakOff(part), wholeAgain], requests: 2 },
  {
    why: 'is hidden behind a page for signing in',
    // Six bytes with status 200 are not the 10,000 expected, so the thousand already in the file
    // survive and the third request goes on from there.
    next: (part: string) => [breakOff(part), (...[, , response]: Answer) => void response.end('<html>')],
    requests: 3,
  },
  { why: 'is busy for a moment', next: () => [busy, busy], requests: 3 },
])('a server that $why', async ({ next, requests }) => {
  const { fetch, file, store } = await openDownload();
  store.next.push(...next(file));
  await fetch();
  expect((await readFile(file)).equals(content)).toBe(true);
  expect(store.ranges).toHaveLength(requests);
});

test('what brings nothing ends with its reason, and what is wrong is removed', async () => {
  const { fetch, file, onProgress, store } = await openDownload();
  store.next.push(busy, busy, busy);
  await expect(fetch()).rejects.toMatchObject({ code: 'server', message: expect.stringMatching(/answered 503\)$/) });
  // The first two failures report a stall; the third throws without reporting progress, so this is
  // still the last call.
  expect(onProgress).toHaveBeenLastCalledWith({ phase: 'downloading', percent: 0, stalled: true });

  // As long as the real file, so nothing is requested and only the hash can tell the difference.
  // The count of requests below therefore stays at 3.
  await writeFile(file, Buffer.alloc(content.length, 'x'));
  await expect(fetch()).rejects.toMatchObject({
    code: 'checksum',
    message: 'the b2 download does not match its sha256',
  });
  expect([await readdir(store.folder), store.ranges.length]).toEqual([[], 3]);

  // Its length of 20,000 gives it away before a byte is written; the next attempt gets the real
  // file.
  store.next.push((_file, _request, response) => void response.end(Buffer.alloc(content.length * 2)));
  await fetch();
  expect((await readFile(file)).equals(content)).toBe(true);
});

test('a package is installed by the system, which asks for a password first', async () => {
  const { bytes, sha256, store } = await openDownload();
  const folder = join(store.folder, 'private');
  await mkdir(folder);
  await writeFile(join(folder, 'older.deb'), '');
  const pkexec = join(store.folder, 'pkexec');
  const asked = join(store.folder, 'asked');
  // Notes its arguments, one line per call, and reads its exit code from a file, so each install
  // below can end differently with the same script.
  await writeFile(pkexec, `#!/bin/sh\necho "$@" >> ${asked}\necho E: no\nexit $(cat ${store.folder}/code)\n`);
  await chmod(pkexec, 0o755);
  const phases: string[] = [];
  const install = async (code: number, picked = false) => {
    await writeFile(join(store.folder, 'code'), String(code));
    const order: InstallOrder = {
      latest: { build: 'b2', sha: 'two', url: `${store.baseUrl}file`, sha256, bytes },
      running: { label: 'b1', sha: 'one' },
      ...{ picked, dest: '/opt/vantora', log: () => {}, stall, signal: new AbortController().signal },
      onProgress: ({ phase }) => phases.push(phase),
      ready: async () => {},
      committed: async () => {},
    };
    return createDebInstall({ folder, pkexec })(order).catch(({ code: kind, detail, message }: UpdateFailure) => ({
      ...{ kind, detail, message },
    }));
  };
  expect(await install(126)).toMatchObject({ kind: 'auth', detail: 'installer_not_started' });
  // The older package is gone, but the new one outlives the refusal, so that another try need not
  // download it again.
  expect(await readdir(folder)).toEqual([`${sha256}.deb`]);
  const failed = { kind: 'other', detail: 'installer_failed', message: 'apt-get exited 100: E: no' };
  expect(await install(100)).toEqual(failed);
  expect(await install(0, true)).toBe('/opt/vantora');
  // Three installs made one request, and success clears the folder.
  expect([await readdir(folder), store.ranges.length, phases.at(-1)]).toEqual([[], 1, 'authorizing']);
  const lines = (await readFile(asked, 'utf8')).trim().split('\n');
  const file = join(folder, `${sha256}.deb`);
  // Only a picked build may be older than the installed one, so only that call allows downgrades.
  expect([lines[0], lines.at(-1)]).toEqual([
    `env DEBIAN_FRONTEND=noninteractive /usr/bin/apt-get install -y ${file}`,
    `env DEBIAN_FRONTEND=noninteractive /usr/bin/apt-get install -y --allow-downgrades ${file}`,
  ]);
});

test('only the file that this program was unpacked from is replaced', () => {
  const env = { APPIMAGE: '/apps/Other.AppImage', APPDIR: '/tmp/.mount_other' };
  expect(ownAppImage(env, '/tmp/.mount_other/usr/bin/node')).toBe(env.APPIMAGE);
  // The second path begins with the same characters as APPDIR but lies in another folder, so
  // comparing bare prefixes would not do.
  for (const program of ['/usr/bin/node', '/tmp/.mount_other2/node']) expect(ownAppImage(env, program)).toBeUndefined();
});

test('a restart waits for what goes on, and tells of each change once', async () => {
  const [one, two] = ['Launch', 'Talk'].map((name) => ({ kind: 'agents', projects: [name] }));
  // One entry per look. The repeated holder is not told again, and the empty list ends the wait.
  const rounds = [[one!], [one!], [one!, two!], []];
  const [changed, log] = [vi.fn(), vi.fn()];
  const { signal } = new AbortController();
  const mayRestart = createRestartWait({ holding: () => rounds.shift()!, log, pauseMs: 1 });
  await mayRestart({ isReleased: () => false, changed, signal });
  expect(changed.mock.calls).toEqual([[[one]], [[one, two]]]);
  // The second holder is told through `changed` but not logged, because ten minutes must pass
  // between such lines.
  expect(log.mock.calls).toEqual([
    ['install: the restart waits on agents (1)'],
    ['install: nothing holds the restart now'],
  ]);
});

test('a tool that says nothing ends the install, one of them after a second question', async () => {
  const silent = () => new Promise<undefined>(() => {});
  // A limit that is already over counts as silence at once, without running the tool.
  const limit = () => AbortSignal.abort();
  const log = vi.fn();
  await expect(timedRun(silent, limit)('/usr/bin/codesign', [])).rejects.toMatchObject({ detail: 'silent_codesign' });
  // For `timedRun` an empty answer is an answer; `askTwice` would ask again.
  expect(await timedRun(async () => '')('/usr/bin/codesign', [])).toBe('');
  const twice = askTwice({ tool: 'Gatekeeper', run: silent, log, limit }, 'spctl', []);
  await expect(twice).rejects.toMatchObject({ detail: 'silent_gatekeeper' });
  expect(log).toHaveBeenCalledTimes(2);
});

test('a download goes on from what an ended process has left, and leaves that of a living one alone', async () => {
  const temporary = await mkdtemp(join(tmpdir(), 'staging-'));
  onTestFinished(() => rm(temporary, { recursive: true }));
  const [digest, other] = ['one', 'two'].map((text) => createHash('sha256').update(text).digest('hex'));
  const facts = { temporary, isAlive: (pid: number) => pid === 7 };
  // This first call also creates the folder that the files below are written to.
  const own = await stagingFile('/Applications/V.app', digest!, 'zip', facts);
  const folder = join(own, '..');
  // Each file holds its own name, so the content read at the end shows which one was taken over.
  // Process 7 lives and 8 has ended.
  for (const name of [`${digest}.7.zip`, `${digest}.8.zip`, `${other}.8.zip`, `${digest}.8.exe`])
    await writeFile(join(folder, name), name);
  await mkdir(join(folder, 'stray'));
  expect(await stagingFile('/Applications/V.app', digest!, 'zip', facts)).toBe(own);
  // Only the living process's file and the one taken over remain; another digest, another
  // extension and a stray folder are cleared away.
  expect((await readdir(folder)).sort()).toEqual([`${digest}.7.zip`, basename(own)].sort());
  expect(await readFile(own, 'utf8')).toBe(`${digest}.8.zip`);
});

test.each([
  {
    text: String.raw`EBUSY: resource busy or locked, rename 'C:\Users\ada\V.exe'`,
    note: 'EBUSY: resource busy or locked, rename <x>',
  },
  { text: 'Error: connect ETIMEDOUT 10.0.0.7:443\nat home', note: '<x> connect ETIMEDOUT <x>' },
  { text: 'ada cannot write', note: '<x> cannot write' },
  { text: '/home/ada/films', note: undefined },
  { text: undefined, note: undefined },
])('what may leave of “$text”', ({ text, note }) => {
  // The list holds words to be hidden wherever they occur. A text of which nothing but hidden
  // parts would remain gives no note at all.
  expect(scrubUpdateNote(text, ['ada'])).toBe(note);
});
