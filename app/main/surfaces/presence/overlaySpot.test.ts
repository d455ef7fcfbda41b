/*
 * Checks where the overlay stands on two screens side by side, each with 30 points at the top
 * outside its work area. It covers a first start, a saved spot, a lost screen and a spot out of
 * range.
 */
import type { Display } from '@vantora/shell/types.ts';
import { expect, test } from 'vitest';
import { nibOf, placeOverlay } from './overlaySpot.ts';

const display = (left: number, width: number, height: number, primary = false): Display => {
  const bounds = { left, top: 0, width, height };
  return { bounds, workArea: { ...bounds, top: 30, height: height - 30 }, primary };
};
const large = display(0, 1920, 1080, true);
const second = display(1920, 1280, 1024);

test('he stands where he was put, opens into the screen, and comes along when a screen is gone', () => {
  expect(placeOverlay(undefined, [large, second])).toMatchObject({ side: { x: 'left', y: 'up' } });
  const put = placeOverlay({ nib: { x: 2000, y: 100 }, box: second.workArea }, [large, second])!;
  expect(put).toMatchObject({ side: { x: 'right', y: 'down' }, spot: { nib: { x: 2000, y: 100 } } });
  expect(nibOf(put.at, put.side)).toEqual({ x: 2000, y: 100 });

  // His share of the lost area is kept: (2000 − 1920) / 1280 × 1920 gives 120, and 30 + (100 − 30)
  // / 994 × 1050 rounds to 104.
  const { spot } = placeOverlay(put.spot, [large])!;
  expect([spot.box, spot.nib.x, spot.nib.y]).toEqual([large.workArea, 120, 104]);
  expect(placeOverlay({ nib: { x: -50, y: 5000 }, box: large.workArea }, [large])?.spot.nib).toEqual({
    x: 34,
    y: 1046,
  });
  expect(placeOverlay(undefined, [])).toBeUndefined();
});
