/*
 * Runs zoomed, panned and sightOf in the order a zoom around the pointer needs them.
 */
import { expect, test } from 'vitest';
import { panned, sightOf, wholeView, zoomed } from './stageView.ts';

const [room, picture] = [
  { width: 800, height: 600 },
  { width: 800, height: 450 },
];

test('the point under the pointer stays, as far as the picture still fills its room', () => {
  const view = panned(zoomed(wholeView, 200, { x: 400, y: 225 }), room, picture);
  // Doubling around y 225 asks for a panY of -225, but the picture, now 900 high, exceeds the room
  // by 300, so panned allows 150 either way.
  expect(view).toEqual({ zoomPercent: 200, panX: -400, panY: -150 });
  expect(sightOf(view, room, picture)).toEqual({ x: 800, y: 300, width: 800, height: 600 });
  // The 1 per cent asked for is raised to the least zoom of 25, where the picture is smaller than
  // the room and both pans fall to 0.
  expect(panned(zoomed(view, 1), room, picture)).toEqual({ zoomPercent: 25, panX: 0, panY: 0 });
});
