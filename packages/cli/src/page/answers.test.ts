/*
 * Checks through filmFacts that footage is bounded by its area as well as by its sides.
 */
import { expect, test } from 'vitest';
import { filmFacts } from './answers.ts';

// 32,768 is a permitted side, so the second case fails on its area alone: 1,073,741,824 pixels.
test.each([
  { width: 7680, height: 4320, isTaken: true },
  { width: 32_768, height: 32_768, isTaken: false },
])('a page may have a video decoded at $width × $height: $isTaken', ({ height, isTaken, width }) => {
  const clip = { source: 'clip.mp4', start: 0, end: 1, mediaStart: 0, rate: 1, loops: false, index: 0, width, height };
  const film = { seconds: 1, footage: [clip], sounds: [], lostPictures: [], lostFonts: [] };
  const ways = { addsSound: false, isOpen: false, canDraw: true, isFree: false };
  expect(filmFacts.safeParse({ ...film, ...ways }).success).toBe(isTaken);
});
