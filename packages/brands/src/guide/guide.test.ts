/*
 * Tests the guide on two levels: the reply reader alone, fed with handmade events, and the whole
 * way from a question to a kept change against the service that `openHouse` starts. The small
 * builders make just the fields that the reader looks at, all around the message `m`. The steps of
 * the last test depend on their order, since the proposal that is kept comes from the answer
 * before it.
 */
import { afterAll, beforeAll, expect, test } from 'vitest';
import { openHouse } from '../../../../dev/service/house.ts';
import { createKitClient } from '../client/kitClient.ts';
import { createGuide } from './askGuide.ts';
import { guideReplyReader } from './guideReply.ts';

const asked = { type: 'message', data: { role: 'user', message_id: 'm' } };
const said = (text: string) => ({ type: 'message', data: { role: 'agent', lane: 'client', text } });
const busy = (isBusy: boolean) => ({ type: 'agent.status', data: { busy: isBusy } });
const offer = (id: string, cause: string) => ({
  type: 'kit_change.proposed',
  data: {
    proposal_id: id,
    caused_by: [cause],
    change: { brand_kit_id: 'k', kit_name: 'Kit', summary: 'Teal?' },
  },
});

// Without `found`, no event of the row may give an answer. In the first row the old words and the
// idle status come before `asked`, so the reader drops them unheard. The rows "that never came"
// and "of one who had not begun" differ only in `busy(true)`: an idle status means a quiet end
// only after work has been seen.
test.each([
  { why: 'of an earlier message', events: [said('Old'), busy(false), asked], found: undefined },
  {
    why: 'in words',
    events: [asked, busy(true), said('One'), said('Two'), busy(false)],
    found: { kind: 'words', text: 'One\n\nTwo' },
  },
  { why: 'that was there before', events: [asked, offer('known', 'm')], found: undefined },
  { why: 'for this message', events: [asked, offer('new', 'm')], found: { kind: 'card', card: { proposalId: 'new' } } },
  { why: 'for another message', events: [asked, offer('new', 'x')], found: { kind: 'unmatched' } },
  { why: 'that never came', events: [asked, busy(true), busy(false)], found: { kind: 'quiet' } },
  { why: 'of one who had not begun', events: [asked, busy(false)], found: undefined },
  { why: 'that can be had again', events: [asked, { type: 'error', data: { retryable: true } }], found: undefined },
  {
    why: 'that is a no',
    events: [asked, { type: 'message.status', data: { message_id: 'm', status: 'failed' } }],
    found: { code: 'failed' },
  },
])('an answer of the guide $why', ({ events, found }) => {
  const reader = guideReplyReader('m', new Set(['known']));
  const answers = events.map((event) => reader.hear(event)).filter(Boolean);
  // Matching against an array of one also fixes the count, so a second answer fails the row.
  // Fields that a row leaves out, such as the card's `kitId`, are not checked.
  if (found) expect(answers).toMatchObject([found]);
  else expect(answers).toEqual([]);
});

let house: Awaited<ReturnType<typeof openHouse>>;
beforeAll(async () => void (house = await openHouse()));
afterAll(() => house.close());

test('the guide answers in its session, and a change that it offers lands once it is kept', async () => {
  const client = createKitClient({ access: async () => house.access(), signInNow: () => 'ada' });
  const guide = createGuide({ call: client.call, origin: async () => house.address });
  const { signal } = new AbortController();
  expect(await guide.ask('How many kits?', signal)).toMatchObject({ kind: 'words', text: 'There are 3 brand kits.' });
  const answer = await guide.ask('Give Holm Ferries #0A7D6C', signal);
  if (answer?.kind !== 'card') throw new Error(`It answered ${JSON.stringify(answer)}.`);
  const { kitId, proposalId } = answer.card;
  expect(await guide.keep(proposalId)).toMatchObject({ outcome: 'applied' });
  // Reads the kit anew, so that the change is seen in the kit itself and not just in the outcome.
  // The new colour is expected at the end of the list.
  expect((await client.read(kitId)).doc?.spec?.colors?.at(-1)?.hex).toBe('#0A7D6C');
  // The same proposal cannot be kept twice; the second try has to come back as the readable
  // refusal.
  await expect(guide.keep(proposalId)).rejects.toThrow('That change is no longer waiting');

  // Orders one 404 for the path that `ask` calls first, so the refusal comes before any text is
  // posted.
  const order = { path: '/v1/sessions', how: 'refuse', status: 404, body: {}, times: 1 };
  await fetch(`${house.address}/dev/orders`, { method: 'POST', body: JSON.stringify(order) });
  await expect(guide.ask('Hello', signal)).rejects.toThrow('Zibbo is not switched on for this workspace yet.');
});
