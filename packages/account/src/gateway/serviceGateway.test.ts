/*
 * Sends requests through the gateway to a service started for the run, then compares the answers
 * with the charges in that service's ledger. One service and one project folder serve the whole
 * file. The ledger is reset before each test but the folder is not, so records of earlier orders
 * stay in it. A launch builds a new gateway over that folder: two launches with the same order
 * name act as one request before and after a restart of the app.
 */
import type { Folder } from '@vantora/studio-contracts/units.ts';
import { mkdtemp, rm } from 'node:fs/promises';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { afterAll, beforeAll, beforeEach, expect, test, vi } from 'vitest';
import { openHouse } from '../../../../dev/service/house.ts';
import { openPayer } from '../paying/openPayer.ts';
import { type Caller, createGrants } from './grants.ts';
import { createServiceGateway } from './serviceGateway.ts';

const ownKey = 'zk_ada_0000000000000001';
const all = new Set(['image', 'speech', 'translation', 'vision']);
let house: Awaited<ReturnType<typeof openHouse>>;
let project: Folder;
beforeAll(async () => {
  vi.spyOn(console, 'warn').mockReturnValue();
  house = await openHouse();
  project = await mkdtemp(join(tmpdir(), 'gateway-'));
});
afterAll(async () => {
  await house.close();
  await rm(project, { recursive: true });
});
// The hook runs after the module has loaded, so it may use the helper that is declared below it.
beforeEach(() => tell('reset', {}));

const tell = (what: string, wish: object) =>
  fetch(`${house.address}/dev/${what}`, { method: 'POST', body: JSON.stringify(wish) });
const charges = async () =>
  (await (await fetch(`${house.address}/dev/ledger`)).json()) as { accountId: string; item: string; usd: number }[];

/**
 * Numbers the launches that give no name. Records outlive a test in the shared folder, so a
 * repeated name would find an order that was sent before.
 */
let requests = 0;

/** One launch of the app, and a program that an agent runs. */
function launch(order = `request ${++requests}`, caller: Partial<Caller> = {}) {
  // The payer's callbacks read this object at each call, so a test can sign the person out, save a
  // key or use up the plan between two requests.
  const person = { key: undefined as string | undefined, hasPlan: true, canPay: true };
  const lacks = vi.fn();
  // A payer is opened for each request, so nothing that a payer remembers can carry over from one
  // request to the next.
  const gateway = createServiceGateway(() =>
    openPayer({
      access: async () => (person.hasPlan ? house.access() : undefined),
      address: async () => house.address,
      ownKey: async () => person.key,
      keyRejected: () => (person.key = undefined),
      plan: async () => ({ subscribed: true, canPay: person.canPay, spend: all, free: new Set(), left: 9 }),
      forgetPlan: () => undefined,
      confirmed: async () => true,
    }),
  );
  // The caller's own fields come last and replace the defaults, as in the cases with no order or
  // with media forbidden.
  const who: Caller = { project, order: () => order, allowed: async (_action, work) => work(), lacks, ...caller };
  async function ask(path: string, body?: unknown, headers: Record<string, string> = {}) {
    const answer = await gateway(who, {
      ...{ method: body === undefined ? 'GET' : 'POST', path, signal: new AbortController().signal },
      headers: new Headers({ 'content-type': 'application/json', ...headers }),
      body: Buffer.from(body === undefined ? '' : JSON.stringify(body)),
    });
    const told = (await answer.json()) as { data?: Record<string, unknown>; error?: Record<string, unknown> };
    return { status: answer.status, ...told };
  }
  return { ask, lacks, person };
}

const picture = { prompt: 'a red boat' };

test('a picture is paid once in a request, also when its answer was lost and the app has started anew', async () => {
  // The service takes the order but its answer is lost, so the program sees 502 although the
  // picture is charged.
  await tell('orders', { path: '/v3/images', how: 'drop' });
  expect(await launch('the boat').ask('/v3/images', picture)).toMatchObject({ status: 502 });
  const { ask, person } = launch('the boat');
  // A saved key must not draw the repeated order away from the plan that it was first sent with:
  // the ledger still shows one charge, on the plan's account.
  person.key = ownKey;
  const { data } = await ask('/v3/images', picture);
  expect(await ask('/v3/images', picture)).toMatchObject({ status: 200, data: { id: data!.id } });
  expect(await ask(`/v3/images/${String(data!.id)}`)).toMatchObject({ status: 200, data: { status: 'completed' } });
  expect(await charges()).toMatchObject([{ accountId: 'ada' }]);

  // With the plan gone, the old order can't be sent again as it was and is refused with 409. A new
  // idempotency key makes a new order, which the saved key may pay.
  person.hasPlan = false;
  expect(await ask('/v3/images', picture)).toMatchObject({ status: 409, error: { code: 'zentrik_resend_changed' } });
  expect(await ask('/v3/images', picture, { 'idempotency-key': 'another' })).toMatchObject({ status: 200 });
  expect(await charges()).toMatchObject([{ accountId: 'ada' }, { accountId: `key:${ownKey}` }]);
  // The same key under two other requests makes two more orders: two charges from before and these
  // two give four.
  await launch('the quay').ask('/v3/images', picture, { 'idempotency-key': 'another' });
  expect(await launch('the mole').ask('/v3/images', picture, { 'idempotency-key': 'another' })).toMatchObject({
    status: 200,
  });
  expect(await charges(), 'each request numbers its own orders').toHaveLength(4);
});

test.each<{
  why: string;
  path: string;
  body?: object;
  headers?: Record<string, string>;
  caller?: Partial<Caller>;
  status: number;
  code: string;
}>([
  { why: 'the person’s account', path: '/v3/vantora/workspaces', status: 403, code: 'route_not_allowed' },
  { why: 'a way out of the media', path: '/v3/images/../../v1/oauth/userinfo', status: 403, code: 'route_not_allowed' },
  { why: 'a render', path: '/v3/vantora/renders', body: {}, status: 403, code: 'route_not_allowed' },
  {
    why: 'no JSON',
    path: '/v3/images',
    body: picture,
    headers: { 'content-type': 'text/plain' },
    status: 400,
    code: 'invalid_json',
  },
  {
    why: 'a model that is gone',
    path: '/v3/images',
    body: { ...picture, model: 'gpt-image-1' },
    status: 400,
    code: 'image_model_retired',
  },
  {
    why: 'an agent through the model',
    path: '/v1/messages',
    body: { model: 'claude-sonnet-4-5', max_tokens: 9, messages: [], tools: [] },
    status: 400,
    code: 'keys',
  },
  {
    why: 'a request without media',
    path: '/v3/images',
    body: picture,
    caller: { forbidden: () => 'Not now.' },
    status: 403,
    code: 'generation_off',
  },
  {
    why: 'after its request',
    path: '/v3/images',
    body: picture,
    caller: { order: () => undefined },
    status: 403,
    code: 'request_ended',
  },
])('nothing is sent for $why', async ({ body, caller, code, headers, path, status }) => {
  // Each case must be refused with its own code and leave the ledger empty, so an answer of the
  // right status that had still cost something would fail here.
  expect(await launch('x', caller).ask(path, body, headers)).toMatchObject({ status, error: { code } });
  expect(await charges()).toEqual([]);
});

test('who cannot pay is told so, and the person sees it', async () => {
  const { ask, lacks, person } = launch();
  // The service has no credits left while the plan read by the app still says that it can pay, so
  // the refusal has to come from the service's answer.
  await tell('purses', { plans: { ada: { credits: 0 } } });
  expect(await ask('/v3/images', picture)).toMatchObject({ status: 402, error: { code: 'vna_usage_exhausted' } });
  expect(lacks).toHaveBeenCalledWith('vna_usage');
  // Without access to a plan and without a key nobody can pay, and the answer asks for a sign-in
  // instead.
  person.hasPlan = false;
  expect(await ask('/v3/images', picture)).toMatchObject({ status: 401, error: { code: 'vantora_sign_in_required' } });
});

test('twelve languages are three orders; when the last one fails, the answer names what is made', async () => {
  const { ask, person } = launch();
  // At five languages an order these go as 5, 5 and 2. The charges below, 2.5, 2.5 and 1, are half
  // a dollar for each language.
  const languages = Array.from({ length: 12 }, (_, at) => `Language ${at}`);
  const wish = { video: 'a', output_languages: languages };
  const { data } = await ask('/v3/video-translations', wish);
  expect(data!.video_translation_ids).toHaveLength(12);
  // Now a new order would go to the key. The first batch has left on the plan before, so the same
  // wish is split and keyed as before, brings back the same ids and adds no charge.
  Object.assign(person, { key: ownKey, canPay: false });
  expect((await ask('/v3/video-translations', wish)).data, 'the plan is used up by them').toEqual(data);
  Object.assign(person, { key: undefined, canPay: true });
  expect((await charges()).map(({ usd }) => usd)).toEqual([2.5, 2.5, 1]);

  // The batches are languages 1 to 5, 6 to 10, and 11 with Elvish. The third fails as a whole, so
  // Language 11 is among the remaining ones although nothing is wrong with it.
  const { error, status } = await ask('/v3/video-translations', {
    video: 'b',
    output_languages: [...languages.slice(1), 'Elvish'],
  });
  expect(status).toBe(400);
  expect(error).toMatchObject({
    message: 'Elvish is not known.',
    made: { languages: languages.slice(1, 11) },
    remaining: ['Language 11', 'Elvish'],
  });
  // Three charges from the first wish and two from the batches that were made before the failure.
  expect(await charges()).toHaveLength(5);
});

test('a token that was never given, or whose program has ended, is nobody’s', () => {
  const grants = createGrants();
  // The empty object stands for a caller and is found by its token alone. One letter more, an
  // unknown token or no header at all finds nobody.
  const { release, token } = grants.issue({} as Caller);
  const find = (key?: string) => grants.callerOf({ headers: new Headers(key ? { 'x-api-key': key } : {}) });
  expect([find(token), find(`${token}x`), find('test'), find()]).toEqual([{}, undefined, undefined, undefined]);
  release();
  expect(find(token)).toBeUndefined();
});
