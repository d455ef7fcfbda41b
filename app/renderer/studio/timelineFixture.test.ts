/*
 * Checks that the fixture's page text and its clip list agree.
 */
import { expect, test } from 'vitest';
import { readLayerAnimations } from './animation/layerAnimations.ts';
import { buildTimelineFixture } from './timelineFixture.ts';
import { allKeyframes } from './tracks/clipLanes.ts';

test('clips by which open lanes are timed have keyframes in their page', () => {
  const { elements, expandedClipIds, html } = buildTimelineFixture({
    profile: 'keyframe-heavy-expanded',
    elementCount: 30,
  });
  const last = elements.at(-1)!;
  // Clip 29 starts at floor(29 / 12) * 2 = 4; its tween names 0%, 50% and 100%.
  expect(allKeyframes(readLayerAnimations(html, { id: last.id }), last)?.markers).toHaveLength(3);
  expect(expandedClipIds.has(last.key)).toBe(true);
});
