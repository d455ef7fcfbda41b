/*
 * Checks where a block from the catalogue lands on a small film: its start, its row, and whether a
 * new row opens for it.
 */
import type { TimelineElement } from '@vantora/studio-contracts/timeline/timelineElement.ts';
import { expect, test } from 'vitest';
import { arrangeClips } from '../tracks/trackRows.ts';
import { blockPlace } from './blockPlace.ts';

const clip = (id: string, track: number, start: number, duration: number, tag = 'video') =>
  ({
    id,
    key: id,
    label: id,
    tag,
    kind: tag === 'video' ? 'video' : 'text',
    start,
    duration,
    track,
    authoredTrack: track,
    zIndex: 0,
  }) as TimelineElement;
/**
 * The film's one cut is at 4, where `harbour` ends and `wake` begins. A transition of 1 second
 * asked for at 9 therefore starts at 3.5, with its middle on that cut.
 */
const film = arrangeClips([clip('harbour', 0, 0, 4), clip('wake', 0, 4, 6), clip('title', 1, 1, 2, 'h1')]);

test.each([
  {
    why: 'a piece begins at the playhead, in front of the pictures',
    tags: [],
    at: 3,
    place: { start: 3, row: 1, opens: true },
  },
  { why: 'it takes a row that is free', tags: [], at: 12, place: { start: 12, row: 1, opens: false } },
  {
    why: 'a transition hides the nearest cut',
    tags: ['transition'],
    at: 9,
    place: { start: 3.5, row: 1, opens: true },
  },
])('$why', ({ at, place, tags }) => {
  expect(blockPlace(film, { tags, duration: 1 }, at)).toEqual({ ...place, duration: 1 });
});
