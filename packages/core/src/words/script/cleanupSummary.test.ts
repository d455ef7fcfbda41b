/*
 * Each case spells a talk with one letter for a word and expects the sentence that sums up what
 * was removed from it.
 */
import type { ScriptWord } from '@vantora/studio-contracts/words/transcript.ts';
import { expect, test } from 'vitest';
import { cleanupSummary } from './cleanupSummary.ts';

type Removal = NonNullable<ScriptWord['removedBy']>;
/**
 * A dot has no entry here, so that word gets no `removedBy`.
 */
const kinds: Record<string, Removal> = { u: 'um', r: 'restart', f: 'filler', m: 'muted', p: 'production' };

test.each([
  {
    why: 'words that went together are one filler, every um is its own',
    said: '..fff.f.uuu',
    told: '3 ums, 2 fillers cut',
  },
  { why: 'one is not many', said: 'u.rr.r', told: '1 um, 2 false starts cut' },
  { why: 'what is only silenced was not cut', said: '.mmm', told: '3 muted' },
  { why: 'setup talk counts from the recording’s start, with its pauses', said: 'pppp.', told: '3.8 s of setup talk' },
  { why: 'later on it counts from its own first word', said: '..pp.u', told: '1 um cut, 1.8 s of setup talk' },
  { why: 'nothing', said: '...', told: '' },
])('$why', ({ said, told }) => {
  // Words last 0.8 s and begin a second apart, so four setup words from the start give 0.8 + 1 + 1
  // + 1 = 3.8 s.
  const words = said.split('').map((letter, index) => ({
    src: 'talk.mp4',
    index,
    source: { start: index, end: index + 0.8 },
    ...(kinds[letter] && { removedBy: kinds[letter] }),
  }));
  expect(cleanupSummary([{ words }])).toBe(told);
});
