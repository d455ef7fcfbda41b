/*
 * Tries the fallbacks of the HTTP layer against throwaway servers on the loopback address:
 * refusing Brotli, looking a name up over HTTPS, repeating an unreachable request elsewhere, and
 * reading the certificate of whoever answers. The last test needs no server, as the proxy lookup
 * is handed in as a function. Servers that `serve` starts close when their test ends, and tests
 * that change shared state, such as an environment variable or the fallback of `request`, restore
 * it the same way.
 */
import { X509Certificate, generateKeyPairSync, sign } from 'node:crypto';
import { once } from 'node:events';
import { type RequestListener, createServer } from 'node:http';
import { createServer as createSecureServer } from 'node:https';
import type { AddressInfo } from 'node:net';
import { brotliCompressSync } from 'node:zlib';

import { Agent, fetch } from 'undici';
import { beforeEach, expect, onTestFinished, test, vi } from 'vitest';

import { liftTimeLimits } from '../lifecycle/timeLimits.testkit.ts';
import { decodeBrotliPrefix, refuseBrotli } from './brotli.ts';
import { type LookupFacts, dohRetry } from './dohRetry.ts';
import { request, whenUnreachable } from './request.ts';
import { peerOf } from './peerOf.ts';
import { proxyEnvironment } from './proxyEnvironment.ts';

// The lift undoes itself when a test finishes, so it has to be made anew for the next one.
beforeEach(() => liftTimeLimits());

async function serve(answer: RequestListener): Promise<number> {
  const server = createServer(answer);
  await once(server.listen(0, '127.0.0.1'), 'listening');
  // `close` alone would leave connections open that the client keeps for reuse.
  onTestFinished(() => server.close().closeAllConnections());
  return (server.address() as AddressInfo).port;
}

test('where Brotli is refused it is neither offered nor taken; of a bomb only the start is unpacked', async () => {
  const port = await serve(({ url, headers }, answer) => {
    // The body echoes the encodings that reached the server. `/packed` only claims Brotli, in
    // capitals and second in a list, so the refusal has to come from the header.
    answer.writeHead(200, url === '/packed' ? { 'content-encoding': 'gzip, BR' } : {}).end(headers['accept-encoding']);
  });
  const dispatcher = new Agent().compose(refuseBrotli);
  const ask = async (path: string, accepted: string) =>
    (await fetch(`http://127.0.0.1:${port}${path}`, { dispatcher, headers: { 'Accept-Encoding': accepted } })).text();
  // With `br` alone nothing would be left to offer, hence `identity`; in a longer list it goes
  // together with its weight.
  expect([await ask('/', 'br'), await ask('/', 'gzip, br;q=0.9, deflate')]).toEqual(['identity', 'gzip, deflate']);
  await expect(ask('/packed', 'gzip')).rejects.toMatchObject({
    cause: { message: expect.stringContaining('sent Brotli') },
  });

  // A million bytes once unpacked, so a limit of two million gives back the whole.
  const bomb = brotliCompressSync('ab'.repeat(500_000));
  const starts = await Promise.all([0, 3, 2e6].map((limit) => decodeBrotliPrefix(bomb, limit)));
  expect(starts.map(({ length }) => length)).toEqual([0, 3, 1e6]);
});

test('a name that the system cannot find is looked up over HTTPS, but only one of the app’s own', async () => {
  vi.stubEnv('NO_PROXY', '*');
  onTestFinished(() => void vi.unstubAllEnvs());
  // One server plays both parts. Under `/dns` it names an alias before the address, which must be
  // skipped; elsewhere it echoes the host header, which shows that the name was kept.
  const port = await serve(({ url, headers }, answer) =>
    answer.end(url!.startsWith('/dns') ? '{"Answer":[{"data":"alias.test."},{"data":"127.0.0.1"}]}' : headers.host),
  );
  const settings = { service: `http://127.0.0.1:${port}/dns`, ownHosts: ['api.invalid'] };
  // The facts are read after the retry is awaited, because `dohRetry` writes its finding into
  // them.
  const retry = async (host: string, facts: LookupFacts) => [
    await (await dohRetry(new URL(`http://${host}:${port}/`), {}, facts, settings))?.text(),
    facts.dohAddress,
  ];
  expect(await retry('api.invalid', { code: 'ENOTFOUND' })).toEqual([`api.invalid:${port}`, undefined]);
  // The lookup yields the very address that has just refused, so nothing is asked again and the
  // facts say why.
  expect(await retry('api.invalid', { code: 'ECONNREFUSED', address: '127.0.0.1' })).toEqual([
    undefined,
    'same_as_doh',
  ]);
  expect(await retry('other.invalid', { code: 'ENOTFOUND' })).toEqual([undefined, undefined]);
});

test('a request that reaches nobody is made once more where the app says', async () => {
  const port = await serve((_request, answer) => answer.end('found'));
  whenUnreachable(async (address, { method }, code) =>
    code === 'ECONNREFUSED' ? fetch(`http://127.0.0.1:${port}${address.pathname}`, { method }) : undefined,
  );
  // The fallback outlives the test unless one that answers nothing takes its place.
  onTestFinished(() => whenUnreachable(async () => undefined));
  expect(await (await request('http://127.0.0.1:2/film')).text()).toBe('found');
});

test('whoever answers for a host is told with its clock, though nobody trusts its certificate', async () => {
  const server = createSecureServer(selfSigned('Tapping Inc'), (_request, answer) => {
    answer.setHeader('date', 'Mon, 01 Jan 2001 00:00:00 GMT').end();
  });
  await once(server.listen(0, '127.0.0.1'), 'listening');
  const { port } = server.address() as AddressInfo;
  const facts = { issuer: 'Tapping Inc', serverDate: Date.UTC(2001, 0), validTo: Date.UTC(2002, 0) };
  expect(await peerOf('127.0.0.1', port)).toEqual(facts);
  // Only after this event is the port surely deaf; the next look then has to end in nothing
  // instead of an error.
  await once(server.close(), 'close');
  expect(await peerOf('127.0.0.1', port)).toBeUndefined();
});

test('agents get the system’s proxy once it is known, and never for this computer', async () => {
  // The first four letters give each proxy a target of its own, `sock.test` and `http.test`, so
  // what is found for one is not taken for the other.
  const through = (proxy: string) => proxyEnvironment({}, `https://${proxy.slice(0, 4)}.test`, async () => proxy);
  const [socks, http] = ['socks5://proxy:1080', 'http://proxy:3128'];
  // The first call cannot wait for the lookup and answers with nothing; the poll below asks until
  // the result is there.
  expect([through(socks), through(http)]).toEqual([{}, {}]);
  await expect.poll(() => through(http)).toMatchObject({ HTTPS_PROXY: http, no_proxy: 'localhost,127.0.0.1,::1' });
  expect(through(socks)).toEqual({});
  // Same target as above, whose proxy is known by now, yet the given one wins. Both lists are
  // merged, lower case first, without the gap and the second `b`.
  const own = proxyEnvironment({ HTTPS_PROXY: 'own:1', NO_PROXY: 'a,,b', no_proxy: 'b' }, 'https://http.test');
  expect(own).toMatchObject({ HTTPS_PROXY: 'own:1', NO_PROXY: 'b,a,localhost,127.0.0.1,::1' });
});

/** A key and the least that counts as a certificate for it, in DER: tag, length, content. */
function selfSigned(organisation: string) {
  // From 128 bytes on, 0x81 announces one length byte, so content must stay below 256. The whole
  // certificate holds 211 here, and the organisation counts twice in it.
  const der = (tag: number, ...parts: (Uint8Array | string)[]) => {
    const body = Buffer.concat(parts.map((part) => Buffer.from(part)));
    return Buffer.concat([Buffer.of(tag, ...(body.length < 128 ? [] : [0x81]), body.length), body]);
  };
  const { publicKey, privateKey } = generateKeyPairSync('ed25519');
  const ed25519 = der(0x30, der(6, Buffer.of(43, 101, 112)));
  const name = der(0x30, der(0x31, der(0x30, der(6, Buffer.of(85, 4, 10)), der(12, organisation))));
  const validity = der(0x30, der(23, '000101000000Z'), der(23, '020101000000Z'));
  const key = publicKey.export({ type: 'spki', format: 'der' });
  // X.509 fixes this order: serial number, algorithm, issuer, validity, subject, key. The same
  // name on both sides makes it self-issued.
  const signed = der(0x30, der(2, Buffer.of(1)), ed25519, name, validity, name, key);
  // The signature covers exactly the bytes of `signed`. Ed25519 does its own hashing, hence no
  // digest name.
  const certificate = der(0x30, signed, ed25519, der(3, Buffer.of(0), sign(null, signed, privateKey)));
  return { key: privateKey.export({ type: 'pkcs8', format: 'pem' }), cert: String(new X509Certificate(certificate)) };
}
