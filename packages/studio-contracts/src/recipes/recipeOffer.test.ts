/*
 * Holds checkRecipeOffer to its exact answers with three small recipes that the cases share and
 * only read, so their order does not matter. The first test goes through refused offers and
 * compares the whole sentence. Since the check stops at the first fault it meets, each of those
 * offers is built to get past the checks that come earlier. The other test covers offers that
 * pass, and what is dropped from them.
 */
import { expect, test } from 'vitest';
import { checkRecipeOffer, type RecipeRules } from './recipeOffer.ts';

const parts = ['cut', 'titles', 'music', 'chapters'].map((k) => ({ k, name: k[0]!.toUpperCase() + k.slice(1) }));
/**
 * The fourth part, chapters, stands in each recipe's `parts` but in no `available` list, which the
 * "not available here" case depends on.
 */
const [cut, titles, music] = parts as [(typeof parts)[0], (typeof parts)[0], (typeof parts)[0]];
/**
 * In clips, cut and titles run unless switched off, and music only when switched on.
 */
const recipes = new Map<unknown, RecipeRules>([
  [
    'clips',
    {
      name: 'Short clips',
      parts,
      available: [{ ...cut, on: true }, { ...titles, on: true }, music],
      needs: 'cut',
      settings: { 'cut.seconds': ['20', '30'], 'music.mood': ['calm'] },
    },
  ],
  ['podcast', { name: 'Podcast', parts, available: [{ ...cut, req: true }], settings: {} }],
  ['footage', { name: 'Footage', parts, available: null, settings: {} }],
]);

// Plain objects inherit `toString` and `constructor`, so these two cases hold that inherited names
// count neither as recipes nor as settings.
test.each<{ given: Parameters<typeof checkRecipeOffer>[0]; problem: string }>([
  { given: { recipe: 'toString' }, problem: 'recipe is one of clips, podcast.' },
  { given: { recipe: 'footage' }, problem: 'Footage is not available. Offer one of clips, podcast.' },
  { given: { recipe: 'clips', on: 'music' }, problem: 'on and off are each a list of part keys.' },
  { given: { recipe: 'podcast', off: ['cut'] }, problem: 'Cut always runs, so it is not switched on or off.' },
  { given: { recipe: 'clips', on: ['chapters'] }, problem: 'Chapters is not available here.' },
  {
    given: { recipe: 'clips', off: ['sound'] },
    problem: 'sound is not a part of Short clips. Its parts: cut, titles, music.',
  },
  { given: { recipe: 'clips', on: ['music'], off: ['music'] }, problem: 'music is in both on and off.' },
  { given: { recipe: 'clips', off: ['cut', 'titles'] }, problem: 'That leaves nothing switched on in Short clips.' },
  { given: { recipe: 'clips', off: ['cut'] }, problem: 'Short clips needs cut on.' },
  {
    given: { recipe: 'clips', values: { constructor: 1 } },
    problem: 'constructor is not a setting of Short clips.',
  },
  {
    given: { recipe: 'clips', values: { 'music.mood': 'calm' } },
    problem: 'music.mood sets music, which is off in Short clips.',
  },
  { given: { recipe: 'clips', values: { 'cut.seconds': 25 } }, problem: 'cut.seconds is one of 20, 30.' },
])('an offer that cannot stand says why: $problem', ({ given, problem }) => {
  expect(checkRecipeOffer(given, recipes)).toEqual({ problem });
});

test('an offer keeps only what it changes, and its values as text', () => {
  // Cut runs anyway and drops out of `on`; music does not, so it stays. The number 30 matches the
  // allowed text "30".
  const given = { recipe: 'clips', on: ['music', 'cut'], off: ['titles'], values: { 'cut.seconds': 30 } };
  expect(checkRecipeOffer(given, recipes)).toEqual({
    offer: { recipe: 'clips', on: ['music'], off: ['titles'], values: { 'cut.seconds': '30' } },
  });
  // Music is off to begin with, so switching it off changes nothing.
  expect(checkRecipeOffer({ recipe: 'clips', off: ['music'] }, recipes)).toMatchObject({ offer: { off: [] } });
});
