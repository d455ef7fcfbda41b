/*
 * Checks where in the film's time a change is placed, for elements of the film's own page and for
 * scenes in files of their own.
 */
import { expect, test } from 'vitest';
import { clipEdits } from './clipEdits.ts';
import { pageChanges } from './pageChanges.ts';

const film = (body: string) =>
  `<div id="film" data-composition-id="film" data-start="0" data-duration="20">${body}</div>`;
/**
 * `start` may be a word: it reads as no number, and such a clip has no place in time.
 */
const clip = (start: number | string, length: number, inner = '') =>
  `<div id="a" data-start="${start}" data-duration="${length}" data-composition-src="./a.html">${inner}</div>`;

// The range is that of the clip after the change, 1 to 1 + 2 for the trimmed one, and the former
// range only where the clip is gone.
test.each([
  { why: 'a trimmed clip', before: clip(1, 4), after: clip(1, 2), found: [['index.html#a', [1, 3]]] },
  {
    why: 'words lie where their clip does',
    before: clip(2, 3, '<p id="p">x</p>'),
    after: clip(2, 3, '<p id="p">y</p>'),
    found: [['index.html#p', [2, 5]]],
  },
  { why: 'what is gone lay somewhere', before: clip(1, 4), after: '', found: [['index.html#a', [1, 5]]] },
  { why: 'a start that only the running film knows', before: clip('intro', 4), after: clip('intro', 2), found: [] },
])('$why', ({ before, after, found }) => {
  const edits = clipEdits(film(before), film(after), { 'index.html': pageChanges(film(before), film(after)) });
  expect(edits.map(({ key, range }) => [key, range])).toEqual(found);
});

test('a change in a scene lies where the film plays the scene', () => {
  const page = film(clip(6, 3));
  const edits = clipEdits(page, page, {
    'a.html': [{ kind: 'moved', name: { id: 'b' } }],
    'unused.html': [{ kind: 'moved', name: { id: 'c' } }],
  });
  // The clip starts at 6 and lasts 3. No clip plays `unused.html`, so its change gives no entry.
  expect(edits).toMatchObject([{ key: 'a.html#b', range: [6, 9], section: { key: 'a.html' } }]);
});
