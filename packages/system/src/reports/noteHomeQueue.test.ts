/*
 * Feeds waits to `noteHomeQueue` within one call and checks what is left in that call's fields:
 * times add up, the longest line wins, and differing kinds merge.
 */
import { expect, test } from 'vitest';
import { noteHomeQueue } from './noteHomeQueue.ts';
import { currentApiOperation, withApiOperation } from './withApiOperation.ts';

type Wait = [waitedMs: number, kindsAhead: string[], countAhead: number];

// In the last case `rename` and then `trash` make two kinds, so `mixed`. The third wait joins
// `trash` with `mixed`, which is two again, and 5 + 1 + 1 gives 7.
test.each<{ why: string; waits: Wait[]; fields: [ms: number, most: number, kind: string] }>([
  { why: 'nobody was ahead', waits: [[0, [], 0]], fields: [0, 0, 'none'] },
  {
    why: 'the same work twice',
    waits: [
      [5, ['rename'], 2],
      [7, ['rename'], 1],
    ],
    fields: [12, 2, 'rename'],
  },
  {
    why: 'an empty line later',
    waits: [
      [5, ['trash'], 1],
      [0, [], 0],
    ],
    fields: [5, 1, 'trash'],
  },
  {
    why: 'once mixed, always mixed',
    waits: [
      [5, ['rename'], 2],
      [1, ['trash'], 1],
      [1, ['trash'], 1],
    ],
    fields: [7, 2, 'mixed'],
  },
])('a call tells of its waits: $why', async ({ waits, fields }) => {
  noteHomeQueue(9, ['other'], 9); // belongs to no call
  const [home_queue_ms, home_queue_ahead_max, home_queue_kind] = fields;
  const noted = await withApiOperation('projects:open', () => {
    for (const wait of waits) noteHomeQueue(...wait);
    return currentApiOperation()!.fields;
  });
  expect(noted).toEqual({ home_queue_ms, home_queue_ahead_max, home_queue_kind });
});
