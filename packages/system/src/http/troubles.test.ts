import { once } from 'node:events';
import { type RequestListener, createServer } from 'node:http';
import type { AddressInfo } from 'node:net';
import { brotliCompressSync } from 'node:zlib';

import { Agent, fetch } from 'undici';
import { expect, onTestFinished, test, vi } from 'vitest';

import { decodeBrotliPrefix, refuseBrotli } from './brotli.ts';
import { type LookupFacts, dohRetry } from './dohRetry.ts';

async function serve(answer: RequestListener): Promise<number> {
  const server = createServer(answer);
  await once(server.listen(0, '127.0.0.1'), 'listening');
  onTestFinished(() => server.close().closeAllConnections());
  return (server.address() as AddressInfo).port;
}

test('where Brotli is refused it is neither offered nor taken; of a bomb only the start is unpacked', async () => {
  const port = await serve(({ url, headers }, answer) => {
    answer.writeHead(200, url === '/packed' ? { 'content-encoding': 'gzip, BR' } : {}).end(headers['accept-encoding']);
  });
  const dispatcher = new Agent().compose(refuseBrotli);
  const ask = async (path: string, accepted: string) =>
    (await fetch(`http://127.0.0.1:${port}${path}`, { dispatcher, headers: { 'Accept-Encoding': accepted } })).text();
  expect([await ask('/', 'br'), await ask('/', 'gzip, br;q=0.9, deflate')]).toEqual(['identity', 'gzip, deflate']);
  await expect(ask('/packed', 'gzip')).rejects.toMatchObject({
    cause: { message: expect.stringContaining('sent Brotli') },
  });

  const bomb = brotliCompressSync('ab'.repeat(500_000));
  const starts = await Promise.all([0, 3, 2e6].map((limit) => decodeBrotliPrefix(bomb, limit)));
  expect(starts.map(({ length }) => length)).toEqual([0, 3, 1e6]);
});

test('a name that the system cannot find is looked up over HTTPS, but only one of the app’s own', async () => {
  vi.stubEnv('NO_PROXY', '*');
  onTestFinished(() => void vi.unstubAllEnvs());
  const port = await serve(({ url, headers }, answer) =>
    answer.end(url!.startsWith('/dns') ? '{"Answer":[{"data":"alias.test."},{"data":"127.0.0.1"}]}' : headers.host),
  );
  const settings = { service: `http://127.0.0.1:${port}/dns`, ownHosts: ['api.invalid'] };
  const retry = async (host: string, facts: LookupFacts) => [
    await (await dohRetry(new URL(`http://${host}:${port}/`), {}, facts, settings))?.text(),
    facts.dohAddress,
  ];
  expect(await retry('api.invalid', { code: 'ENOTFOUND' })).toEqual([`api.invalid:${port}`, undefined]);
  expect(await retry('api.invalid', { code: 'ECONNREFUSED', address: '127.0.0.1' })).toEqual([
    undefined,
    'same_as_doh',
  ]);
  expect(await retry('other.invalid', { code: 'ENOTFOUND' })).toEqual([undefined, undefined]);
});
