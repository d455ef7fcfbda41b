/*
 * Drives the project routes against a real folder on disk, with a real history and real writes,
 * and judges them by the files and step labels they leave behind. A fresh project with two pages,
 * a picture and a note is laid out before each test and removed after it. Requests mostly go
 * straight into the Hono app through `ask`; one group goes through an HTTP server, to cover bodies
 * that arrive in chunks. Undo is called on the history itself, which the routes share.
 */
import {
  existsSync,
  mkdirSync,
  mkdtempSync,
  readFileSync,
  readdirSync,
  rmSync,
  symlinkSync,
  writeFileSync,
} from 'node:fs';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { createAdaptorServer } from '@hono/node-server';
import type { Hono } from 'hono';
import { request as sendRequest } from 'node:http';
import type { AddressInfo } from 'node:net';
import { afterEach, beforeEach, expect, onTestFinished, test } from 'vitest';
import { createProjectWrites, type ProjectWrites } from '../files/projectWrites.ts';
import { createSignatures } from '../files/signature.ts';
import { openFileHistory, type FileHistory } from '../history/fileHistory.ts';
import { PERSON } from '../history/steps.ts';
import { createFrameTokens } from '../preview/frameTokens.ts';
import { installFileRoutes } from './fileRoutes.ts';
import { installGsapRoutes } from './gsapRoutes.ts';
import { installMutationRoutes } from './mutationRoutes.ts';
import type { StudioParts } from './parts.ts';
import { createProjectRoutes } from './projectRoutes.ts';
import { installWriteRoutes } from './writeRoutes.ts';

/**
 * Set anew by `beforeEach`. `base` is the parent of the project folder `dir`, so a test can see
 * whether anything was touched outside the project.
 */
let base: string;
let dir: string;
let history: FileHistory;
let routes: Hono;
let writes: ProjectWrites;

const put = (path: string, content: string) => writeFileSync(join(dir, path), content);
/**
 * Answers null for a missing file, so that one comparison can cover both a text and an absence.
 */
const read = (path: string) => (existsSync(join(dir, path)) ? readFileSync(join(dir, path), 'utf8') : null);
const labels = () => history.list().map(({ label }) => label);

async function ask(method: string, path: string, body?: unknown, token?: string) {
  const isForm = body instanceof FormData;
  // A form gets no content type here: the runtime has to add it, along with the boundary that
  // separates the parts.
  const answer = await routes.request(`/projects/film/${path}`, {
    method,
    headers: {
      ...(body !== undefined && !isForm && { 'content-type': 'application/json' }),
      ...(token && { 'X-Vantora-Write-Token': token }),
    },
    ...(body !== undefined && { body: isForm ? body : JSON.stringify(body) }),
  });
  return { status: answer.status, body: (await answer.json()) as Record<string, unknown> };
}

beforeEach(async () => {
  base = mkdtempSync(join(tmpdir(), 'routes-'));
  dir = join(base, 'film');
  mkdirSync(join(dir, 'scenes'), { recursive: true });
  mkdirSync(join(dir, 'assets'));
  writeFileSync(join(base, 'secret'), 'secret');
  // The picture is named once with `%20` and once with a plain space, so that a rename has to keep
  // each spelling as it was.
  put(
    'index.html',
    '<p id="a">one</p><img src="assets/old%20boat.png"><style>p{background:url(\'assets/old boat.png\')}</style>',
  );
  // `old boat.png.txt` is a decoy that merely begins like the picture's name, and `?v=2` has to
  // survive a rename.
  put('scenes/end.html', '<img src="../assets/old boat.png?v=2"><img src="assets/old boat.png.txt"><p id="b">two</p>');
  put('assets/old boat.png', 'picture');
  put('notes.txt', 'notes');
  // The histories lie beside the project, not in it, so they do not turn up among its files.
  history = await openFileHistory({ project: dir, root: join(base, 'histories'), onError() {} });
  // Hands the routes the same history that the tests read and undo.
  writes = createProjectWrites({ historyOf: async () => history });
  const parts: StudioParts = {
    listProjects: async () => [],
    findProject: async (id) => (id === 'film' ? { id, dir } : undefined),
    writes,
    serveFile: async () => undefined,
    onError() {},
  };
  // These routes come first because they also set the error handler and the middleware; Hono runs
  // middleware in the order of registration, so it has to stand before the handlers it wraps.
  routes = createProjectRoutes({ ...parts, signatureOf: createSignatures(), tokens: createFrameTokens() });
  for (const install of [installWriteRoutes, installFileRoutes, installMutationRoutes, installGsapRoutes])
    install(routes, parts);
});
afterEach(async () => {
  // The history is closed before its folder is deleted from under it.
  await history.close();
  rmSync(base, { recursive: true });
});

test.each([
  ['..%2Fsecret', 403, 'outside_project'],
  ['out/secret', 403, 'outside_project'],
  ['a%00b', 403, 'nul'],
  ['gone.txt', 404, 'dangling_symlink'],
  ['.vantora/history-id', 403, 'protected_path'],
  ['.GIT/hooks/pre-commit', 403, 'protected_path'],
])('%s is neither written nor deleted', async (path, status, why) => {
  // `out/secret` is spelled like a path inside the project, but the link leads to `base`, where
  // the secret lies.
  symlinkSync(base, join(dir, 'out'));
  symlinkSync(join(base, 'nothing'), join(dir, 'gone.txt'));
  const before = readdirSync(base);
  for (const method of ['POST', 'DELETE', 'PATCH'])
    expect(await ask(method, `files/${path}`, { newPath: 'x' })).toMatchObject({ status, body: { why } });
  // Here the path travels in JSON and not in the address, so it is decoded first: `a%00b` becomes
  // a name with a real NUL in it.
  const write = { label: 'x', files: [{ path: decodeURIComponent(path), before: null, after: 'x' }] };
  expect(await ask('POST', 'write', write)).toMatchObject({ status, body: { why } });
  // The unchanged listing shows that nothing was made or removed beside the project, even through
  // the link.
  expect([readdirSync(base), readFileSync(join(base, 'secret'), 'utf8')]).toEqual([before, 'secret']);
});

test('a write is one step, or nothing; sent again it answers as before', async () => {
  const [index, end] = [read('index.html')!, read('scenes/end.html')!];
  const file = (path: string, before: string | null, after: string) => ({ path, before, after });
  const good = {
    label: 'Both',
    files: [file('index.html', index, 'new index'), file('scenes/end.html', end, 'new end')],
  };
  // The token marks this write, so the repeat below gets the very same answer, `entryId` included,
  // although the `before` texts no longer fit.
  const first = await ask('POST', 'write', good, 'token');
  expect(first).toMatchObject({ status: 200, body: { ok: true, entryId: expect.any(String) } });
  expect(await ask('POST', 'write', good, 'token')).toEqual(first);
  // Without the token the texts are there already, which is what was wanted.
  expect(await ask('POST', 'write', good)).toMatchObject({ status: 200, body: { ok: true, entryId: null } });

  // The first file would pass and the second is out of date, since `index.html` now holds `new
  // index`. The 409 names the stale file and its present text, and `notes.txt` must stay as it
  // was.
  const stale = { label: 'x', files: [file('notes.txt', 'notes', 'x'), file('index.html', index, 'x')] };
  expect(await ask('POST', 'write', stale)).toMatchObject({
    status: 409,
    body: { path: 'index.html', currentContent: 'new index' },
  });
  // `notes.txt` is a file, so nothing can be created below it. The change of `index.html` in the
  // same write must not remain either, and no step may be recorded.
  const failing = { label: 'x', files: [file('index.html', 'new index', 'x'), file('notes.txt/x', null, 'x')] };
  expect((await ask('POST', 'write', failing)).status).toBeGreaterThanOrEqual(400);
  expect([read('index.html'), read('notes.txt'), labels()]).toEqual(['new index', 'notes', ['Both']]);

  // Both files return with a single undo, because they were written as a single step.
  await history.step('undo', PERSON);
  expect([read('index.html'), read('scenes/end.html')]).toEqual([index, end]);
});

test.each([
  { method: 'DELETE', path: 'files/notes.txt', status: 200 },
  { method: 'PATCH', path: 'files/notes.txt', body: '{"newPath":"words.txt"}', status: 200 },
  { method: 'POST', path: 'files/new.txt', body: 'new', status: 201 },
  { method: 'POST', path: 'files/empty.txt', status: 201 },
  { method: 'PUT', path: 'file-mutations/write', body: '{}', status: 404 },
  { method: 'POST', path: 'duplicate-file', body: 'x'.repeat(64 * 1024 * 1024 + 1), status: 413 },
])('over the wire, without a length: $method $path answers $status', async ({ method, path, body, status }) => {
  // `overrideGlobalObjects: false` keeps the server adaptor from replacing the global `Request`
  // and `Response` for the other tests.
  const server = createAdaptorServer({ fetch: routes.fetch, overrideGlobalObjects: false });
  onTestFinished(() => void server.close());
  // Port 0 lets the system pick a free one, which is read back from the server's address.
  await new Promise<void>((ready) => server.listen(0, '127.0.0.1', ready));
  const { port } = server.address() as AddressInfo;
  const answered = new Promise((settle) => {
    const sent = sendRequest({ port, method, path: `/projects/film/${path}` }, (answer) => {
      answer.resume();
      settle(answer.statusCode);
    });
    // If the answer came first, a later error changes nothing, as a promise settles once. An error
    // without an answer becomes the result and fails the comparison.
    sent.on('error', settle); // a refused body is not read to its end
    // Writing before `end`, with no length set, makes Node send the body chunked. The largest case
    // is 64 MiB plus one byte, just over the limit, so the bytes have to be counted as they
    // arrive.
    if (body) sent.write(body); // in chunks
    sent.end();
  });
  expect(await answered).toBe(status);
});

test('a renamed picture is still shown by both pages, in every spelling, and undone in one step', async () => {
  const before = read('index.html');
  // The old name stands encoded in the address, while the new one is plain text in JSON.
  const answer = await ask('PATCH', 'files/assets/old%20boat.png', { newPath: 'pictures/new boat.png' });
  expect(answer.body).toMatchObject({ ok: true, updatedReferences: ['index.html', 'scenes/end.html'] });
  // The `src` keeps its `%20` and the style its plain space: each address is rewritten in the
  // spelling it had.
  expect(read('index.html')).toBe(
    '<p id="a">one</p><img src="pictures/new%20boat.png"><style>p{background:url(\'pictures/new boat.png\')}</style>',
  );
  // The query stays, and the decoy ending in `.png.txt` is left alone.
  expect(read('scenes/end.html')).toBe(
    '<img src="../pictures/new boat.png?v=2"><img src="assets/old boat.png.txt"><p id="b">two</p>',
  );
  expect(labels()).toEqual(['Rename old boat.png to new boat.png']);
  // One undo has to restore the texts and the file's name together, since the rename was recorded
  // as one step.
  await history.step('undo', PERSON);
  expect([read('index.html'), read('assets/old boat.png'), read('pictures/new boat.png')]).toEqual([
    before,
    'picture',
    null,
  ]);

  // The page itself moves up to the project's root, so its `../assets/` has to become `assets/` to
  // reach the same picture.
  await ask('PATCH', 'files/scenes/end.html', { newPath: 'end.html' });
  expect(read('end.html')).toContain('<img src="assets/old boat.png?v=2">');
});

test('a renamed folder takes the addresses in its own scenes along, and leaves nothing behind when undone', async () => {
  put('index.html', '<div data-composition-src="scenes/end.html"></div>');
  // Three ways to write an address: from the project's root, from the page's own folder, and
  // upwards out of it.
  put('scenes/end.html', '<img src="scenes/sun.png"><img src="sun.png"><img src="../assets/old boat.png">');
  put('scenes/sun.png', 'sun');
  await ask('PATCH', 'files/scenes', { newPath: 'parts' });
  // Just the address from the root names the folder and changes. The page and `sun.png` moved
  // together, and `parts` lies as deep as `scenes` did, so the other two still hold.
  expect(read('parts/end.html')).toBe('<img src="parts/sun.png"><img src="sun.png"><img src="../assets/old boat.png">');
  await history.step('undo', PERSON);
  expect([read('scenes/sun.png'), existsSync(join(dir, 'parts'))]).toEqual(['sun', false]);
});

test('a rename loses no edit that it has waited for, and no file whose name ends alike', async () => {
  const page = '<img src="image.png"><img src="Pasted image.png">';
  for (const name of ['image.png', 'Pasted image.png']) put(name, name);
  put('index.html', page);
  let renamed: Promise<unknown> | undefined;
  // Settles when the rename asks for its turn to write. Until then the edit below holds
  // `index.html`, so the two are sure to overlap.
  const waits = new Promise<void>((settle) => {
    const { change } = writes;
    // The routes were given this same object, so their call comes through here. `settle` runs
    // first, but `change` is called in the same turn, before the waiting edit can go on.
    writes.change = (...given) => (settle(), change(...given));
    // Calls the original `change`, so that the edit itself does not settle `waits`.
    void change(dir, { label: 'Edit' }, ['index.html'], async () => {
      renamed = ask('PATCH', 'files/image.png', { newPath: 'sun.png' });
      await waits;
      return { result: put('index.html', `${page} edited`) };
    });
  });
  await waits;
  await renamed;
  // ` edited` survives only if the rename reads the page after its wait; a text read earlier would
  // overwrite the edit. `Pasted image.png` ends in the old name and must stay.
  expect(read('index.html')).toBe('<img src="sun.png"><img src="Pasted image.png"> edited');
});

test('two uploads of one edit both arrive', async () => {
  for (const name of ['a.txt', 'b.txt']) {
    const form = new FormData();
    form.append('file', new File([name], name));
    // Both uploads carry the same token, so a token alone must not make the second one look like a
    // repeat of the first.
    await ask('POST', 'upload', form, 'token');
    expect(read(name)).toBe(name);
  }
});

test('uploads take free names, one step for all; what is no film is told', async () => {
  // With the plain name and `(2)` taken, the next upload gets `(3)`. The number goes before the
  // first dot, not before the last ending.
  put('assets/clip.final.txt', '1');
  put('assets/clip (2).final.txt', '2');
  const form = new FormData();
  form.append('a', new File(['3'], 'clip.final.txt'));
  form.append('b', new File(['x'], 'up..txt'));
  // The name promises a video and the content is plain text, so it is reported as invalid and does
  // not reach the disk.
  form.append('c', new File(['no film'], 'film.mp4'));
  form.append('d', new File(['ü'], 'Übung.txt'));
  const answer = await ask('POST', 'upload?dir=assets', form);
  expect(answer).toMatchObject({
    status: 201,
    body: { files: ['assets/clip (3).final.txt', 'assets/Übung.txt'], skipped: [], invalid: [{ name: 'film.mp4' }] },
  });
  expect([read('assets/clip (3).final.txt'), labels().at(-1), existsSync(join(dir, 'assets/film.mp4'))]).toEqual([
    '3',
    'Add 3 files',
    false,
  ]);
});

test('elements of several files change together or not at all', async () => {
  const patch = (id: string, value: string) => ({
    target: { id },
    operations: [{ type: 'text-content', property: '', value }],
  });
  const batches = (second: string) => ({
    batches: [
      { sourceFile: 'index.html', patches: [patch('a', 'eins')] },
      { sourceFile: 'scenes/end.html', patches: [patch(second, 'zwei')] },
    ],
  });
  // The first file has its element and the second has not. `durable: false` and the empty history
  // show that the match in `index.html` was not saved on its own.
  expect((await ask('POST', 'file-mutations/patch-element-batches', batches('missing'))).body).toMatchObject({
    durable: false,
    files: [{ matched: [true] }, { matched: [false] }],
  });
  expect(labels()).toEqual([]);
  expect((await ask('POST', 'file-mutations/patch-element-batches', batches('b'))).body).toMatchObject({
    durable: true,
  });
  // `<p id="a">eins</p>` is 10 + 4 + 4 = 18 characters, standing at the start of one page and at
  // the end of the other.
  expect([read('index.html')!.slice(0, 18), read('scenes/end.html')!.slice(-18), labels()]).toEqual([
    '<p id="a">eins</p>',
    '<p id="b">zwei</p>',
    ['Edit'],
  ]);
});

test('a deleted folder comes back byte for byte; a file that is there is never replaced', async () => {
  expect(await ask('DELETE', 'files/assets')).toMatchObject({ status: 200 });
  expect(existsSync(join(dir, 'assets'))).toBe(false);
  await history.step('undo', PERSON);
  expect(read('assets/old boat.png')).toBe('picture');
  // Creating and renaming both answer 409 when the name is taken, whereas duplicating looks for a
  // free name.
  expect(await ask('POST', 'files/notes.txt', 'x')).toMatchObject({ status: 409 });
  expect(await ask('PATCH', 'files/notes.txt', { newPath: 'index.html' })).toMatchObject({ status: 409 });
  expect((await ask('POST', 'duplicate-file', { path: 'notes.txt' })).body).toEqual({
    ok: true,
    path: 'notes (2).txt',
  });
});

test('a script that was laid out by hand changes only in what is asked, and can be put back', async () => {
  // The uneven spacing and the remark matter: results are compared with this text character by
  // character, so a script printed anew would fail.
  const page = (start: number, middle: string) => `<p id="a"></p><script>
    const tl=gsap.timeline( {paused:true} ) // mine
    tl.to( '#a',{ keyframes:{ '0%':{opacity:0}, ${middle}'100%':{opacity:1} },   duration:2 } , ${start} )</script>`;
  put('index.html', page(1, ''));
  // The id is taken from the route's own reading of the page, as a client would get it.
  const { animations } = (await ask('GET', 'gsap-animations/index.html')).body as { animations: { id: string }[] };
  const mutations = [
    { type: 'add-keyframe', animationId: animations[0]!.id, percentage: 50, properties: { opacity: 0.2 } },
    { type: 'shift-positions', targetSelector: '#a', delta: 1 },
  ];
  const { before, after } = (await ask('POST', 'gsap-mutations-batch/index.html', { mutations })).body;
  // The new keyframe lands between 0% and 100%, and the start moves from 1 to 1 + 1 = 2; all else
  // stays as typed.
  expect(read('index.html')).toBe(page(2, '"50%": { opacity: 0.2 }, '));
  // Puts `before` back if the page still equals `expected`. The second call finds the restored
  // page, which is no longer `after`, and reports a conflict.
  const rollBack = () => ask('POST', 'gsap-mutation-rollback/index.html', { expected: after, restore: before });
  expect([(await rollBack()).body.restored, (await rollBack()).body.conflict, read('index.html')]).toEqual([
    true,
    true,
    page(1, ''),
  ]);
});

test.each([
  ['utf8', { type: 'convert-to-keyframes', animationId: '#a-from-1' }, 'worked out as the film plays'],
  ['latin1', { type: 'delete', animationId: '#a-from-1' }, 'not saved as UTF-8'],
] as const)('a change of an animation that would lose something is refused: %s', async (encoding, mutation, why) => {
  // `x` comes from a function, so its value is unknown until the film plays, and fixed keyframes
  // could not stand for it.
  const script = 'const tl = gsap.timeline(); tl.from("#a", { x: () => far() });';
  // In latin1 the é is a single byte that is not valid UTF-8; decoding the page and saving it
  // again would lose it.
  const page = Buffer.from(`<p id="a">Café</p><script>${script}</script>`, encoding);
  writeFileSync(join(dir, 'index.html'), page);
  const answer = await ask('POST', 'gsap-mutations-batch/index.html', { mutations: [mutation] });
  expect([answer.status, answer.body.error]).toEqual([409, expect.stringContaining(why)]);
  expect(readFileSync(join(dir, 'index.html'))).toEqual(page);
});

test.each([
  [{ type: 'add', targetSelector: '#a', method: 'set', properties: { innerHTML: '<b>' } }, '0.properties.innerHTML'],
  [{ type: 'update-property', animationId: '#a-to-1', property: 'src', value: ' javascript:x' }, '0.value'],
])('a tween brings no markup and no code into the page: %j', async (mutation, at) => {
  // The answer names the exact place: the index in `mutations`, then the key. The page has no
  // script at all, so the value is refused whether or not the animation exists.
  const answer = await ask('POST', 'gsap-mutations-batch/index.html', { mutations: [mutation] });
  expect(answer).toEqual({ status: 400, body: { error: 'unsafe value', paths: [`mutations.${at}`] } });
});

test('a page of another encoding is not spoilt by an edit', async () => {
  // The edit concerns the second paragraph, but the file is saved as a whole, so the é in the
  // first would be lost.
  const page = Buffer.from('<p id="a">Café</p><p id="b">two</p>', 'latin1');
  writeFileSync(join(dir, 'index.html'), page);
  const operations = [{ type: 'text-content', property: '', value: 'three' }];
  const answer = await ask('POST', 'file-mutations/patch-element/index.html', { target: { id: 'b' }, operations });
  expect([answer.status, answer.body.error]).toEqual([409, expect.stringContaining('not saved as UTF-8')]);
  expect(readFileSync(join(dir, 'index.html'))).toEqual(page);
});
