/*
 * Checks on a film of 1000 by 500 which layers count as lying beside it.
 */
import { expect, test } from 'vitest';
import type { LayerTarget } from '../studio/layers/layerList.ts';
import { layersBeside } from './beside.ts';

// The last box passes the ground check, as 100 < 500, so it has to be dropped for not crossing an
// edge.
test.each([
  { why: 'a title that reaches over an edge', box: [-200, 100, 600, 80], is: true },
  { why: 'a badge that waits outside', box: [1100, 100, 60, 60], is: true },
  { why: 'a ground that is larger than the film', box: [-10, -10, 1020, 520], is: false },
  { why: 'what ends at the edge', box: [0, 0, 1000, 100], is: false },
] as const)('beside the film is $why: $is', ({ box: [x, y, width, height], is }) => {
  const layer = { rect: { x, y, width, height }, visible: true } as LayerTarget;
  expect(layersBeside([layer], { width: 1000, height: 500 })).toHaveLength(Number(is));
});
