/*
 * Runs the model gateway against a local service that is started once for all tests and told over
 * its `/dev` routes how to behave. `talk` builds a gateway with its own payer, caller and spies,
 * and `ask` sends one call through it and reads the answer to its end. The service and the folder
 * with the file of refused pictures are shared, so what one test leaves there is still there for
 * the next. The last tests need no service: they cover direct calls that fail early, and the event
 * watch alone.
 */
import { mkdtemp, rm } from 'node:fs/promises';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { afterAll, beforeAll, expect, test, vi } from 'vitest';
import { openHouse } from '../../../../../dev/service/house.ts';
import { openPayer } from '../../paying/openPayer.ts';
import { createModelGateway } from './modelGateway.ts';
import { createEventWatch } from './watchEvents.ts';

let house: Awaited<ReturnType<typeof openHouse>>;
let folder: string;
beforeAll(async () => {
  for (const name of ['warn', 'info'] as const) vi.spyOn(console, name).mockReturnValue();
  house = await openHouse();
  folder = await mkdtemp(join(tmpdir(), 'models-'));
});
afterAll(async () => {
  await house.close();
  await rm(folder, { recursive: true });
});

const tell = (what: string, wish: object) =>
  fetch(`${house.address}/dev/${what}`, { method: 'POST', body: JSON.stringify(wish) });
const charges = async () => (await (await fetch(`${house.address}/dev/ledger`)).json()) as { asked: number }[];
const said = (text: string) => ({ role: 'user', content: text });
const picture = { type: 'image', source: { type: 'base64', data: 'cmVmdXNlZA==' } };

/**
 * Numbers the conversations, so that each `talk` has an order of its own. The order is part of the
 * idempotency key: the same words in two talks are two calls, while repeated in one talk they are
 * the same call.
 */
let requests = 0;

/** One conversation of the app's own agent. */
function talk(direct?: NodeJS.ProcessEnv) {
  const told = {
    blocked: vi.fn(),
    timed: vi.fn(),
    serving: vi.fn(),
    served: vi.fn(),
    refused: vi.fn(),
    lacks: vi.fn(),
  };
  // A subscribed plan that can pay, and no key of the person's: what is lacking is therefore told
  // in the words for plans, not in those for keys.
  const payer = openPayer({
    access: async () => house.access(),
    address: async () => house.address,
    ownKey: async () => undefined,
    keyRejected: () => undefined,
    plan: async () => ({ subscribed: true, canPay: true, spend: new Set(['agent']), free: new Set(), left: 9 }),
    forgetPlan: () => undefined,
    confirmed: async () => true,
  });
  // Held calls and blocked pictures live in this gateway and are new with each `talk`; only the
  // refused pictures outlast it, through the file. The pause of 1 ms keeps the repeats after a
  // busy answer short.
  const gateway = createModelGateway({
    payer: () => payer,
    refusedFile: join(folder, 'refused.json'),
    onPaid: () => undefined,
    blocked: told.blocked,
    pausesMs: [1],
    direct,
  });
  const order = `request ${++requests}`;
  const caller = {
    ...{ project: folder, order: () => order, lacks: told.lacks, timed: told.timed, pictureRefused: told.refused },
    // Notes the start and hands out `served` as the function that ends the call, so a test can
    // compare how many calls began and how many ended.
    serving: () => (told.serving(), told.served),
    allowed: async <Result>(_action: string, work: () => Promise<Result>) => work(),
  };
  async function ask(messages: object[], { model = 'claude-sonnet-5-5', path = '/messages' } = {}) {
    const answer = await gateway.serve(caller, {
      ...{ method: 'POST', path, headers: new Headers(), signal: new AbortController().signal },
      body: Buffer.from(JSON.stringify({ model, messages })),
    });
    // The body has to be read to its end, because the gateway reports the end of a call and its
    // times only when the stream is over.
    const pieces: string[] = [];
    if (answer.body) for await (const piece of answer.body) pieces.push(Buffer.from(piece).toString());
    const text = pieces.join('');
    const words = [...text.matchAll(/"text":"([^"]*)"/g)].map(([, word]) => word).join('');
    return { status: answer.status, pieces: pieces.length, text, words };
  }
  return { ask, told };
}

test('words come as they are spoken, and what the service holds of a conversation is not sent again', async () => {
  const { ask, told } = talk();
  const first = await ask([said('one')]);
  expect(first).toMatchObject({ status: 200, words: 'I have read 1 messages, 1 of them now.' });
  expect(first.pieces).toBeGreaterThan(3);
  // The first message is the one that the service already holds, so 2 of the 3 are sent. The long
  // one takes the body past 16 KiB, from where it is packed if the service has said that it takes
  // gzip.
  const messages = [said('one'), said('two'), said('x'.repeat(100_000))];
  expect((await ask(messages)).words).toBe('I have read 3 messages, 2 of them now.');
  expect([told.serving.mock.calls.length, told.served.mock.calls.length]).toEqual([2, 2]);
  expect(told.timed).toHaveBeenLastCalledWith(
    expect.objectContaining({
      model: 'claude-sonnet-5-5',
      firstEventMs: expect.any(Number),
      totalMs: expect.any(Number),
    }),
  );

  // 410 says that the base of a shortened call is gone. The gateway then sends the whole call by
  // itself, which is why all 4 messages are read now and the agent sees no failure.
  await tell('orders', { path: '/v1/agent', how: 'refuse', status: 410 });
  expect((await ask([...messages, said('four')])).words).toBe('I have read 4 messages, 4 of them now.');
});

test('a busy service is asked again; an answer that was lost is not paid twice', async () => {
  const { ask } = talk();
  await tell('reset', {});
  await tell('orders', { path: '/v1/agent', how: 'busy', seconds: 0 });
  await tell('orders', { path: '/v1/agent', how: 'drop' });
  expect(await ask([said('one')])).toMatchObject({ status: 502, text: expect.stringContaining('api_error') });
  expect(await ask([said('one')])).toMatchObject({ status: 200 });
  // One charge for two asks: the second `ask` has the same order, path and body as the one whose
  // answer was dropped, and so the same idempotency key.
  expect(await charges()).toMatchObject([{ asked: 2 }]);
});

test('a picture that the model will not see is left out from then on', async () => {
  const { ask, told } = talk();
  const messages = [said('one'), { role: 'user', content: [picture] }];
  expect(await ask(messages)).toMatchObject({ status: 400, text: expect.stringContaining('cannot be read') });
  expect(told.refused).toHaveBeenCalledTimes(1);
  // A new `talk` shares nothing with the first gateway but the file, so this passes only if the
  // refusal was written there.
  expect(await talk().ask(messages)).toMatchObject({ status: 200 });
});

test('where the model sees no pictures at all any more, the next call goes without them', async () => {
  const { ask, told } = talk();
  await tell('orders', { path: '/v1/agent', how: 'refuse', status: 400, body: { error: { code: 'images_blocked' } } });
  const messages = [{ role: 'user', content: [picture] }];
  expect(await ask(messages)).toMatchObject({ status: 400 });
  expect([told.refused.mock.calls.length, told.blocked.mock.calls]).toEqual([1, [['messages']]]);
  // The block is kept by the form of the call, not by the model, so it holds for another model
  // too.
  expect(await ask(messages, { model: 'claude-opus-5' })).toMatchObject({ status: 200 });
});

test('without credits the person is told, and the agent reads why', async () => {
  const { ask, told } = talk();
  await tell('purses', { plans: { ada: { credits: 0 } } });
  expect(await ask([said('one')])).toMatchObject({ status: 402, text: expect.stringContaining('out of credits') });
  expect(told.lacks).toHaveBeenCalledWith('vna_usage');
});

test('a call that never reached the service says so, with what its network can be asked by', async () => {
  const headers = { server: 'cloudflare', 'cf-ray': '8a1b' };
  // The body is no error in the service's own form, so the message is made from the headers
  // `server` and `cf-ray` instead.
  await tell('orders', { path: '/v1/agent', how: 'refuse', status: 403, headers, body: 'Blocked' });
  const text = expect.stringContaining('before it reached Zentrik (403, Ray ID 8a1b)');
  expect(await talk().ask([said('one')])).toMatchObject({ status: 403, text });
});

test.each([
  { model: 'someone-1', status: 400, says: 'sends someone-1 nowhere' },
  { model: 'claude-sonnet-5-5', status: 401, says: "needs ANTHROPIC_API_KEY in the app's environment" },
])('straight to the maker of $model', async ({ model, says, status }) => {
  // An empty environment still turns direct calls on, as only `undefined` leaves them off. The
  // provider is looked up before the key, so an unknown model gets 400 and not 401.
  expect(await talk({}).ask([], { model })).toMatchObject({ status, text: expect.stringContaining(says) });
});

test.each([
  { why: 'an error', stream: 'event: error\ndata: {}\n\n', fails: true },
  { why: 'a response that failed, without a space', stream: 'event:response.failed\r\ndata\r\n\r\n', fails: true },
  { why: 'an error without data', stream: 'event: error\n\ndata: {}\n\n', fails: false },
  { why: 'a longer name', stream: `event: error${' '.repeat(30)}\ndata: {}\n\n`, fails: false },
  { why: 'a word of the model', stream: 'event: delta\ndata: event: error\n\n', fails: false },
])('a stream tells of a failure: $why', ({ fails, stream }) => {
  const watch = createEventWatch();
  // One byte at a time is the hardest way to cut a stream: the watch must remember the line and
  // the event it is in from one piece to the next.
  expect([...Buffer.from(stream)].some((byte) => watch(Uint8Array.of(byte)))).toBe(fails);
});
