/*
 * Walks the bar through its stages of narrowing. At 205 the room is 193: the buttons need 200 with
 * labels, 80 without, so only the labels fold.
 */
import { expect, test } from 'vitest';
import { roomInBar } from './roomInBar.ts';

const buttons = [
  { icon: 40, label: 70 },
  { icon: 40, label: 50 },
];

test.each([
  { side: 300, hidesWord: false, foldsLabels: false, shown: 2 },
  { side: 205, hidesWord: false, foldsLabels: true, shown: 2 },
  { side: 110, hidesWord: true, foldsLabels: true, shown: 2 },
  { side: 80, hidesWord: true, foldsLabels: true, shown: 1 },
])('$side pixels beside the title', ({ side, ...room }) =>
  expect(roomInBar({ side, mark: 26, word: 90, buttons })).toEqual(room),
);
