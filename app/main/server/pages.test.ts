/*
 * Checks how project pages, previews and the app's own page are served, against real files in a
 * temporary folder. The tests call the handlers directly with `Request` objects, so no server
 * listens. They share the folder, one `files` and one `previews`, and therefore name different
 * pages where a count of uses matters. An answer of `undefined` means that the handler declined
 * the request.
 */
import { hearReports } from '@vantora/system/reports/record.ts';
import { mkdtemp, rm, symlink, writeFile } from 'node:fs/promises';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { Hono } from 'hono';
import { afterAll, beforeAll, expect, test } from 'vitest';
import { installBuiltPages } from './builtPages.ts';
import { createLocalPreviews } from './localPreviews.ts';
import { bootstrapOffset } from './pagePolicy.ts';
import { createProjectPages } from './projectPages.ts';
import { createServedFiles } from './servedFiles.ts';
import type { ServerEnv } from './slots.ts';
import { storyboardFrame } from './storyboardFrame.ts';

const appOrigin = 'http://studio.localhost';
const files = createServedFiles();
const previews = createLocalPreviews({ files, appOrigin, port: () => 80 });
let folder: string;

beforeAll(async () => {
  folder = await mkdtemp(join(tmpdir(), 'vantora-pages-'));
  await writeFile(join(folder, 'index.html'), '<!doctype html><p>film');
  await writeFile(join(folder, 'clip.mp4'), 'film bytes');
  // Written as latin1 so that `\x89` becomes the single byte of a PNG signature; UTF-8 would make
  // two bytes of it. This file has picture bytes under an unknown ending, and `notes.png` is the
  // reverse.
  await writeFile(join(folder, 'look.bin'), '\x89PNG\r\n\x1a\n picture', 'latin1');
  await writeFile(join(folder, 'notes.png'), 'no picture at all');
  await writeFile(join(folder, '.secret.json'), '{}');
  await symlink('/etc/hostname', join(folder, 'away.txt'));
});
afterAll(() => rm(folder, { recursive: true }));

test.each([
  { why: 'after the doctype', before: '<!DOCTYPE html>', after: '<html>' },
  {
    why: 'past a mark, a comment and a declaration',
    before: '\xef\xbb\xbf <!-- <!doctype a> --><?xml?>\n<!doctype html>',
    after: 'x',
  },
  { why: 'at the start without a doctype', before: '', after: '<!-- note --><html>' },
  { why: 'behind the mark without a doctype', before: '\xef\xbb\xbf', after: '<html>' },
  { why: 'at the start when a comment never ends', before: '', after: '<!-- <!doctype html>' },
  { why: 'at the start when the doctype never ends', before: '', after: `<!doctype ${'x'.repeat(2000)}>` },
])('scripts stand $why', ({ before, after }) => {
  // In latin1 one character is one byte, so the length of `before` is the expected offset. In the
  // second case the mark ends at 3, the comment at 25, the declaration at 32 and the doctype at
  // 48; the doctype inside the comment must not count. The last case has its `>` beyond the 1024
  // bytes that are searched.
  expect(bootstrapOffset(Buffer.from(before + after, 'latin1'))).toBe(before.length);
});

// Rows without a status expect no answer at all. `..%2F` survives URL parsing, which resolves
// plain dot segments alone, so the handler itself has to refuse it. `%E0%A4%A` is a broken escape
// and must not make the handler throw.
test.each([
  { path: '/index.html', status: 200, text: '<!doctype html><script></script><p>film' },
  { path: '/clip.mp4', status: 200, text: 'film bytes' },
  { path: '/away.txt' },
  { path: '/.secret.json' },
  { path: '/..%2Fother%2Findex.html' },
  { path: '/%E0%A4%A' },
  { path: '/look.unknown' },
])('a project shows $path: $status', async ({ path, status, text }) => {
  const serve = createProjectPages({ files, folderOf: () => folder, scripts: () => '<script></script>' });
  const answer = await serve(new Request(`http://demo.page.localhost${path}`), 'demo');
  expect(answer?.status).toBe(status);
  if (!answer) return;
  expect(answer.headers.get('content-security-policy')).toContain('sandbox');
  expect(await answer.text()).toBe(text);
});

test('the app’s own page loads nothing from hosts that are not named', async () => {
  const routes = new Hono<ServerEnv>();
  installBuiltPages(routes, { folder, port: () => 80, mediaBase: 'https://media.example/films' });
  const policy = (await routes.request('/')).headers.get('content-security-policy')!;
  // The pattern also matches a bare `https:`, which would allow every host, so exactly two full
  // origins may appear. The path `/films` is cut off.
  expect(policy.match(/https:[^\s;]*/g)).toEqual(['https://media.example', 'https://media.example']);
});

test('a path that leads out of the project is reported, one that names nothing is not', async () => {
  // `other` is assigned on the next line; that works because `folderOf` first runs when a request
  // is served.
  const serve = createProjectPages({ files, folderOf: () => other, scripts: () => '' });
  const other = await mkdtemp(join(folder, 'other-'));
  // The target exists but lies one folder above the project, so the refusal comes from leaving it
  // and not from a missing file.
  await symlink('../index.html', join(other, 'away.html'));
  const reports: unknown[] = [];
  const stop = hearReports(
    (record) => 'name' in record && record.name === 'desktop.guard_refused' && reports.push(record),
  );
  // Drops whatever was heard before the first request.
  reports.length = 0;
  await serve(new Request('http://demo.page.localhost/missing.html'), 'demo');
  expect(reports).toEqual([]);
  await serve(new Request('http://demo.page.localhost/away.html'), 'demo');
  stop();
  expect(reports).toMatchObject([{ name: 'desktop.guard_refused', fields: { guard: 'page', reason: 'outside' } }]);
});

test('a page gets one address for one file, good until the page is gone', async () => {
  const page = new AbortController();
  const asked = () => previews.openVideo('window-1', page.signal, join(folder, 'clip.mp4'));
  // Both calls start before either has stored a preview. The one that opens its file later finds
  // the other's entry, closes its own handle and returns the same address.
  const [one, other] = await Promise.all([asked(), asked()]);
  expect(other).toBe(one);
  const read = (origin: string) =>
    previews.serve(
      new Request(one!, { headers: { origin, range: 'bytes=5-' } }),
      new URL(one!).hostname.split('.')[0]!,
    );
  const answer = await read(appOrigin);
  // The file holds ten bytes, "film bytes", so `bytes=5-` gives bytes 5 to 9.
  expect([answer!.status, await answer!.text(), answer!.headers.get('access-control-allow-origin')]).toEqual([
    206,
    'bytes',
    appOrigin,
  ]);
  const foreign = await read('https://example.com');
  expect(foreign!.headers.get('access-control-allow-origin')).toBeNull();
  await foreign!.body!.cancel();
  // The abort listener removes the preview at once, so the next read finds no host.
  page.abort();
  expect(await read(appOrigin)).toBeUndefined();
});

test('a look is what its bytes say, not its name', async () => {
  const { signal } = new AbortController();
  const open = (path: string) => previews.openLook('window-1', signal, folder, path);
  // `notes.png` fails on its first bytes, and the last path leaves the folder.
  expect([await open('look.bin'), await open('notes.png'), await open('../x.png')]).toEqual([
    expect.stringContaining('http://look-'),
    undefined,
    undefined,
  ]);
});

test('what two parts of a page show stays until both have let go of it', async () => {
  const { signal } = new AbortController();
  const look = () => previews.openLook('window-2', signal, folder, 'look.bin');
  const [one, other] = [await look(), await look()];
  const head = async () =>
    (await previews.serve(new Request(one!, { method: 'HEAD' }), new URL(one!).hostname.split('.')[0]!))?.status;
  // Both calls gave the same address and raised its count to 2. The first release leaves 1, so it
  // is still served; the second reaches 0 and closes the file.
  previews.release(one!);
  expect([other, await head()]).toEqual([one, 200]);
  previews.release(other!);
  expect(await head()).toBeUndefined();
});

test('a folder may move once its files are closed', async () => {
  await writeFile(join(folder, 'long.txt'), 'x'.repeat(1_000_000));
  const answer = await files.serveFileWithRange(new Request(appOrigin), join(folder, 'long.txt'));
  const reader = answer!.body!.getReader();
  await files.closeServedFiles(`${folder.slice(0, -1)}`); // a sibling whose name begins with the same letters
  // Comparing folders as bare text prefixes would have closed this file already.
  expect((await reader.read()).done).toBe(false);
  await files.closeServedFiles(folder);
  // The reader gets an error instead of an ordinary end, which would pass for the complete file.
  await expect(reader.read()).rejects.toThrow('The file was closed.');
});

test('a storyboard frame shows words as words', () => {
  const frame = {
    act: 'One',
    still: 'shots/a b.png',
    title: '<b>"Hi"</b>',
    timing: '0:01',
    words: 'w',
    description: 'd',
  };
  const first = storyboardFrame(frame, 'f1');
  expect(first).toContain('<section class="act">One</section>');
  // The folder `shots` is dropped from the address and the space is encoded.
  expect(first).toContain('src="a%20b.png"');
  expect(first).toContain('&lt;b&gt;&quot;Hi&quot;&lt;/b&gt;');
  // The act's heading is left out when the frame before belongs to the same act.
  expect(storyboardFrame(frame, 'f2', { actBefore: 'One' })).not.toContain('section');
});
