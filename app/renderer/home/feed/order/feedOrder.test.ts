/*
 * Checks the order of the Home feed with small made-up libraries, from the mixing of motion,
 * footage and templates to the daily order and the order by taste. Most cases build moments whose
 * ids carry kind and place, so that an expected order can be written as a line of ids. The last
 * two share one library of sixty, which is handed over unsorted so that a moment's place says what
 * it is.
 */
import type { Moment } from '@vantora/studio-contracts/bridge/areas/moments.ts';
import { expect, test } from 'vitest';
import { feedForMode, mixFeed } from './feedForMode.ts';
import { orderMoments } from './orderMoments.ts';
import { rankByTaste } from './rankByTaste.ts';

const some = (count: number, kind: 'm' | 'a'): Moment[] =>
  Array.from({ length: count }, (_, place) => ({ id: `${kind}${place}`, role: kind === 'a' ? 'a-roll' : 'title' }));
const ids = (moments: readonly Moment[]) => moments.map(({ id }) => id).join(' ');

// Footage is passed in ahead of motion, so the expected order can't come from the input. With
// seven pieces of motion, a0 goes behind place 1 and a1 behind place 6; a2 finds no further place
// and comes last.
test.each([
  { why: 'footage stands behind every fifth', motion: 7, footage: 3, all: 'm0 m1 a0 m2 m3 m4 m5 m6 a1 a2' },
  { why: 'without motion there is footage alone', motion: 0, footage: 2, all: 'a0 a1' },
  { why: 'one piece of motion comes first', motion: 1, footage: 2, all: 'm0 a0 a1' },
])('$why', ({ all, footage, motion }) => {
  expect(ids(feedForMode([...some(footage, 'a'), ...some(motion, 'm')], 'all'))).toBe(all);
});

test('templates stand behind every fourth moment, the rest at the end', () => {
  const templates = Array.from({ length: 5 }, (_, place) => ({ name: `t${place}`, title: '' }));
  const feed = mixFeed(some(8, 'm'), templates).map(({ moment, template }) => moment?.id ?? template!.name);
  expect(feed.join(' ')).toBe('m0 m1 m2 m3 t0 m4 m5 m6 m7 t1 t2 t3 t4');
});

const x = { url: 'https://x.com/a', handle: 'a' };
/**
 * Places 30 to 59 came a day after the first thirty. Every odd place shares the mechanic 'counts'
 * while each even one has its own, and only m50 is featured. Without `x`, `isShown` would drop
 * them all, as their role is not 'a-roll'.
 */
const library = some(60, 'm').map((moment, place) => ({
  ...moment,
  x,
  added: Date.UTC(2026, 0, place < 30 ? 1 : 2),
  mechanic: place % 2 ? 'counts' : `${place}`,
  featured: place === 50,
}));

test('a day has one order, with what is featured and what came last in front', () => {
  const monday = orderMoments(library, '2026-01-05');
  expect(orderMoments([...library], '2026-01-05')).toEqual(monday);
  expect(orderMoments(library, '2026-01-06')).not.toEqual(monday);
  expect(monday[0]!.id).toBe('m50');
  expect(monday.slice(0, 30).every(({ added }) => added === Date.UTC(2026, 0, 2))).toBe(true);
});

test('taste brings its like forward, never two alike in a row, and leaves pinned ones and the unknown a place', () => {
  const taste = { seed: 's', actions: ['m1', 'm3', 'm5', 'm7'].map((moment) => ({ moment })) };
  const ranked = rankByTaste(library, taste, '2026-01-05')!;
  expect(ranked[50]!.id).toBe('m50');
  const counts = ranked.map(({ mechanic }) => mechanic === 'counts');
  // Only the first 20 are checked, since further down the unlike ones may run out and
  // `rankByTaste` then accepts a like one.
  expect(counts.slice(0, 20).some((one, place) => one && counts[place + 1])).toBe(false);
  // Index 4 is the fifth pick, which is a discovery, so it must not be one of the four already
  // taken.
  expect(taste.actions.some(({ moment }) => moment === ranked[4]!.id)).toBe(false);
  expect(new Set(ranked).size).toBe(library.length);
  expect(rankByTaste(library, { seed: 's', actions: [] }, '2026-01-05')).toBeUndefined();
});
