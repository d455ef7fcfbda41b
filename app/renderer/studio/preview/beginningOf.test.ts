/*
 * Asks at second 9 of a film where a file's own pictures begin: at its mount, or at 0 without one.
 */
import { expect, test } from 'vitest';
import { beginningOf } from './beginningOf.ts';

const mount = (start: number) => ({ start, duration: 3, compositionSrc: 'card.html' });

test.each([
  { why: 'the film itself', file: 'index.html', elements: [mount(4)], begins: 0 },
  { why: 'a scene, from its mount', file: 'card.html', elements: [mount(4)], begins: 4 },
  { why: 'the mount that is on the screen', file: 'card.html', elements: [mount(1), mount(8)], begins: 8 },
  {
    why: 'a scene that is open by itself',
    file: 'card.html',
    elements: [{ start: 1, duration: 2, sourceFile: 'card.html' }],
    begins: 0,
  },
])('pictures of what is chosen count from its beginning: $why', ({ file, elements, begins }) => {
  // At 9 the mount from 4 to 7 is over, so its 4 comes from the fallback to the first mount.
  expect(beginningOf(file, 9, elements)).toBe(begins);
});
