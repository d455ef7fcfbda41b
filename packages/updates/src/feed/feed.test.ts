/*
 * Tests the way from a signed feed to what a copy is told: the signature, the verdict for the
 * running build, the reading of release files and the list of builds to pick. The first two are
 * tables over plain objects. The others start a local HTTP server for each test and read it
 * through the real release folder, so signing, fetching and choosing an entry are tried together.
 * One key pair signs what the app should accept, and a second pair plays a signer it does not
 * know.
 */
import { generateKeyPairSync } from 'node:crypto';
import { once } from 'node:events';
import { createServer } from 'node:http';
import type { AddressInfo } from 'node:net';
import { expect, onTestFinished, test } from 'vitest';
import { liftTimeLimits } from '../../../system/src/lifecycle/timeLimits.testkit.ts';
import type { UpdateFailure } from '../updateFailure.ts';
import { listBuilds } from './listBuilds.ts';
import { type CheckedFeed, createReleaseFolder } from './releaseFeed.ts';
import { feedSignatureFault, signedFeed } from './signature.ts';
import { checkVerdict } from './verdict.ts';

const makeKeys = () =>
  generateKeyPairSync('ec', {
    namedCurve: 'P-256',
    publicKeyEncoding: { type: 'spki', format: 'pem' },
    privateKeyEncoding: { type: 'pkcs8', format: 'pem' },
  });
const [own, others] = [makeKeys(), makeKeys()];
const sign = (feed: object) => signedFeed(feed as Record<string, unknown>, own.privateKey);

/**
 * Values that JSON writers could spell differently: letters beyond ASCII, a line separator, half
 * of a surrogate pair, a control character and a number that is written with an exponent. The
 * signature has to hold after these are written and parsed again.
 */
const feed = { build: 'b120', sha: 'new', note: 'Zwölf/“quotes” \u2028 \ud800 \u0007', bytes: 1e21 };
const signed = sign(feed);
/**
 * Takes `build` out so that a case below can put it back at the end. The values are then the same
 * and only the order of keys differs, which must break the signature, while new indentation must
 * not.
 */
const { build, ...rest } = signed;
test.each<{ why: string; feed: Record<string, unknown>; fault: string }>([
  { why: 'as it was signed', feed: signed, fault: '' },
  { why: 'laid out anew', feed: JSON.parse(JSON.stringify(signed, null, 4)), fault: '' },
  { why: 'in another order', feed: { ...rest, build }, fault: 'its signature does not match its contents' },
  { why: 'changed', feed: { ...signed, sha: 'old' }, fault: 'its signature does not match its contents' },
  { why: 'not signed', feed, fault: 'it is not signed' },
  { why: 'signed by a number', feed: { ...signed, signature: { key: 'k', sig: 1 } }, fault: 'it is not signed' },
  {
    why: 'signed by somebody else',
    feed: signedFeed(feed, others.privateKey),
    fault: `it is signed by key ${signedFeed(feed, others.privateKey).signature.key}, which this app does not know`,
  },
])('a feed $why', ({ feed: read, fault }) => {
  // After `slice(1)` only the own key is left, so the feed of the other signer meets no key that
  // is known.
  expect(feedSignatureFault(read, [others.publicKey, own.publicKey].slice(1))).toBe(fault);
});

const latest: CheckedFeed = { build: 'b120', sha: 'new' };
/**
 * Marks the feed's own build as bad and names b118 as the one to go back to.
 */
const bad = { ...latest, bad: ['b120'], goodBuild: 'b118' };
const upToDate = (current: string) => ({ type: 'update-not-available', current });
// Where a case says nothing else, the running copy is b117, made from commit `own`, and not from a
// package. So b120 is an update by its number, but with `sha: 'own'` it is the same commit and
// nothing is offered. A way back is offered only to a copy that runs the bad build: b120 is led to
// b118, but not to b121, which is newer than itself. A note with a control character is dropped
// and the offer stays.
test.each<{ why: string; feed: CheckedFeed; label?: string; deb?: true; kept?: string; verdict: object }>([
  { why: 'newer', feed: latest, verdict: { type: 'update-downloaded', version: 'b120' } },
  { why: 'older', feed: latest, label: 'b121', verdict: upToDate('b121') },
  { why: 'the same commit', feed: { ...latest, sha: 'own' }, verdict: upToDate('b117') },
  { why: 'picked to stay', feed: latest, kept: 'b117', verdict: upToDate('b117') },
  { why: 'an older one for this kind', feed: { ...latest, build: 'b116', release: 'b120' }, verdict: upToDate('b117') },
  {
    why: 'beyond the floor',
    feed: { ...latest, floor: 'b118', major: 'b10' },
    verdict: { type: 'update-downloaded', version: 'b120', major: true, floor: true },
  },
  {
    why: 'of a copy without a number',
    feed: { ...latest, floor: 'b118' },
    label: 'walk',
    verdict: { type: 'update-downloaded', version: 'b120' },
  },
  { why: 'bad, and not the running one', feed: bad, verdict: upToDate('b117') },
  {
    why: 'bad, and the running one',
    feed: { ...bad, badNote: ' Sound\n was lost. ' },
    label: 'b120',
    verdict: { type: 'rollback-offered', version: 'b118', note: 'Sound was lost.' },
  },
  {
    why: 'bad, with a note that is no note',
    feed: { ...bad, badNote: 'a\u0007b' },
    label: 'b120',
    verdict: { type: 'rollback-offered', version: 'b118' },
  },
  { why: 'bad, with nowhere to go', feed: { ...bad, goodBuild: 'b121' }, label: 'b120', verdict: upToDate('b120') },
  { why: 'bad, in a package', feed: bad, label: 'b120', deb: true, verdict: upToDate('b120') },
])('a release that is $why', ({ deb = false, feed: read, kept, label = 'b117', verdict }) => {
  // `toEqual` passes over undefined fields, so a verdict may carry an undefined `note` or `floor`
  // and still match.
  expect(checkVerdict(read, { label, sha: 'own', deb, keeps: (one) => one === kept })).toEqual(verdict);
});

/** `files` by their path; what is not there answers 404. */
async function serve(files: Record<string, unknown>) {
  const server = createServer((request, response) => {
    const file = files[request.url!.slice(1)];
    // A string is sent as it stands, which lets a test serve text that is not JSON; anything else
    // is serialized.
    response.writeHead(file === undefined ? 404 : 200).end(typeof file === 'string' ? file : JSON.stringify(file));
  }).listen(0, '127.0.0.1');
  // Port 0 lets the system pick a free port, and the address is known only once the server
  // listens.
  await once(server, 'listening');
  onTestFinished(() => {
    // Connections kept alive would otherwise hold the server open after `close`.
    server.closeAllConnections();
    server.close();
  });
  return `http://127.0.0.1:${(server.address() as AddressInfo).port}`;
}
const open = (folder: string, mirror?: string) => {
  const log: string[] = [];
  const keys = [own.publicKey];
  const releases = createReleaseFolder({ folder, keys, ...(mirror && { mirror }) }, { log: (line) => log.push(line) });
  // `log` is the array that the folder writes to, so lines that come later show up in it too.
  return Object.assign(releases, { log });
};

test('a kind of copy reads its own entry, and a feed that is not whole is refused', async () => {
  liftTimeLimits();
  // This entry names its own build, older than the b120 of the feed around it. A linux copy must
  // therefore read b119 as `build` and b120 as `release`.
  const linux = { url: 'l', build: 'b119' };
  const folder = await serve({
    'all.json': sign({ ...latest, url: 'm', bytes: 1, delta: { from: 'b1' }, linux, x64: { url: 'x' } }),
    'none.json': sign({ ...latest }),
    'nameless.json': sign({ build: 'b120' }),
    'text.json': 'no',
  });
  // Turns a failure into a list of its code, detail and message, so both outcomes can be compared
  // as plain values.
  const read = (file: string, key: string) =>
    open(folder)
      .feed(`${file}.json`, key)
      .then(
        ({ build: read, bytes, delta, release, url }) => ({ build: read, bytes, delta, release, url }),
        ({ code, detail, message }: UpdateFailure) => [code, detail, message],
      );
  // The feed's `delta` is left out for a copy with an entry of its own, while `bytes` is taken
  // over because the entry names none.
  expect(await read('all', 'linux')).toEqual({ build: 'b119', bytes: 1, release: 'b120', url: 'l' });
  expect(await read('all', 'x64')).toEqual({ build: 'b120', bytes: 1, url: 'x' });
  // `arm64` has no entry and is no kind that requires one, so it gets the feed's own download,
  // with its `delta`.
  expect(await read('all', 'arm64')).toMatchObject({ delta: { from: 'b1' }, url: 'm' });
  expect(await read('none', 'linux')).toEqual(['feed', 'no_entry', 'latest.json names no AppImage for b120']);
  expect(await read('nameless', 'x64')).toEqual(['feed', 'no_build', 'latest.json names no build']);
  expect(await read('text', 'x64')).toEqual(['feed', undefined, expect.stringContaining('JSON')]);
  expect(await read('gone', 'x64')).toEqual(['feed', 'http_404', `${folder}/gone.json answered 404`]);
});

test('the mirror is read where the first address cannot be reached, and leads to its own downloads', async () => {
  liftTimeLimits();
  const dead = 'http://127.0.0.1:9';
  // The signed address points at the first folder. It is changed to the mirror after the signature
  // was checked; changed before, the signature would no longer match.
  const mirror = await serve({ 'latest.json': sign({ ...latest, url: `${dead}/b120/V.zip` }) });
  const releases = open(dead, mirror);
  expect((await releases.feed('latest.json', 'x64')).url).toBe(`${mirror}/b120/V.zip`);
  expect(releases.log).toEqual([expect.stringContaining(`reading ${mirror}/latest.json`)]);
  // This folder answers 404, so it was reached: the failure stands and the mirror is not asked,
  // although it has the file.
  const answering = open(await serve({}), mirror);
  await expect(answering.feed('latest.json', 'x64')).rejects.toThrow('answered 404');
});

test('the builds to pick are those whose own feed is whole and theirs', async () => {
  liftTimeLimits();
  const linux = { url: 'l' };
  const entry = (one: string) => ({ build: one, date: '2026-01-02', title: one });
  // Each build tries one rule. b120 is whole and pinned, so `holds` is true. The file of b119
  // names b120 as its build, b117 is not signed and b116 has no file, so these three drop out.
  // b118 stays in the list, marked as bad by `latest.json`. `../b1` is no label of a build and
  // must not appear either.
  const folder = await serve({
    'latest.json': sign({ ...latest, bad: ['b118'] }),
    'changelog.json': ['b120', 'b119', 'b118', 'b117', 'b116', '../b1'].map(entry),
    'b120.json': sign({ ...latest, linux, pins: true }),
    'b119.json': sign({ ...latest, linux }),
    'b118.json': sign({ build: 'b118', sha: 'x', linux }),
    'b117.json': { build: 'b117', sha: 'x', linux },
  });
  expect(await listBuilds(open(folder), 'linux')).toEqual([
    { ...entry('b120'), holds: true },
    { ...entry('b118'), holds: false, bad: true },
  ]);
});
