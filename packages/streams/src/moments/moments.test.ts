/*
 * Checks which moments are picked from ten minutes of made-up chat, sound, viewer clips and
 * looked-at pictures. The helpers build an even background, a single message per bin and -34 dB
 * per second, so that each case adds just what should stand out and its score can be worked out by
 * hand.
 */
import { expect, test } from 'vitest';
import { type ChatBins, countedEvent, countInto } from './chatBins.ts';
import { type PickInput, pickMoments } from './pickMoments.ts';

/** Ten minutes in which one message comes every ten seconds, and more at `bursts`. */
function chat(bursts: Record<number, number> = {}, { text = 'what', raid }: { text?: string; raid?: number } = {}) {
  const bins: ChatBins = [];
  // Every bin from 0 to 59 gets one message, so the usual count is 1 and a burst's ratio equals
  // its bin's count: 20 more at 123 make 21 in bin 12.
  for (let at = 5; at < 600; at += 10) countInto(bins, at, countedEvent({ kind: 'msg', text: 'hi' }));
  for (const [at, times] of Object.entries(bursts))
    for (let time = 0; time < times; time++) countInto(bins, Number(at), countedEvent({ kind: 'msg', text }));
  // The raid event is counted like a message, so its bin holds 2. That ratio of 2 plus 3 for the
  // raid gives the score of 5 expected below.
  if (raid !== undefined) countInto(bins, raid, countedEvent({ kind: 'raid', viewers: 300 }));
  return bins;
}
/**
 * A shout is 22 dB above the rest, well past the 6 that a peak needs. Alone it would score 2.2,
 * which is capped at 2.
 */
const sound = (shouts: number[]) => Array.from({ length: 600 }, (_, at) => (shouts.includes(at) ? -12 : -34));

test.each<{ why: string; given: Partial<PickInput>; found: object[] }>([
  { why: 'a quiet hour has no moment', given: {}, found: [] },
  {
    why: 'a burst without sound is where it began',
    given: { chat: chat({ 123: 20 }) },
    found: [{ peak: 120, start: 111, end: 123, why: 'Chat burst' }],
  },
  {
    why: 'with sound it is what people write about',
    given: { chat: chat({ 123: 20 }, { text: 'KEKW' }), loud: sound([117]) },
    found: [{ peak: 117, why: 'Laugh emotes + Audio peak', db: -12, score: 22 }],
  },
  {
    why: 'people go on writing about one thing',
    given: { chat: chat({ 123: 20, 133: 24, 143: 15 }), loud: sound([117]) },
    found: [{ peak: 117 }],
  },
  {
    why: 'a raid is a moment in any chat',
    given: { chat: chat({}, { raid: 301 }) },
    found: [{ peak: 300, why: 'Raid', score: 5 }],
  },
  {
    why: 'a shout that nobody writes about comes after any burst',
    given: { chat: chat({ 123: 6 }), loud: sound([400]) },
    found: [{ why: 'Chat burst' }, { peak: 400, why: 'Audio peak' }],
  },
  {
    why: 'windows end with the recording',
    given: { loud: sound([3, 599]) },
    found: [
      { peak: 3, start: 0, end: 6 },
      { peak: 599, start: 590, end: 600 },
    ],
  },
  {
    why: 'of two clips that viewers made, the one that more have seen counts',
    given: {
      viewerClips: [
        { at: 200.4, views: 99 },
        { at: 201, views: 9 },
        { at: -3, views: 5000 },
        { at: 600, views: 5000 },
      ],
    },
    found: [{ peak: 200, views: 99, why: 'Clipped by viewers', score: 3 }],
  },
  {
    why: 'what only the pictures show counts too',
    given: { seen: [{ start: 90, label: 'win', score: 9, value: 2.4 }] },
    found: [{ peak: 105, why: 'A win on screen', score: 6 }],
  },
])('$why', ({ found, given }) => {
  // Only the fields that a case names are compared, in order of rank. What `given` holds replaces
  // the quiet chat and the duration.
  expect(pickMoments({ chat: chat(), duration: 600, ...given })).toMatchObject(found);
  expect(pickMoments({ chat: chat(), duration: 600, ...given })).toHaveLength(found.length);
});
