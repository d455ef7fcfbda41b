/*
 * Checks the filter logic of wallView on three small ideas: passing and order, counts per value,
 * the best removal, the presses of a motion and suggestions from words.
 */
import { expect, test } from 'vitest';
import {
  bestRemoval,
  motionPressed,
  optionsOf,
  suggestionsFor,
  wallView,
  withoutWord,
  type Picks,
} from './wallView.ts';

/**
 * The title doubles as key, so results read as titles. `more` goes into the text alone: it can be
 * found but earns no score.
 */
const idea = (title: string, kind: string, motion: string, more = '') => ({
  key: title,
  title,
  text: `${title} ${more}`.toLowerCase(),
  values: { kind: [kind], motion: [motion] },
});
/**
 * The kind is not part of the text, so "map" does not find "Route to Holm" although its kind is
 * "Maps".
 */
const ideas = [
  idea('Route to Holm', 'Maps', 'draws', 'by mara'),
  idea('Harbour map', 'Maps', 'zooms'),
  idea('Crossings', 'Numbers', 'counts', 'a map of figures'),
];
/**
 * Keeps first, then sorts by score; without words there is no score and the given order stays.
 */
const shown = (query: string, picks: Picks) => {
  const { keep, score } = wallView(ideas, query, picks);
  const kept = ideas.filter(({ key }) => keep(key)).map(({ key }) => key);
  return score ? kept.toSorted((a, b) => score(b) - score(a)) : kept;
};

// For "map", "Harbour map" scores 2 for its title and "Crossings" 0, since only its text has the
// word.
test.each([
  { why: 'a name comes before what is said of an idea', query: 'map', picks: {}, is: ['Harbour map', 'Crossings'] },
  { why: 'blanks are no words', query: '  ', picks: {}, is: ['Route to Holm', 'Harbour map', 'Crossings'] },
  {
    why: 'values of one facet add up',
    query: '',
    picks: { motion: ['draws', 'counts'] },
    is: ['Route to Holm', 'Crossings'],
  },
  { why: 'facets narrow each other', query: '', picks: { kind: ['Maps'], not: ['zooms'] }, is: ['Route to Holm'] },
])('$why', ({ is, picks, query }) => expect(shown(query, picks)).toEqual(is));

test('a value says how many it would show, and the way out is the one that shows most', () => {
  const picks = { kind: ['Numbers'], motion: ['draws'] };
  // Counts for a facet ignore what is picked in it: with "draws" alone in force, "Maps" would show
  // one idea and "Numbers" none.
  const view = wallView(ideas, '', picks);
  expect([view.count, optionsOf(view, picks, 'kind')]).toEqual([
    0,
    [
      ['Maps', 1],
      ['Numbers', 0],
    ],
  ]);
  // With "map", lifting "draws" leaves "Crossings". Lifting "Numbers" leaves nothing, as the idea
  // that draws lacks the word.
  expect(bestRemoval(wallView(ideas, 'map', picks), picks)).toEqual({
    condition: { key: 'motion', value: 'draws', out: false },
    count: 1,
  });
});

// The third press leaves empty lists rather than no keys; wallView treats both as nothing picked.
test('a motion is wanted, then left out, then neither', () => {
  const once = motionPressed({}, 'draws');
  const twice = motionPressed(once, 'draws');
  expect([once, twice, motionPressed(twice, 'draws')]).toEqual([
    { motion: ['draws'] },
    { motion: [], not: ['draws'] },
    { motion: [], not: [] },
  ]);
});

test('words that name a filter become one', () => {
  // "map" begins "Maps", while "holm" begins no value. A value already picked is not suggested
  // again.
  const [first] = suggestionsFor(wallView(ideas, 'map Holm', {}), {});
  expect(first).toEqual({ key: 'kind', value: 'Maps', word: 'map' });
  expect(withoutWord('Map Holm', 'map')).toBe('Holm');
  expect(suggestionsFor(wallView(ideas, 'map', { kind: ['Maps'] }), { kind: ['Maps'] })).toEqual([]);
});
