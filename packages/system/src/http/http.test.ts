/*
 * Tests the HTTP helpers against one real server on the loopback address, which also plays the
 * proxy and answers by path and method: silence, half an answer, a check of an upload's size, or
 * 1000 times `x`. `proxied` collects what came by way of the proxy. Neither it nor `folder` is
 * emptied between tests, so the order of the tests counts. Proxy rules and the readers of system
 * settings are tested as plain functions, without the server.
 */
import { existsSync, mkdtempSync, readFileSync, readdirSync, rmSync, writeFileSync } from 'node:fs';
import { type Server, createServer } from 'node:http';
import { type AddressInfo, type Socket, connect } from 'node:net';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { setFlagsFromString } from 'node:v8';
import { runInNewContext } from 'node:vm';

import { afterAll, afterEach, beforeAll, expect, test, vi } from 'vitest';

import { contentHash } from '../files/contentVersion.ts';
import { download } from './download.ts';
import { fromGnome, fromRegistry, fromScutil, proxyFor } from './proxySettings.ts';
import { readBody, request } from './request.ts';
import { upload } from './upload.ts';

const folder = mkdtempSync(join(tmpdir(), 'http-'));
const proxied: string[] = [];
let server: Server;
let base: string;

beforeAll(async () => {
  server = createServer((asked, answer) => {
    if (asked.url?.startsWith('http://')) proxied.push(asked.url);
    if (asked.url === '/never') return;
    if (asked.url === '/half') return void answer.write('x');
    if (asked.method === 'PUT') {
      let size = 0;
      asked.on('data', (chunk: Buffer) => (size += chunk.length));
      // 201 says that as many bytes came as `content-length` announced, which the upload test
      // relies on.
      asked.on('end', () => answer.writeHead(size === Number(asked.headers['content-length']) ? 201 : 400).end());
    } else answer.end('x'.repeat(1000));
  });
  // The same server plays the proxy: whatever is asked for through it, it answers itself.
  server.on('connect', (asked, client: Socket) => {
    proxied.push(asked.url!);
    // The tunnel leads back to this server whatever host was named, so `far.invalid` need not
    // exist. 200 is written once the inner connection stands.
    const itself = connect((server.address() as AddressInfo).port, '127.0.0.1', () =>
      client.write('HTTP/1.1 200 OK\r\n\r\n'),
    );
    itself.pipe(client).pipe(itself);
    itself.on('error', () => client.destroy());
    client.on('error', () => itself.destroy());
  });
  await new Promise<void>((listening) => server.listen(0, '127.0.0.1', listening));
  base = `http://127.0.0.1:${(server.address() as AddressInfo).port}`;
});
afterEach(() => vi.unstubAllEnvs());
afterAll(() => {
  // `/never` and `/half` leave connections open, which `close` alone would wait for.
  server.closeAllConnections();
  server.close();
  rmSync(folder, { recursive: true });
});

test.each(['127.0.0.1', 'localhost', '[::ffff:127.0.0.1]', '[::1]'])(
  'an address that a stranger wrote does not reach %s',
  async (host) => {
    const { port } = new URL(base);
    await expect(request(`http://${host}:${port}/page`, { publicOnly: true })).rejects.toThrow('no public address');
  },
);

test('a living proxy gets the request, a dead one is left out, this computer needs none', async () => {
  vi.stubEnv('HTTP_PROXY', base);
  // The lower-case name is read first; empty, it lets `HTTP_PROXY` through and hides a value from
  // outside.
  vi.stubEnv('http_proxy', '');
  expect((await request('http://far.invalid/page')).status).toBe(200);
  await request(`${base}/page`);
  expect(proxied).toEqual([expect.stringContaining('far.invalid')]);
  vi.stubEnv('HTTP_PROXY', 'http://127.0.0.1:9');
  // An address that counts as far away, leads here all the same, and is asked of no name server.
  const far = base.replace('127.0.0.1', '0.0.0.0');
  expect([(await request(far)).status, proxied.length]).toEqual([200, 1]);
  await expect(request('http://127.0.0.1:2/page')).rejects.toMatchObject({ reason: 'offline' });
});

test('limits of time and size hold, and who calls a request off hears his own reason', async () => {
  await expect(request(`${base}/never`, { timeoutMs: 50 })).rejects.toMatchObject({ reason: 'timeout' });
  // The reason comes back as it was given, a bare string, so `toBe` fits.
  await expect(request(`${base}/never`, { signal: AbortSignal.abort('mine') })).rejects.toBe('mine');
  // The body has 1000 bytes: a limit of 999 is one too few, 1000 just enough.
  await expect(readBody(await request(base), 999)).rejects.toMatchObject({ reason: 'too-large' });
  expect(await readBody(await request(base), 1000)).toHaveLength(1000);
});

test('a limit of time outlasts the collection of garbage', async () => {
  setFlagsFromString('--expose-gc');
  const reading = request(`${base}/half`, { timeoutMs: 500 }).then((answer) => {
    // The flag affects contexts made after it, hence the new one. The collection runs while
    // `/half` still owes the rest of its body; a limit that had been collected would leave the
    // reading hanging.
    setImmediate(runInNewContext('gc') as () => void);
    return readBody(answer, 1000);
  });
  await expect(reading).rejects.toMatchObject({ reason: 'timeout' });
});

test('a download is there whole with the right content, or not at all', async () => {
  const file = join(folder, 'model.bin');
  await expect(download(base, file, { maxBytes: 10 })).rejects.toMatchObject({ reason: 'too-large' });
  await expect(download(base, file, { maxBytes: 5000, sha256: contentHash('y') })).rejects.toThrow('another file');
  // The empty folder shows that the temporary files are gone too. This holds only while no earlier
  // test writes there.
  expect([existsSync(file), readdirSync(folder)]).toEqual([false, []]);
  await download(base, file, { maxBytes: 5000, sha256: contentHash('x'.repeat(1000)) });
  expect(readFileSync(file)).toHaveLength(1000);
});

test('an upload tells its progress slice by slice, of bytes as of a file', async () => {
  const file = join(folder, 'film.mp4');
  writeFileSync(file, new Uint8Array(700_000));
  // The file is 100,000 bytes longer than `size`, so only the announced part may be sent: 262,144
  // + 262,144 + 75,712 = 600,000.
  for (const content of [new Uint8Array(600_000), { file, size: 600_000 }]) {
    const seen: number[] = [];
    expect(await upload(base, content, { onProgress: (bytes) => seen.push(bytes) })).toBe(201);
    expect(seen).toEqual([262_144, 524_288, 600_000]);
  }
});

const settings = {
  http: 'http://a:1',
  https: 'http://b:2',
  direct: ['example.com', '*.local', '10.*', 'port.org:8080', '<local>'],
};
// `port.org` without a port counts as 80, not 8080, so it takes the proxy. `notexample.com` lacks
// the dot before `example.com`. `[::1]` is direct without any entry.
test.each([
  ['https://other.com', 'http://b:2'],
  ['http://other.com', 'http://a:1'],
  ['https://www.example.com', undefined],
  ['https://notexample.com', 'http://b:2'],
  ['http://printer.local', undefined],
  ['http://10.1.2.3', undefined],
  ['http://port.org:8080', undefined],
  ['http://port.org', 'http://a:1'],
  ['http://intranet', undefined],
  ['http://[::1]:80', undefined],
])('%s goes through %s', (address, proxy) => {
  expect(proxyFor(new URL(address), settings)).toBe(proxy);
});

test('the three systems’ own settings are read alike', () => {
  const mac = fromScutil(`<dictionary> {
  ExceptionsList : <array> {
    0 : *.local
  }
  HTTPEnable : 0
  HTTPSEnable : 1
  HTTPSPort : 3128
  HTTPSProxy : proxy.org
}`);
  const windows = fromRegistry(`
    ProxyEnable    REG_DWORD    0x1
    ProxyServer    REG_SZ    https=proxy.org:3128
    ProxyOverride    REG_SZ    *.local`);
  // An empty host in quotes counts as no proxy, so neither HTTP nor SOCKS shows up in the result.
  const gnome = fromGnome(`org.gnome.system.proxy mode 'manual'
org.gnome.system.proxy ignore-hosts ['*.local']
org.gnome.system.proxy.http host ''
org.gnome.system.proxy.https host 'proxy.org'
org.gnome.system.proxy.https port 3128
org.gnome.system.proxy.socks host ''`);
  const expected = { https: 'http://proxy.org:3128', direct: ['*.local'] };
  for (const read of [mac, windows, gnome]) expect(JSON.parse(JSON.stringify(read))).toEqual(expected);
});
