/*
 * Feeds made-up stretches to a lane choice and checks its answer to the last one.
 */
import { expect, test } from 'vitest';
import { createLaneChoice, type Stretch } from './chooseLanes.ts';

/** A film of 20 s in its second second: three pages draw too slowly for the encoder, and half the computer rests. */
const stretch: Stretch = {
  lanes: 3,
  open: 3,
  most: 8,
  framesPerSecond: 30,
  framesLeft: 500,
  waited: 0.6,
  isFilling: false,
  idleCores: 4,
  openMs: 700,
};

// In the first case 3 / (1 - 0.6) = 7.5 lanes would satisfy the encoder, but four idle cores limit
// the gain to four, hence 7.
test.each<{ why: string; seen: Partial<Stretch>[]; lanes: number }>([
  { why: 'as many as the encoder lacks, and the computer has cores for', seen: [{}], lanes: 7 },
  { why: 'none more where the encoder sets the pace', seen: [{ waited: 0.02 }], lanes: 3 },
  { why: 'none more for a film that is done before they are open', seen: [{ framesLeft: 40 }], lanes: 3 },
  { why: 'none more on a busy computer', seen: [{ idleCores: 0.3 }], lanes: 3 },
  {
    why: 'an encoder that only fills itself is not taken for a fast one',
    seen: [{ framesPerSecond: 220, isFilling: true, waited: 0.9 }],
    lanes: 3,
  },
  {
    why: 'those that brought nothing rest again, and are not asked a second time',
    seen: [{}, { lanes: 5, open: 5, framesPerSecond: 30 }, { open: 5 }],
    lanes: 4,
  },
])('pages that draw: $why', ({ seen, lanes }) => {
  // One choice sees the whole sequence, since it remembers earlier stretches: in the last case
  // five lanes draw no faster than three, so five becomes too many and the final answer stops at
  // 4.
  const choose = createLaneChoice();
  expect(seen.map((one) => choose({ ...stretch, ...one })).at(-1)).toBe(lanes);
});
