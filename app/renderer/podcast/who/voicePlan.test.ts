/*
 * Runs whole rounds of picks through `planVoiceSeats`, puts each entry into a short text, and
 * checks that `voicesSaid` answers only when no voice is still asked for.
 */
import { expect, test } from 'vitest';
import { planVoiceSeats, reopenVoice, voicesSaid, type VoicePick } from './voicePlan.ts';

test.each<{
  why: string;
  picks: VoicePick[];
  seats: number[];
  open?: number;
  /**
   * '0' was picked, '1 left' was settled as the last one, 'else' is a null pick, and a question
   * mark ends an open voice.
   */
  plan: string[];
  /**
   * Left out where a voice is still asked for, since `voicesSaid` then gives undefined.
   */
  said?: (number | null)[];
}>([
  {
    why: 'the one left has the voice that is left',
    ...{ picks: [0, undefined, null], seats: [0, 1], plan: ['0', '1 left', 'else'], said: [0, 1, null] },
  },
  {
    why: 'somebody else takes nobody’s place',
    ...{ picks: [null, undefined, undefined], seats: [0, 1], plan: ['else', '0 or 1?', '0 or 1?'] },
  },
  {
    why: 'whoever goes back to a voice is asked with everybody',
    ...{ picks: reopenVoice([0, 1], 0), seats: [0, 1], open: 0, plan: ['0 or 1?', '0 or 1?'] },
  },
  { why: 'with nobody left, the name is asked for', picks: [0, undefined], seats: [0], plan: ['0', '?'] },
])('$why', ({ open, picks, plan, said, seats }) => {
  const entries = planVoiceSeats(picks, seats, open);
  const told = entries.map((entry) =>
    entry.at === 'asked'
      ? `${entry.people.join(' or ')}?`
      : entry.seat === null
        ? 'else'
        : `${entry.seat}${entry.auto ? ' left' : ''}`,
  );
  expect(told).toEqual(plan);
  expect(voicesSaid(entries)).toEqual(said);
});
