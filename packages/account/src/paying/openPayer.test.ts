/*
 * Runs the payer and the consent together against a local service and checks who ends up paying.
 * `launch` builds both around a `person` that a test changes between two sends, to play a new
 * account, a removed key or fewer credits. `send` asks for one payment inside a wish and gives
 * back a short text, while the ledger of the service tells what was really charged. That service
 * is shared by the tests, so it is reset before each.
 */
import { afterAll, beforeAll, beforeEach, expect, test, vi } from 'vitest';
import { openHouse } from '../../../../dev/service/house.ts';
import { createConsent, type PaidQuestion } from './consent.ts';
import { openPayer } from './openPayer.ts';
import { hashOf, type PaidBy } from './payer.ts';

const ownKey = 'zk_ada_0000000000000001';
const route = '/v1/messages';
let house: Awaited<ReturnType<typeof openHouse>>;
beforeAll(async () => {
  vi.spyOn(console, 'warn').mockReturnValue();
  house = await openHouse();
});
afterAll(() => house.close());
beforeEach(() => tell('reset', {}));

const tell = (what: string, wish: object) =>
  fetch(`${house.address}/dev/${what}`, { method: 'POST', body: JSON.stringify(wish) });
const order = (wish: object) => tell('orders', { path: route, ...wish });
const payers = async () =>
  ((await (await fetch(`${house.address}/dev/ledger`)).json()) as { accountId: string }[]).map((one) => one.accountId);

/**
 * The parts read `person` at each call, so a change to it counts from the next send on. What the
 * plan claims (`left`, `free`) is set here, apart from the purse in the service; the tests use
 * that gap to have a plan refuse although its reading says that it pays.
 */
function launch({ isReceived = false, says = true } = {}) {
  const person = { owner: 'ada', key: undefined as string | undefined, left: 9, free: [] as string[] };
  const questions: PaidQuestion[] = [];
  const forgetPlan = vi.fn();
  const consent = createConsent(() => person.owner);
  const { address } = house;
  const payer = openPayer({
    access: async () => ({
      token: house.tokenOf(person.owner),
      ...{ owner: person.owner, named: null, zentrik: address, zentrikApi: address, snipfoldApi: address },
    }),
    address: async () => address,
    ownKey: async () => person.key,
    keyRejected: () => (person.key = undefined),
    plan: async () => ({
      subscribed: true,
      canPay: person.left > 0,
      spend: new Set(['vision']),
      free: new Set(person.free),
      left: person.left,
    }),
    forgetPlan,
    confirmed: consent.confirmed,
  });
  const send = async (
    key: string,
    more: { by?: PaidBy; switched?: (key: string, by: PaidBy) => Promise<void> } = {},
  ) => {
    const wish = {
      ...{ project: '/film', action: 'read a picture', credits: 40, isReceived: async () => isReceived },
      // The comma notes the question first and then answers with `says`.
      ask: async (question: PaidQuestion) => (questions.push(question), says),
    };
    const body = { messages: [{ content: [] }] };
    // A failure becomes its message, so a test can compare it like a result: "plan 200" for a
    // payment, "vna_usage, refused" for a need, or the text of the error.
    const sent = await consent
      .with(wish, async () => payer.send({ route, body, headers: { 'idempotency-key': key }, ...more }))
      .catch((failure: Error) => failure.message);
    if (typeof sent === 'string') return sent;
    return 'need' in sent ? `${sent.need}, ${sent.skip}` : `${sent.by.payer} ${sent.response.status}`;
  };
  return { consent, forgetPlan, payer, person, questions, send };
}

test('a plan that refuses is followed by the key, under a new name that is told before', async () => {
  const { person, send } = launch();
  person.key = ownKey;
  await tell('purses', { plans: { ada: { credits: 0 } } });
  const told: string[] = [];
  expect(await send('a', { switched: async (key, by) => void told.push(`${key} ${by.payer}`) })).toBe('key 200');
  // The plan was asked under the name "a". The key gets a hash made from that name and the key's
  // own hash, so the two attempts cannot be taken for one charge.
  expect(told).toEqual(['a plan', expect.stringMatching(/^[\da-f]{32} key$/)]);
  // The name "a" is now held for the key, so the plan is passed over and the same derived name
  // goes out again. That is why the ledger shows one payment after two sends.
  expect(await send('a')).toBe('key 200');
  expect(await payers()).toEqual([`key:${ownKey}`]);

  // The plan's reading still says that it pays.
  told.length = 0;
  const note = async (_key: string, by: PaidBy) => void told.push(by.payer);
  // The refusal was noted with 9 left. The reading still says 9, which is not more, so the key is
  // taken without asking the plan.
  expect(await send('c', { switched: note })).toBe('key 200');
  expect(told).toEqual(['key']);
  // 20 is more than the 9 noted at the refusal, so the plan is tried once more, refuses again, and
  // the key follows.
  person.left = 20;
  expect(await send('d', { switched: note })).toBe('key 200');
  expect(told, 'more is left').toEqual(['key', 'plan', 'key']);

  person.key = undefined;
  // Without a key there is nothing to fall back on: the plan is asked despite the noted refusal,
  // and its need is handed back.
  expect(await send('b')).toBe('vna_usage, refused');
  // This name is bound to the key that has just been removed, and no other payer may take it over.
  expect(await send('a')).toContain('account or API key changed');
});

test('whoever sends again after a lost answer asks the same payer, whatever has changed', async () => {
  const { forgetPlan, person, send } = launch();
  await order({ how: 'drop' });
  // The payer is remembered before the request leaves, so a lost answer still leaves "a" bound to
  // the plan.
  expect(await send('a')).toContain('can’t be reached');
  // A fresh choice would now take the key, since nothing is left and one is saved. The held payer
  // goes before that choice.
  Object.assign(person, { key: ownKey, left: 0 });
  expect(await send('a')).toBe('plan 200');
  expect(await payers()).toEqual(['ada']);
  // The first send failed before it got that far, so only the second one counts.
  expect(forgetPlan, 'less is left').toHaveBeenCalledTimes(1);
  person.owner = 'studio';
  expect(await send('a')).toContain('account or API key changed');
  // A payer named by the caller is held to the same rule: the hash must be that of the key saved
  // now.
  expect(await send('b', { by: { payer: 'key', keyHash: hashOf('another') } })).toContain('account or API key changed');
  expect(await payers()).toHaveLength(1);
});

test('beside a stranger’s work the person is asked once for each act, and a yes is for that payer alone', async () => {
  const { consent, payer, person, questions, send } = launch({ isReceived: true });
  expect(await send('a')).toBe('plan 200');
  expect(questions).toMatchObject([
    { detail: expect.stringContaining('read a picture for about 40 credits. It is paid from the signed-in') },
  ]);

  const request = { route, body: { messages: [{ content: [] }] }, headers: { 'idempotency-key': 'b' } };
  // Sent outside of a wish, so there is nobody to ask and the answer is no.
  await expect(payer.send(request)).rejects.toThrow('not confirmed');
  const wish = {
    ...{ project: '/film', isReceived: async () => true },
    // The account changes while the question is open. The yes was given for the former owner, so
    // it no longer counts when it arrives.
    ask: async () => {
      person.owner = 'studio';
      consent.payerChanged();
      return true;
    },
  };
  await expect(consent.with(wish, async () => payer.send(request))).rejects.toThrow('not confirmed');
  expect(await launch({ isReceived: true, says: false }).send('c')).toContain('not confirmed');
  expect(await payers()).toEqual(['ada']);
});

test('where the plan does not give what it was to give, the key pays only for what the person wants', async () => {
  const { payer, person, send } = launch();
  Object.assign(person, { key: ownKey, free: ['vision'] });
  await tell('purses', { plans: { ada: { credits: 0 } } });
  const request = { route, body: { messages: [{ content: [] }] }, headers: { 'idempotency-key': 'a' } };
  // The plan was to give this, so nobody was asked before it was tried. Once it refuses, paying
  // with the key needs a yes, and outside of a wish there is none.
  await expect(payer.send(request)).rejects.toThrow('not confirmed');
  expect(await payers()).toEqual([]);
  // Within a wish whose project is not received, consent is given without a question, and the key
  // pays.
  expect(await send('b')).toBe('key 200');
});
