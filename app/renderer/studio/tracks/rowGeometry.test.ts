/*
 * Lays out a film with two picture rows, a group of two sounds and a music row, then checks
 * heights, pointer positions and new rows against it. The plain layout, with nothing folded and no
 * lanes open, is shared by the tests as the measure for the folded one and the one with lanes.
 */
import { expect, test } from 'vitest';
import { rowAtPointer } from './clipMoves.ts';
import { clips } from './clips.testkit.ts';
import { GROUP_HEAD, layOutTracks, ROW_GAP } from './rowGeometry.ts';

const harbour = { audioGroup: 'harbour', audioGroupLabel: 'Harbour' };
const film = clips(
  ['title', 1, 0, 4],
  ['scene', 0, 0, 4],
  ['gulls~', 2, 0, 4, harbour],
  ['engine~', 3, 0, 4, harbour],
  ['music', 4, 0, 8],
);
const open = layOutTracks(film, new Set(), new Map());
const head = GROUP_HEAD + ROW_GAP;

test('a group’s head stands above its first row, and the place above it is the head’s', () => {
  const { geometry, groups } = open;
  expect(groups).toMatchObject([{ id: 'harbour', label: 'Harbour', rows: [2, 3], volume: 1 }]);
  const bottomOfScene = geometry.getRowTop(1) + geometry.getRowHeight(1) + ROW_GAP;
  expect(geometry.getRowTop(2)).toBe(bottomOfScene + head);
  expect(geometry.getPlaceTop(2)).toBe(bottomOfScene);
  expect(geometry.getRowFromY(bottomOfScene + 5)).toBe(2);
  // A grouped row and its gap are 26 + 3 = 29 pixels, so 14.5 is half way down.
  expect(geometry.getRowFromY(geometry.getRowTop(3) + 14.5)).toBeCloseTo(3.5);
});

test('folded, its rows take no place and no pointer', () => {
  const { geometry } = layOutTracks(film, new Set(['harbour']), new Map());
  // Both rows lose their 26 pixels and their gap, but the head stays.
  expect(geometry.height).toBe(open.geometry.height - 2 * (26 + ROW_GAP));
  expect(Math.floor(geometry.getRowFromY(geometry.getRowTop(4) + 5))).toBe(4);
  // The pointer is on the folded group's head; the next row with a height is 4.
  expect(geometry.getRowFromY(geometry.getPlaceTop(2) + 5)).toBe(4);
});

test('no new row opens between a group’s rows', () => {
  const music = film.at(-1)!;
  // 3.05 is just below the edge between the group's two rows, 3.95 just above the group's end,
  // where a new row may open.
  expect(rowAtPointer(music, 3.05, open.rows)).toEqual({ row: 3, insertRow: null });
  expect(rowAtPointer(film[2]!, 3.95, open.rows)).toMatchObject({ insertRow: 4 });
});

test('open lanes hang below their row, and no new row opens between them', () => {
  const range = { label: 'Volume', min: 0, max: 1, step: 0.01, unit: '', scale: 'linear', default: 1 } as const;
  const lane = { kind: 'envelope' as const, id: 'volume', name: 'Volume', range, points: [] };
  const { geometry, lanes } = layOutTracks(film, new Set(), new Map([['gulls~', [lane]]]));
  expect(lanes[2]).toMatchObject([{ name: 'Volume', height: 52 }]);
  expect(geometry.getRowTop(3)).toBe(open.geometry.getRowTop(3) + 52);
  // 66 pixels down is past the row's own 26 and within its lane, where the fraction stops at 0.5.
  expect(geometry.getRowFromY(geometry.getRowTop(2) + 26 + 40)).toBe(2.5);
});
