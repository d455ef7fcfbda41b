/*
 * Runs a real child process behind `forwardToHelper` and tells by the text who answered: 'helper
 * 7' is the child, 'main' the catch-all route. The steps build on each other and must keep their
 * order: starting, ready, silent, speaking again, dead and replaced, stopped.
 */
import { startHelper } from '@vantora/system/process/startHelper.ts';
import { Hono } from 'hono';
import { mkdtempSync, rmSync, writeFileSync } from 'node:fs';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { afterAll, expect, test, vi } from 'vitest';
import { forwardToHelper } from './forwardToHelper.ts';
import { createStudioHelper } from './studioHelper.ts';

/** Stands in for the helper: it can be told to fall silent, to speak again and to die in the middle of a request. */
const program = `
let silent = false, state;
process.on('message', (message) => {
  if (message.op === 'state') state = message.args;
  if (message.op === 'speak') silent = false;
  if (message.call && !silent) process.send({ answer: true, id: message.id, ok: true });
  if (message.op === 'hush') silent = true;
  if (message.call) return;
  const server = require('node:http').createServer((request, answer) => {
    if (request.url.endsWith('hang')) return;
    if (request.method === 'POST') process.exit(3);
    else answer.end(request.headers['x-vna-studio-helper'] === message.secret ? 'helper ' + state.token : 'stranger');
  });
  server.listen(0, '127.0.0.1', () => process.send({ listening: server.address().port }));
});`;

const folder = mkdtempSync(join(tmpdir(), 'helper-'));
afterAll(() => rmSync(folder, { recursive: true }));

test('the helper answers when it is ready, the main process when it is not, and nobody waits for a stalled one', async () => {
  writeFileSync(join(folder, 'helper.cjs'), program);
  const fork = () => startHelper(join(folder, 'helper.cjs'), 'helper');
  // The short `answerMs` makes a silent child count as stalled soon.
  const helper = createStudioHelper({ fork, operations: {}, startData: {}, log: () => {}, answerMs: 100 });
  const routes = new Hono()
    .use(
      forwardToHelper(
        () => helper,
        () => ({ token: 7 }),
      ),
    )
    .all('*', ({ text }) => text('main'));
  const ask = async (path: string, method = 'GET') => {
    const answer = await routes.request(`/api/projects/film/${path}`, { method });
    // A refusal becomes its status and `retry-after`, so that a busy answer reads [503, '2'].
    return answer.ok ? answer.text() : [answer.status, answer.headers.get('retry-after')];
  };
  const isAt = (state: string) => vi.waitFor(() => expect(helper.state()).toBe(state), 30_000);

  // An answer is late only while the test waits for that: `waitFor` moves this clock.
  vi.useFakeTimers({ toFake: ['setTimeout', 'clearTimeout'] });
  try {
    // The child has not reported its port yet, so the request goes on to the main routes.
    expect(await ask('preview')).toBe('main');
    await isAt('ready');
    // The 7 travels from the snapshot to the child in a `state` call and comes back in the answer,
    // which shows that the state arrives before the request. 'write' is not among the forwarded
    // routes and stays here even now.
    expect([await ask('preview'), await ask('write', 'POST')]).toEqual(['helper 7', 'main']);

    // The child answers this call before it falls silent, so the await ends.
    await helper.ask('hush', null);
    // Not awaited, so that it is under way when the helper stalls; being a read, it then falls
    // back to the main routes.
    const hanging = ask('preview/hang');
    await isAt('stalled');
    expect(await hanging).toBe('main');
    // A read can be answered here, while a POST is told to come again.
    expect([await ask('preview'), await ask('loudness/normalize', 'POST')]).toEqual(['main', [503, '2']]);
    expect(helper.state()).toBe('stalled');
    // The child starts to speak before it decides whether to answer, so this call gets through.
    await helper.ask('speak', null);
    await isAt('ready');

    // The child exits on a POST. Whether the work was done cannot be known, so the answer is 502
    // without `retry-after`, unlike the 503 above.
    expect(await ask('loudness/normalize', 'POST')).toEqual([502, null]);
    // Until the replacement listens the main routes answer, so the question is repeated.
    await vi.waitFor(async () => expect(await ask('preview')).toBe('helper 7'), 30_000);
  } finally {
    vi.useRealTimers();
    // Also runs after a failed expectation, so that no child is left behind.
    await helper.stop();
  }
  expect([helper.state(), await ask('preview')]).toEqual(['stopped', 'main']);
}, 90_000);
