/*
 * Checks the naming and moving rules, the guard that lets a file have one rename under way, and
 * two helpers from other modules that shorten names and wait for a file to stop growing. Most
 * cases are table rows whose last columns hold the expected answer.
 */
import { cutName } from '@vantora/kit/marks/CutName.tsx';
import { expect, test, vi } from 'vitest';
import { checkMediaMove, checkMediaName, renameMediaFile } from './mediaNames.ts';
import { createSteadyCheck } from './steadyFile.ts';

// The third row types the same name in decomposed form. Both sides match once normalized, so the
// old path comes back untouched instead of a composed one.
test.each([
  ['clips/shot.mov', ' take ', 'clips/take.mov'],
  ['a.mp4', 'नमस्ते', 'नमस्ते.mp4'],
  ['cafe\u0301.mp4', 'cafe\u0301', 'cafe\u0301.mp4'],
  ['a.mp4', '  ', 'Enter a file name.'],
  ['a.mp4', '../b', 'Use letters, numbers, spaces, - _ . or ~ in the name.'],
  ['clips', '.media', "Choose another name: this one is the agent's folder."],
  ['clips', 'renders', 'Choose another name: this one is kept out of the media list.'],
])('%s named “%s”', (old, typed, answer) => {
  // An old name without a dot is taken as a folder. The result has one key, `path` or `error`, so
  // its single value fits one column.
  expect(Object.values(checkMediaName(old, typed, !old.includes('.')))).toEqual([answer]);
});

// Slashes are added before comparing: 'a/b/' starts with 'a/' and is refused, while 'ab/' does not
// and is allowed.
test.each([
  ['a/x.png', 'b', false, 'b/x.png'],
  ['a/x.png', '', false, 'x.png'],
  ['a', 'a', true, 'A folder cannot go inside itself.'],
  ['a', 'a/b', true, 'A folder cannot go inside itself.'],
  ['a', 'ab', true, 'ab/a'],
  ['.media', 'a', true, "The agent's folder stays here."],
  ['x.png', 'renders', false, 'Choose a folder shown in the media list.'],
])('%s moved into “%s”', (old, folder, isFolder, answer) => {
  expect(Object.values(checkMediaMove(old, folder, isFolder))).toEqual([answer]);
});

// All three calls start before any answer settles. The second shares the first one's promise, and
// the third is refused without a request, hence one fetch.
test('a file on its way to one place is not told to be at another', async () => {
  const fetched = vi.fn(async () => Response.json({}));
  vi.stubGlobal('fetch', fetched);
  const answers = await Promise.all([
    renameMediaFile('p', 'x.png', 'a/x.png', false, 'move'),
    renameMediaFile('p', 'x.png', 'a/x.png', false, 'move'),
    renameMediaFile('p', 'x.png', 'b/x.png', false, 'move'),
  ]);
  // Restored before the checks, so a failing one leaves no stub behind for later tests.
  vi.unstubAllGlobals();
  expect(answers.map(({ ok }) => ok)).toEqual([true, true, false]);
  expect(fetched).toHaveBeenCalledTimes(1);
});

test.each([
  ['My clip 2', 'My clip', '2'],
  ['clip_0012.mp4', 'clip_', '0012.mp4'],
  ['harbour.webp', 'harbour', '.webp'],
  ['harbour', 'harbour', ''],
])('%s keeps its end', (name, head, tail) => expect(cutName(name)).toMatchObject({ head, tail }));

// `endsAt` is the index of the first size at which the check returns undefined, or -1 if it never
// does. The empty file is given up on at the fortieth look, index 39.
test.each([
  { why: 'one that stands still', sizes: [5, 5], idle: 0, endsAt: 1 },
  { why: 'one that has grown, until it is quiet', sizes: [1, 2, 2, 2], idle: 0, endsAt: -1 },
  { why: 'one that has grown and is quiet', sizes: [1, 2, 2], idle: 9000, endsAt: 2 },
  { why: 'one that stays empty', sizes: Array.from({ length: 50 }, () => 0), idle: 0, endsAt: 39 },
])('waiting for $why', ({ endsAt, idle, sizes }) => {
  // The check remembers earlier sizes, so each row needs its own.
  const check = createSteadyCheck(false);
  expect(sizes.findIndex((size) => check({ size, idle }) === undefined)).toBe(endsAt);
});
