/*
 * Checks the arithmetic behind the strip: where it is placed, which boxes count as obstacles, how
 * far spacing slides, and how long a replaced clip holds its last frame. The functions are called
 * directly with plain boxes and numbers, so no player or store has to be set up.
 */
import type { Place } from '@vantora/studio-contracts/preview/requests.ts';
import type { Box } from '@vantora/studio-contracts/units.ts';
import { expect, test } from 'vitest';
import { placeStrip } from './placeStrip.ts';
import { heldSeconds, replacedWords } from './replaceMedia.ts';
import { lineHeightText, spacingRange } from './spacing.ts';
import { obstaclesIn } from './useObstacles.ts';

const box = (x: number, y: number, width: number, height: number): Box => ({ x, y, width, height });
const whole = box(0, 0, 800, 450);

// With a gap of 10 and a height of 32, a thing at y 200 puts the strip at 200 - 10 - 32 = 158. An
// obstacle from 150 to 190 overlaps that, so the next try is 150 - 42 = 108. In the case beside
// it, the left side is clamped to 8 and still overlaps, which leaves 250 + 200 + 10 = 460.
test.each([
  { why: 'above the thing', pick: box(300, 200, 100, 50), obstacles: [], at: [300, 158, true] },
  { why: 'below what lies at the top', pick: box(300, 10, 100, 50), obstacles: [], at: [300, 70, false] },
  { why: 'inside the picture at its edge', pick: box(0, 200, 40, 50), obstacles: [], at: [8, 158, true] },
  {
    why: 'past what stands above the thing',
    pick: box(300, 200, 100, 50),
    obstacles: [box(250, 150, 200, 40)],
    at: [300, 108, true],
  },
  {
    why: 'beside it, where there is nothing free over or under it',
    pick: box(300, 200, 100, 50),
    obstacles: [box(250, 0, 200, 190), box(250, 260, 200, 190)],
    at: [460, 158, true],
  },
  { why: 'nowhere, where the thing fills the picture', pick: box(0, 0, 800, 450), obstacles: [], at: null },
  {
    why: 'in sight, where the picture is larger than its room',
    pick: box(300, 210, 100, 50),
    obstacles: [],
    room: box(350, 200, 400, 220),
    at: [358, 270, false],
  },
])('the strip stands $why', ({ pick, obstacles, room = whole, at }) => {
  // `place &&` lets a null through, so that the case without a place can be compared with null.
  const place = placeStrip({ pick, obstacles }, room, 300);
  expect(place && [place.left, place.top, place.above]).toEqual(at);
});

test('grounds, hidden things and what is cut off stand in nobody’s way', () => {
  const place = (rect: Box, more: Partial<Place> = {}) =>
    ({ handle: 1, rect, layout: rect, visible: true, ...more }) as unknown as Place;
  // The first reaches 90% of the film both ways and the second is hidden. The third loses 10 above
  // and below and a quarter of 200 at each side; the fourth has no height left.
  const places = [
    place(box(0, 0, 1920, 1000)),
    place(box(10, 10, 50, 50), { visible: false }),
    place(box(100, 100, 200, 100), { clipPath: 'inset(10px 25%)' }),
    place(box(100, 100, 200, 100), { clipPath: 'inset(50% 0)' }),
  ];
  expect(obstaclesIn(places, { width: 1920, height: 1080 })).toEqual([box(150, 110, 100, 80)]);
});

test('spacing is slid as far as suits the size, and a clip that outlasts its new video says so', () => {
  expect([20, 100].map(spacingRange)).toEqual([
    { min: -2, max: 10 },
    { min: -10, max: 50 },
  ]);
  expect([lineHeightText(1.2, null), lineHeightText(1.2, 1.2), lineHeightText(1.35, null)]).toEqual([
    'Auto',
    '1.2',
    '1.35',
  ]);
  // From second 1 at double speed, a 4 s file is used up after (4 - 1) / 2 = 1.5 s, so 4.5 of 6 s
  // are held. A 20 s file outlasts the clip.
  const clip = { duration: 6, playbackStart: 1, playbackRate: 2 };
  expect([4, null, 20].map((seconds) => heldSeconds(clip, seconds))).toEqual([4.5, 0, 0]);
  // The doubled rate comes from an automation lane here: 4 s last for 2, and 4 are held.
  const doubled = JSON.stringify({ version: 1, lanes: [{ target: 'rate', points: [{ t: 0, v: 2 }] }] });
  expect(heldSeconds({ duration: 6, automation: doubled }, 4)).toBe(4);
  expect(replacedWords('a.mp4', 'b.mp4', heldSeconds({ duration: 6 }, 4))).toBe(
    'Replaced a.mp4 with b.mp4 · holds its last frame for 2 s',
  );
});
