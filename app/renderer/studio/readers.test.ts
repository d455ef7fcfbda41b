/*
 * Feeds small readers and planners of the studio with text or clips and compares what comes back.
 * Many inputs are edge cases, such as malformed escapes and missing fields. The last test alone
 * writes to the shared studio store.
 */
import { insetClipPath, parseInsetClipPath } from '@vantora/core/contract/crop.ts';
import { readRotateDegrees } from '@vantora/core/frame/geometry.ts';
import { readTranslate, translateText } from '@vantora/core/frame/movement.ts';
import { parseBeatsFile } from '@vantora/core/sound/beatsFile.ts';
import { sortByCategory } from '@vantora/studio-contracts/blockCategories.ts';
import { expect, test } from 'vitest';
import { clips } from './tracks/clips.testkit.ts';
import { planCloseAllGaps } from './tracks/gaps.ts';
import { keyframeMarkers, markerAt } from './animation/keyframeMarkers.ts';
import { readLayerAnimations } from './animation/layerAnimations.ts';
import { pathOfFile } from './frameToken.ts';
import { layerLabelOf } from './layers/layerLabel.ts';
import { readTextStyle } from './layers/textStyle.ts';
import { selectAtPlayhead, useStudio } from './store/studioStore.ts';

// The segment ~t0k, the query and the fragment drop away and %20 is decoded, while the lone % of
// 100%.png, which is no valid escape, must stay. A blob address is no file even with /preview/ in
// it.
test.each([
  ['http://h/api/projects/p/preview/~t0k/assets/a%20b.mp4?vna-proxy=auto', 'assets/a b.mp4'],
  ['/api/projects/p/preview/comp/scenes/a.html#x', 'scenes/a.html'],
  ['./assets/100%.png', 'assets/100%.png'],
  ['blob:http://h/preview/x', undefined],
  ['https://elsewhere/a.mp4', undefined],
])('%s shows %s', (address, path) => expect(pathOfFile(address)).toBe(path));

// Long words are cut to 39 units and an ellipsis. After 38 letters that cut would halve the first
// emoji, which takes two units, so it falls away whole.
test.each<[[string, string][], string, string]>([
  [
    [
      ['data-composition-id', 'main'],
      ['data-composition-src', 'scenes/end_card.html'],
    ],
    '',
    'End card',
  ],
  [[['class', 'big-title x']], 'Hi', 'Big title'],
  [[], 'a'.repeat(41), `${'a'.repeat(39)}…`],
  [[], `${'a'.repeat(38)}🎬🎬🎬`, `${'a'.repeat(38)}…`],
  [[], ' ', 'div'],
])('%j with the words "%s" is called %s', (attributes, text, label) => {
  expect(layerLabelOf({ attributes, text, tag: 'div' })).toBe(label);
});

test('what a browser tells of turns, shifts, crops and words is read', () => {
  // An axis of 0 0 -1 points away from the viewer, so its 90 degrees read as -90; a turn about x
  // is none in the plane of the picture.
  expect(['45deg', '0 0 -1 90deg', 'x 90deg', 'none'].map(readRotateDegrees)).toEqual([45, -90, 0, 0]);
  const moved = translateText(readTranslate('calc(-50% - 4px) min(10%, 5px)'), { x: 10, y: 1 });
  expect(moved).toBe('calc(-50% + 6px) calc(min(10%, 5px) + 1px)');
  const crop = parseInsetClipPath('INSET(10px 25% round 8px)', { width: 80, height: 50 })!;
  expect(insetClipPath(crop, crop.round)).toBe('inset(10px 20px 10px 20px round 8px)');
  const styles = {
    'font-family': '"A B", serif',
    'font-size': '20.4px',
    'line-height': '30.6px',
    color: 'rgba(255, 0, 16, 0.5)',
  };
  // The line height comes from the unrounded size, 30.6 / 20.4 = 1.5; the rounded 20 would give
  // 1.53.
  expect(readTextStyle(styles, '@font-face { font-family: "A B"; font-weight: 300 500 }')).toMatchObject({
    size: 20,
    colorHex: '#ff0010',
    weight: '400',
    weights: [300, 400, 500],
    lineHeight: 1.5,
  });
});

test('beats of a file, and blocks of the catalogue', () => {
  // Strength 3 is held to 1, a beat without a time is dropped, and one without a strength gets
  // 0.5.
  const beats = [{ time: 1, strength: 3 }, { strength: 1 }, { time: 2 }];
  expect(parseBeatsFile(JSON.stringify({ version: 1, beats }))).toEqual({ times: [1, 2], strengths: [1, 0.5] });
  expect(parseBeatsFile(JSON.stringify({ version: 2, beats }))).toBeNull();
  const blocks = sortByCategory([{ tags: ['effect', 'webgl'] }, { tags: ['transition', 'captions'] }, {}]);
  expect(blocks.map(({ category }) => category)).toEqual(['scenes', 'captions', 'vfx']);
});

test('keyframes of two animations at one moment are one marker of the clip', () => {
  const html = `<p id="a"></p><script>const tl = gsap.timeline();
tl.to("#a", { x: 1, duration: 1 }, 2); tl.to("#a", { opacity: 0, duration: 3 }, 3);</script>`;
  // The tweens run from 2 to 3 and from 3 to 6. In a clip from 2 to 6 that is 0, 25 and 100
  // percent, where 25 is the end of one and the start of the other.
  const markers = keyframeMarkers(readLayerAnimations(html, { id: 'a' }), { start: 2, duration: 4 });
  expect(markers.map(({ percentage }) => percentage)).toEqual([0, 25, 100]);
  expect(markerAt(markers, 25.1)?.places.map(({ percentage }) => percentage)).toEqual([100, 0]);
});

test('a keyframe is reached at its time, whatever ease its timeline gives to plain tweens', () => {
  const html = `<p id="a"></p><script>const tl = gsap.timeline({ defaults: { ease: "power4.in" } });
tl.to("#a", { keyframes: { "50%": { x: 1 }, "100%": { x: 0 } }, duration: 2 }, 1);</script>`;
  expect(readLayerAnimations(html, { id: 'a' })[0]!.keyframes[0]!.time).toBe(2);
});

test('all gaps of a row close, and what is on at a time is chosen', () => {
  // The last number is an end: a, b and c last 1, 1 and 2 seconds, so closed up they start at 0, 1
  // and 2.
  const elements = clips(['a', 1, 1, 2], ['b', 1, 4, 5], ['c', 1, 5, 7], ['d', 0, 0, 9]);
  expect(planCloseAllGaps(elements, 0).map(({ updates }) => updates.start)).toEqual([0, 1, 2]);
  useStudio.getState().setElements(elements);
  // b ends at 5 where c starts, and d runs through it; two chosen means that b and c do not both
  // count.
  selectAtPlayhead(5);
  expect(useStudio.getState().selectedElementIds.size).toBe(2);
});
