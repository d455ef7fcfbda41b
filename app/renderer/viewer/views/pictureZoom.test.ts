/*
 * Tests where a picture lies in an area of 1000 by 500 pixels: how it first fits, then how
 * zooming, panning and toggling move it.
 */
import { expect, test } from 'vitest';
import { createPictureZoom } from './pictureZoom.ts';

function zoomed(width: number, height: number) {
  const zoom = createPictureZoom();
  zoom.resized({ width: 1000, height: 500 });
  zoom.loaded({ width, height });
  return zoom;
}

// The wide one fits at 1000 / 4000 = 0.25, is 250 high and so has 125 above it. The long one would
// be 4000 high at full width, more than twice the area, so it keeps that width.
test.each([
  { why: 'a wide one is shown whole', size: [4000, 1000], place: { scale: 0.25, left: 0, top: 125 } },
  { why: 'a small one is not blown up', size: [100, 100], place: { scale: 1, left: 450, top: 200 } },
  {
    why: 'a long one is as wide as the room, from its top',
    size: [2000, 8000],
    place: { scale: 0.5, left: 0, top: 0 },
  },
])('$why', ({ size: [width, height], place }) => {
  expect(zoomed(width!, height!).store.getState()).toMatchObject(place);
});

test('the point under the pointer stays, and no gap opens beside a large picture', () => {
  const zoom = zoomed(4000, 2000);
  // The scale goes from 0.25 to 1, so left becomes 300 - 300 * 4 = -900 and top 100 - 100 * 4 =
  // -300.
  zoom.zoomAt(4, 300, 100);
  const { scale, left, top } = zoom.store.getState();
  expect([scale, (300 - left) / scale, (100 - top) / scale]).toEqual([1, 1200, 400]);
  // Pans far beyond both edges; left stops at 0 and top at 500 - 2000 = -1500.
  zoom.pan(-9000, 9000);
  expect(zoom.store.getState()).toMatchObject({ left: 0, top: -1500, canPan: true });
  zoom.zoomAt(0.8);
  zoom.zoomAt(1.25);
  expect(zoom.store.getState().scale).toBeCloseTo(1);
  // After zooming by hand a toggle goes back to the fit.
  zoom.toggle();
  expect(zoom.store.getState()).toMatchObject({ scale: 0.25, canPan: false });
});
