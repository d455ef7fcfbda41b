/*
 * Checks the pinned browser copy against a real local server and real temporary folders, and
 * beside it the browser facts for reports and the Windows read grant. `setUp` serves one archive
 * while the pin may describe another, which is how the tests reach the different kinds of damage.
 * The addresses asked for are recorded, so a test can tell a download from a copy or from reuse.
 */
import { once } from 'node:events';
import { mkdir, mkdtemp, readFile, readdir, rm, stat, writeFile } from 'node:fs/promises';
import { createServer } from 'node:http';
import type { AddressInfo } from 'node:net';
import { tmpdir } from 'node:os';
import { join } from 'node:path';

import { contentHash } from '@vantora/system/files/contentVersion.ts';
import { zipOf } from '@vantora/system/files/zip/zip.testkit.ts';
import { marksOf } from '@vantora/system/reports/markFailure.ts';
import { expect, onTestFinished, test } from 'vitest';

import { browserFacts, createPinnedCopy } from './pinnedCopy.ts';
import { repairSandboxRead } from './sandboxRead.ts';

const good = zipOf([{ name: 'shell/run', text: 'one' }]);
const other = zipOf([{ name: 'shell/run', text: 'two' }, { name: 'shell/more' }]);

async function setUp(served: Buffer | undefined, pinned = good) {
  const folder = await mkdtemp(join(tmpdir(), 'pinned-'));
  const asked: unknown[] = [];
  // `push` answers the new length, which is at least 1, so the reply after `&&` is sent for each
  // request.
  const server = createServer(({ url }, answer) => asked.push(url) && answer.writeHead(served ? 200 : 404).end(served));
  await once(server.listen(0, '127.0.0.1'), 'listening');
  onTestFinished(async () => {
    server.close().closeAllConnections();
    await rm(folder, { recursive: true, force: true });
  });
  const archive = { key: 'a.zip', bytes: pinned.length, sha256: contentHash(pinned) };
  // The file's hash is that of 'one' whatever archive is pinned. With `other` pinned, the archive
  // passes its own check and fails after unpacking.
  const pin = { build: '2.0', folder: 'shell', program: 'run', files: { run: contentHash('one') }, ...archive };
  const mirror = `http://127.0.0.1:${(server.address() as AddressInfo).port}/`;
  const copyIn = (name: string) => createPinnedCopy({ root: join(folder, name), pin, mirror });
  return { root: join(folder, 'a'), asked, copyIn };
}

test('the build is fetched once, replaces older ones, is mended when changed, and copied where it is at hand', async () => {
  const { root, asked, copyIn } = await setUp(good);
  await mkdir(join(root, '1.0'), { recursive: true });
  const copy = copyIn('a');
  // Both calls share one run, so together they make a single request.
  const [program] = await Promise.all([copy.settle(), copy.settle()]);
  expect([await readdir(root), (await stat(program)).mode & 0o777]).toEqual([['2.0'], 0o755]);
  await copy.settle();
  // The second root is empty, but the program handed over lies in a folder named `shell` with
  // matching files, so it is copied without a request.
  await copyIn('b').settle(program);
  expect(asked).toHaveLength(1);
  await writeFile(program, 'changed');
  expect(await readFile(await copy.settle(), 'utf8')).toBe('one');
});

// The three cases fail at successive steps: the request, the archive's hash (zeros of the right
// length), and the unpacked files, where `run` differs and `more` is extra.
test.each([
  { says: 'failed (HTTP 404).', served: undefined, marks: { own_copy_failure: 'download' } },
  {
    says: 'was damaged.',
    served: Buffer.alloc(good.length),
    marks: { own_copy_failure: 'pin', own_copy_damage: 'zip' },
  },
  {
    says: 'was damaged.',
    served: other,
    pinned: other,
    marks: { own_copy_damage: 'unpacked', own_copy_changed: 1, own_copy_extra: 1 },
  },
])('the browser download $says Nothing is placed', async ({ says, served, pinned, marks }) => {
  const { root, copyIn } = await setUp(served, pinned);
  const failure = (await copyIn('a')
    .settle()
    .catch((thrown: unknown) => thrown)) as Error;
  // Further marks may be present, but the empty list must match exactly: the staging folder has to
  // be gone as well.
  expect([failure.message, marksOf(failure), await readdir(root)]).toMatchObject([
    `The browser download ${says}`,
    marks,
    [],
  ]);
});

test.each([
  { path: 'C:\\cache\\win64-156.0.7100.3\\shell.exe', facts: { browser_kind: 'own_path', browser_major: 156 } },
  { path: '/opt/shell-1.2.3.4', facts: { browser_kind: 'own_path' } },
  { path: undefined, facts: { browser_kind: 'system' } },
])('reports know the browser at $path by its folder', ({ path, facts }) => {
  expect(browserFacts(undefined, path)).toEqual(facts);
});

test.each([
  { answers: ['icudtl.dat'], end: 'present' },
  { answers: ['', '', 'icudtl.dat'], end: 'granted' },
  { answers: ['', '', ''], end: 'failed' },
])('on Windows the sandbox may read the copy: $end', async ({ answers, end }) => {
  const run = async () => ({ stdout: answers.shift()!, stderr: '' });
  // `run` takes its answers from the same array, so an empty rest shows that all were used: one
  // probe for 'present', or probe, grant and probe again.
  expect([await repairSandboxRead('C:\\copy', () => {}, { platform: 'win32', run }), answers]).toEqual([end, []]);
});
