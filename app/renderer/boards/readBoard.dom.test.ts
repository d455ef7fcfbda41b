/*
 * Checks how `readBoard` picks, orders, names and times the frames of a page.
 */
import { expect, test } from 'vitest';
import { readBoard } from './readBoard.ts';

test('a board has a frame for each clip of its page, in their order, whatever lies in them', () => {
  // The clip at 4 comes first in the page but second by time. The paragraph within a clip and the
  // audio must not become frames.
  const { frames, height, width } = readBoard(`
    <div data-composition-id="storyboard" data-width="1080" data-height="1920" data-start="0" data-duration="9">
      <div data-start="4" data-label="3 The boat"></div>
      <div data-start="0" data-duration="4" data-label="1 The queue"><p data-start="1" data-duration="1">40</p></div>
      <audio data-start="0" data-duration="9"></audio>
    </div>`);
  expect([width, height]).toEqual([1080, 1920]);
  // The boat names no duration and gets 2 seconds.
  expect(frames).toMatchObject([
    { number: 1, title: 'The queue', seconds: 4 },
    { number: 2, title: 'The boat', seconds: 2, markup: '' },
  ]);
});
