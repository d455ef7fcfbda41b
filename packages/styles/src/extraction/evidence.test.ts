/*
 * Checks resolveEvidence with a table of references to film lines, chat lines and a picture, among
 * them some that resolve to nothing.
 */
import { expect, test } from 'vitest';
import { resolveEvidence } from './evidence.ts';

const film = Array.from({ length: 12 }, (_, at) => `line ${at + 1}`);
const sources = {
  files: new Map([['index.html', film]]),
  lines: new Map([
    [7, 'person: calmer'],
    [8, 'agent: done'],
  ]),
  images: new Map([['9f3a1c20', '/img/7_9f3a1c20.png']]),
};
/**
 * Reads the numbers that stand before the lines of an entry, so a case can name the lines shown
 * and leave out their text.
 */
const numbersIn = (entry: string) => [...entry.matchAll(/^ *(\d+)\| /gm)].map(([, number]) => Number(number));

// Three lines are added on both sides and clipped to the film: 10-12 reaches from 7 to 15 and
// stops at 12, and the second 4 in "4, 4" adds nothing.
test.each([
  { reference: 'index.html: 10-12', lines: [7, 8, 9, 10, 11, 12] },
  { reference: 'index.html:4, 4', lines: [1, 2, 3, 4, 5, 6, 7] },
  { reference: 'index.html:1–2 x', entry: '[index.html:1–2 x] unresolvable reference' },
  { reference: '.env:1', entry: '[.env:1] file not found' },
  { reference: '../index.html:1', entry: '[../index.html:1] file not found' },
  { reference: 'L7', entry: '[L7]\nperson: calmer' },
  { reference: 'L7-8', entry: '[L7-8]\nperson: calmer\nagent: done' },
  { reference: 'L9', entry: '[L9] no such session line' },
  { reference: '9f3a1c20', entry: '[9f3a1c20] image attached', image: '/img/7_9f3a1c20.png' },
])('a claim cites $reference', ({ entry, image, lines, reference }) => {
  const found = resolveEvidence(reference, sources);
  if (lines) expect(numbersIn(found.entry)).toEqual(lines);
  else expect(found).toEqual({ entry, ...(image && { image }) });
});
