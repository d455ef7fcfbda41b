/*
 * Runs the flag service against a real HTTP server on the loopback address, so that the request,
 * the kept answer and the flag values are tried together. The helper opens the server and a folder
 * once per test, and every launch shares the same answer file, so a later launch can find what an
 * earlier one kept. Flag values are state of the flags module, so each launch and the clean-up
 * empty them.
 */
import { createServer } from 'node:http';
import type { AddressInfo } from 'node:net';
import { mkdtemp, rm } from 'node:fs/promises';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { expect, onTestFinished, test, vi } from 'vitest';
import { startFlagService } from './flagService.ts';
import { flagNow, flagOn, takeFlagValues } from './flags.ts';

type Asked = { distinct_id: string; person_properties: { email: string } };
/**
 * Undefined makes the server reply with status 500, which counts as a failure; a promise that
 * never settles leaves the request open.
 */
type Answer = (asked: Asked) => object | undefined | Promise<object>;

async function openService(answer: Answer) {
  const asked: Asked[] = [];
  const service = { answer };
  const server = createServer(async (request, response) => {
    const chunks = await request.toArray();
    asked.push(JSON.parse(Buffer.concat(chunks as Buffer[]).toString()) as Asked);
    // Looked up on every request, so a test can exchange the answer between launches.
    const flags = await service.answer(asked.at(-1)!);
    response.statusCode = flags ? 200 : 500;
    response.end(JSON.stringify({ flags }));
  });
  await new Promise<void>((listening) => void server.listen(0, '127.0.0.1', listening));
  const folder = await mkdtemp(join(tmpdir(), 'flags-'));
  const stops: (() => void)[] = [];
  onTestFinished(async () => {
    for (const stop of stops) stop();
    takeFlagValues({});
    // A request that was never answered would otherwise hold its connection, and with it the
    // server, open.
    server.closeAllConnections();
    server.close();
    await rm(folder, { recursive: true, force: true, maxRetries: 5 }); // an answer may still be written
  });
  const told = vi.fn();
  return {
    asked,
    told,
    service,
    async launch({ agreed = true, patience = 20_000 } = {}) {
      takeFlagValues({});
      const started = await startFlagService({
        host: `http://127.0.0.1:${(server.address() as AddressInfo).port}`,
        file: join(folder, 'answer.json'),
        build: '1',
        properties: { os: 'linux' },
        identity: () => (agreed ? { id: 'install' } : undefined),
        onChange: told,
        pace: { floor: 0, every: 60_000, retry: 10, patience },
      });
      stops.push(started.stop);
      return started;
    },
  };
}
const on = { enabled: true };

test('readers wait for the first answer; the next launch begins with it, also when the service is silent', async () => {
  const { launch, service } = await openService(() => ({
    'desktop-quor': on,
    'desktop-side-quest': on,
    'desktop-podcast': 7,
  }));
  const first = await launch();
  expect(await flagOn('desktop-side-quest')).toBe(true);
  // A bare 7 is not an object with details, so it is dropped and the flag keeps the value it has
  // without the service.
  expect(flagNow('desktop-podcast')).toBe(true);
  // The service says on, but this flag stays off while nobody is signed in.
  expect(flagNow('desktop-quor')).toBe(false);
  first.stop();

  service.answer = () => new Promise(() => {});
  // The answer is written without anybody waiting for it, so launches are repeated until one finds
  // the file. With the service silent, the value can come from nowhere else.
  await vi.waitFor(async () => {
    (await launch()).stop();
    expect(flagNow('desktop-side-quest')).toBe(true);
  }, 20_000);
});

test('a slow service holds nobody up for longer than a moment, and its answer counts when it comes', async () => {
  let answerNow = (_flags: object) => {};
  const promise = new Promise<object>((settle) => (answerNow = settle));
  const { launch, told } = await openService(() => promise);
  await launch({ patience: 50 });
  expect(await flagOn('desktop-side-quest')).toBe(false);
  answerNow({ 'desktop-side-quest': on });
  // No answer was kept before this launch, so the first call comes with the late answer.
  await vi.waitFor(() => expect(told).toHaveBeenCalled(), 20_000);
  expect(await flagOn('desktop-side-quest')).toBe(true);
});

test('after a failure it asks again by itself', async () => {
  let tries = 0;
  // Requests one and two fail. Their retries follow after 1 × 10 and 3 × 10 ms, while the regular
  // round of 60 s lies beyond the 20 s limit below.
  const { launch, told } = await openService(() => (++tries < 3 ? undefined : { 'desktop-side-quest': on }));
  await launch();
  await vi.waitFor(() => expect(told).toHaveBeenCalled(), 20_000);
});

test('each account has its own flags; who has not agreed to reports is asked for without a name', async () => {
  const { asked, launch } = await openService(({ person_properties: { email } }) => ({
    'desktop-quor': on,
    'desktop-side-quest': { enabled: email === 'ada@example.com' },
  }));
  const service = await launch();
  await service.askFor({ email: 'ada@example.com' });
  expect([flagNow('desktop-quor'), flagNow('desktop-side-quest')]).toEqual([true, true]);
  await service.askFor({ email: undefined });
  expect([flagNow('desktop-quor'), flagNow('desktop-side-quest')]).toEqual([false, false]);
  service.stop();

  const silent = await launch({ agreed: false });
  await silent.askFor({ email: 'ada@example.com' });
  expect(asked.at(-1)!.person_properties.email).toBe('');
  // Without an identity, the id of the launch is sent instead.
  expect(asked.at(-1)!.distinct_id).not.toBe('install');
});
