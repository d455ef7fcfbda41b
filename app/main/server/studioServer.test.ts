import { mkdtemp, rm, symlink, writeFile } from 'node:fs/promises';
import { request as sendRequest, type IncomingHttpHeaders } from 'node:http';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { afterAll, beforeAll, expect, test } from 'vitest';
import { createTabSessions } from './tabSessions.ts';
import { frameTokenAdmits } from './frameToken.ts';
import { createReadKey } from './readKey.ts';
import { createServedFiles } from './servedFiles.ts';
import { createStudioServer, type StudioServer } from './studioServer.ts';

const token = 'a'.repeat(43);
const windowOrigin = 'http://studio.localhost';
let folder: string;
let server: StudioServer;

/**
 * Shared with the server, so a test can mint a code or take a key here directly while the server
 * opens the same link over HTTP.
 */
const tabs = createTabSessions();
const files = createServedFiles();

interface Asked {
  method?: string;
  path?: string;
  headers?: Record<string, string>;
}

function ask({ method = 'GET', path = '/', headers = {} }: Asked) {
  return new Promise<{ status: number; text: string; headers: IncomingHttpHeaders }>((settle, fail) => {
    // Node's own client sends the path and headers as given. `fetch` would first resolve `/../` in
    // the address, and the path tricks below would never reach the server.
    const sent = sendRequest({ port: server.port, host: '127.0.0.1', method, path, headers }, (answer) => {
      let text = '';
      answer.setEncoding('utf8').on('data', (part: string) => (text += part));
      answer.on('end', () => settle({ status: answer.statusCode!, text, headers: answer.headers }));
    });
    sent.on('error', fail).end();
  });
}

beforeAll(async () => {
  folder = await mkdtemp(join(tmpdir(), 'vantora-server-'));
  await writeFile(join(folder, 'film.txt'), '0123456789');
  await writeFile(join(folder, 'empty.txt'), '');
  // Leads out of the project. Opening it must fail inside `serveProjectFile`, which then yields
  // undefined, and the route turns that into a 404.
  await symlink('/etc/hostname', join(folder, 'away.txt'));
  server = createStudioServer({
    portFile: join(folder, 'port'),
    windowOrigin,
    readKey: createReadKey(),
    tabs,
    admitsWindow: ({ headers }) => headers.host === 'studio.localhost' && headers.cookie === 'launch=1',
    keep: writeFile,
    // Other ids get a folder as well, so a refusal for "other" comes from comparing folders and
    // not from an unknown id.
    folderOf: async (id) => (id === 'demo' ? folder : `/elsewhere/${id}`),
  });
  // Asked only when neither window, key nor session gave the right. Just "demo" has a token, so
  // the same token under "other" admits nobody.
  server.admit((request) => frameTokenAdmits(request, async (id) => (id === 'demo' ? token : undefined)));
  server.slot('projectApi', (routes) => {
    routes.post('/api/projects/:id', (context) => context.text('changed'));
    routes.get('/api/projects/:id/files/:name', async (context) => {
      const served = await files.serveProjectFile(context.req.raw, folder, context.req.param('name'));
      return served ?? context.notFound();
    });
    // Stands last because the first matching route answers; before the file route it would swallow
    // the reads of files.
    routes.get('*', (context) => context.text('a project'));
  });
  // `server.port` throws until the server listens, so `ask` works only after this.
  await server.start();
});
afterAll(async () => {
  await server.stop();
  await rm(folder, { recursive: true });
});

/**
 * `admitsWindow` wants both; rows below replace or add one header after the spread to break a
 * single condition.
 */
const windowHeaders = { host: 'studio.localhost', cookie: 'launch=1' };

test.each<Asked & { why: string; status: number }>([
  { why: 'a window reads', headers: windowHeaders, status: 200 },
  {
    why: 'a window changes',
    method: 'POST',
    path: '/api/projects/demo',
    headers: { ...windowHeaders, origin: windowOrigin },
    status: 200,
  },
  { why: 'a plain client gets nothing', status: 403 },
  { why: 'the name alone proves nothing', headers: { host: 'studio.localhost' }, status: 403 },
  { why: 'a foreign name that points here', headers: { ...windowHeaders, host: 'evil.example' }, status: 403 },
  { why: 'a foreign page with the cookie', headers: { ...windowHeaders, origin: 'https://evil.example' }, status: 403 },
  { why: 'a sealed frame with the cookie', headers: { ...windowHeaders, origin: 'null' }, status: 403 },
  {
    why: 'a picture tag on another local server',
    headers: { ...windowHeaders, 'sec-fetch-site': 'same-site' },
    status: 403,
  },
  {
    why: 'a sealed frame with its token',
    path: `/api/projects/demo/preview/~${token}/`,
    headers: { host: 'studio.localhost', origin: 'null' },
    status: 200,
  },
  { why: 'another project with that token', path: `/api/projects/other/preview/~${token}/`, status: 403 },
  { why: 'a way out of the token’s folder', path: `/api/projects/demo/preview/~${token}/../../x`, status: 403 },
  {
    why: 'a change from a foreign page',
    method: 'POST',
    path: '/api/projects/demo',
    headers: { ...windowHeaders, origin: 'https://evil.example' },
    status: 403,
  },
  { why: 'a change with a frame’s token', method: 'POST', path: `/api/projects/demo/preview/~${token}`, status: 403 },
  { why: 'a page host that nobody knows', headers: { host: 'guess.page.localhost' }, status: 404 },
])('$why: $status', async ({ status, ...asked }) => {
  expect((await ask(asked)).status).toBe(status);
});

test('the main process asks with its key; one letter less is none', async () => {
  const [[name, key]] = Object.entries(server.headers) as [[string, string]];
  expect((await ask({ headers: { [name]: key } })).status).toBe(200);
  expect((await ask({ headers: { [name]: key.slice(1) } })).status).toBe(403);
  expect((await ask({ headers: { cookie: `vna-read-${server.port + 1}=${key}` } })).status).toBe(403);
});

test('a link opens one project for one browser, and only the page that has the key may change it', async () => {
  const code = tabs.mintLinkCode({ projectPath: folder });
  const opened = await ask({ path: `/?code=${code}` });
  // Keeps the `name=value` pair and drops attributes such as `Path`, as a browser does when it
  // sends the cookie back.
  const cookie = opened.headers['set-cookie']![0]!.split(';')[0]!;
  expect((await ask({ path: `/?code=${code}` })).status, 'a second browser').toBe(403);

  const read = (id: string) => ask({ path: `/api/projects/${id}/x`, headers: { cookie } });
  expect([(await read('demo')).status, (await read('other')).status]).toEqual([200, 403]);
  // Each reaches past "demo" once read as the routes read it: `%61` is "a", and `demo%32` is the
  // project "demo2". `/api/projects` names no project at all, which a session bound to one is
  // refused too.
  const tricks = [
    '/%61pi/projects/other/x',
    '/api/projects/demo/../other/x',
    '/api/projects/demo%32/x',
    '/api/projects',
    '/posters/other',
  ];
  for (const path of tricks) expect((await ask({ path, headers: { cookie } })).status, path).toBe(403);

  const taken = new Request(server.baseUrl, { headers: { cookie } });
  // Must come before the successful call: a failed try leaves the link in place, while a
  // successful one deletes it.
  expect(tabs.takeKey(code, new Request(server.baseUrl), server.port), 'without the cookie').toBeUndefined();
  const authorization = `Bearer ${tabs.takeKey(code, taken, server.port)}`;
  const change = (headers: Record<string, string>, id = 'demo') =>
    ask({ method: 'POST', path: `/api/projects/${id}`, headers });
  // A POST ignores the cookie's sessions and counts only the key's, so the cookie alone gets 403.
  // The key passes for "demo", and fails for "other" because the folders differ.
  expect([
    (await change({ cookie })).status,
    (await change({ authorization })).status,
    (await change({ authorization }, 'other')).status,
  ]).toEqual([403, 200, 403]);
});

// The file has ten bytes, 0 to 9. `8-99` is cut to 8-9 and gives "89", `-50` gives the whole file
// but still as 206, and `10-` starts past the end. Two ranges at once are answered with the whole
// file and 200. An empty file has no byte 0, so even `0-` gets 416.
test.each([
  { range: undefined, status: 200, text: '0123456789' },
  { range: 'bytes=2-4', status: 206, text: '234' },
  { range: 'bytes=-3', status: 206, text: '789' },
  { range: 'bytes=-50', status: 206, text: '0123456789' },
  { range: 'bytes=8-99', status: 206, text: '89' },
  { range: 'bytes=-0', status: 416, text: '' },
  { range: 'bytes=10-', status: 416, text: '' },
  { range: 'bytes=5-2', status: 416, text: '' },
  { range: 'bytes=0-1,4-5', status: 200, text: '0123456789' },
  { range: 'bytes=0-', name: 'empty.txt', status: 416, text: '' },
  { range: undefined, name: 'empty.txt', status: 200, text: '' },
  { range: undefined, name: 'away.txt', status: 404, text: 'not found' },
])('$range of $name: $status', async ({ range, name = 'film.txt', status, text }) => {
  // Leaves the header out when there is no range; Node refuses a header whose value is undefined.
  const headers = { ...windowHeaders, ...(range && { range }) };
  expect(await ask({ path: `/api/projects/demo/files/${name}`, headers })).toMatchObject({ status, text });
});
