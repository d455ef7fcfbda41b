import type { CallEvent } from '@vantora/studio-contracts/bridge/entry.ts';
import { expect, test } from 'vitest';
import { guardPaidSends } from './paidSends.ts';

// Rows without an engine use the bundled one, as only that is guarded.
test.each([
  { why: 'an agent of the person’s own needs nothing', engine: 'claude', asks: 0, goes: true },
  { why: 'a press is enough in the person’s own project', pressed: true, asks: 0, goes: true },
  { why: 'without a press the person is asked', yes: true, asks: 1, goes: true },
  { why: 'a press is not enough beside a stranger’s work', pressed: true, received: true, asks: 1, goes: false },
  { why: 'a yes for another account counts for nothing', yes: true, next: 'bo', asks: 1, goes: false },
])('$why', async ({ asks, engine = 'quor', goes, pressed = false, received = false, yes = false, ...later }) => {
  let [payer, asked] = ['al', 0];
  const confirm = guardPaidSends({
    // The account changes while the question is open, so in the last row the yes was given for
    // 'al' but 'bo' would pay, and the request is refused.
    ask: async () => ((asked += 1), (payer = later.next ?? payer), yes),
    payer: () => payer,
    takePress: async () => pressed,
    isReceived: async () => received,
  });
  const event = { sender: { kind: 'window', windowId: 'main' } } as CallEvent;
  // Turns a refusal into a status that can be compared, instead of a failed test.
  const [sent] = await Promise.allSettled([confirm(event, '/film', engine)]);
  expect([asked, sent.status === 'fulfilled']).toEqual([asks, goes]);
});
