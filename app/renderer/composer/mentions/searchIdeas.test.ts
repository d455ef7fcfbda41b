/*
 * Checks searchIdeas on a small fixed set of moments, templates and saved ideas, comparing only
 * the names and their order. Each case gives a query and a view.
 */
import type { Inspiration } from '@vantora/studio-contracts/bridge/areas/inspirations.ts';
import { expect, test } from 'vitest';
import { searchIdeas, type IdeaView } from './searchIdeas.ts';

/**
 * The first moment has no role, so it counts as motion; the second is the only footage.
 */
const moments = [
  { id: 'm1', name: 'Route on a map' },
  { id: 'm2', name: 'First light', role: 'a-roll' },
];
/**
 * For "map" the second fits better than the first, so the expected order shows the sorting.
 */
const templates = [
  { name: 'harbour-map', title: 'A map of the harbour' },
  { name: 'map', title: 'Map' },
];
const save = (id: string, title: string, more: Partial<Inspiration> = {}): Inspiration => ({
  ...{ id, source: 'link', title, poster: '', savedAt: 0, folders: [] },
  ...more,
});
/**
 * The second save points to moment m1 and lies in no folder, which serves both the folder case and
 * the check for doubles.
 */
const saved = [save('s1', 'Boat race', { folders: ['Boats'] }), save('s2', 'Route on a map', { moment: { id: 'm1' } })];

test.each<{ why: string; query: string; view: IdeaView; is: string[] }>([
  { why: 'a folder shows what lies in it', query: '', view: { saved: 'Boats' }, is: ['Boat race'] },
  { why: 'and one for what lies in none', query: '', view: { saved: '' }, is: ['Route on a map'] },
  {
    why: 'words find everything from there, saved ideas first and none twice',
    query: 'map',
    view: { saved: 'Boats' },
    is: ['Route on a map', 'Map', 'A map of the harbour'],
  },
  { why: 'each word may stand anywhere', query: 'MAP route', view: { kind: 'motion' }, is: ['Route on a map'] },
  { why: 'a kind is kept to', query: '', view: { kind: 'a-roll' }, is: ['First light'] },
])('$why', ({ is, query, view }) => {
  expect(searchIdeas({ moments, templates, saved }, query, view).map(({ name }) => name)).toEqual(is);
});
