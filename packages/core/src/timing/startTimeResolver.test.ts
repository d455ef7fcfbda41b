/*
 * Parses small pages with HtmlDocument and compares the seconds that come back. The first group
 * places an element x in different surroundings and asks a new resolver for its start in the whole
 * film. The other two tests look at length: once as read from a page's markup, once as chosen from
 * candidates that are handed in.
 */
import { expect, test } from 'vitest';
import { HtmlDocument } from '@vantora/parsers/html/document.ts';
import { chooseCompositionDuration, clipEndsDuration, staticCompositionDuration } from './compositionDuration.ts';
import { createRuntimeStartTimeResolver } from './startTimeResolver.ts';

/**
 * The root has no composition above it, so the absolute start of a direct child counts from 0.
 */
const film = (body: string, root = '') => new HtmlDocument(`<div data-composition-id="main" ${root}>${body}</div>`);

// In the first two cases the host's 4 plus 1 gives 5. In the third, a ends at 1 + 2 = 3 and the
// offset makes it 3.5, without the card's 2 on top. In the fourth, the inner a starts at 2 + 1 and
// ends at 4, where the outer one would give 8.
test.each([
  {
    why: 'times inside a mount count from its host, also where the mounted root says 0',
    body: `<div data-composition-id="host" data-start="4"><div data-composition-id="card" data-start="0">
      <p id="x" data-start="1"></p></div></div>`,
    start: 5,
  },
  {
    why: 'a mounted root without a start begins with its host',
    body: `<div data-composition-src="a.html" data-start="4"><div data-composition-id="card">
      <p id="x" data-start="1"></p></div></div>`,
    start: 5,
  },
  {
    why: 'a reference out of a mount is a moment of the film',
    body: `<p id="a" data-start="1" data-duration="2"></p>
      <div data-composition-id="card" data-start="2"><p id="x" data-start="a + 0.5"></p></div>`,
    start: 3.5,
  },
  {
    why: 'an id of the own composition comes first',
    body: `<p id="a" data-start="7" data-duration="1"></p><div data-composition-id="card" data-start="2">
      <p id="a" data-start="1" data-duration="1"></p><p id="x" data-start="a"></p></div>`,
    start: 4,
  },
  {
    why: 'two that wait for each other end at the fallback',
    body: `<p id="x" data-start="y"></p><p id="y" data-start="x"></p>`,
    start: 0,
  },
])('$why', ({ body, start }) => {
  const page = film(body);
  const resolver = createRuntimeStartTimeResolver({ documentRef: page });
  expect(resolver.resolveStartForElement(page.getElementById('x')!)).toBe(start);
});

test('a film lasts until its last clip ends, and declares its length where it can', () => {
  const clips = '<video data-start="1" data-duration="4"></video><p data-start="6" data-duration="1"></p>';
  expect(staticCompositionDuration(film('<p data-start="6" data-duration="1"></p>'))?.durationSeconds).toBe(7);
  // The declared 9 wins over the clips, which end at 5 and 7.
  expect(staticCompositionDuration(film(clips, 'data-duration="9"'))?.durationSeconds).toBe(9);
  expect(staticCompositionDuration(new HtmlDocument('<p>no film</p>'))).toBeNull();
});

test('the length of a composition is chosen from what is known', () => {
  const choose = (timeline: number, floors: number[]) =>
    chooseCompositionDuration({ declared: 0, timeline: () => timeline, floors: () => floors, derived: () => 1 });
  expect(choose(12, [10, 15])).toEqual({ seconds: 15, from: 'floor', floorIndex: 1 });
  expect(choose(20, [10, 15])).toMatchObject({ seconds: 20, from: 'timeline' });
  // A timeline of 1e9 seconds is passed over, although it is longer than the floor.
  expect(choose(1e9, [10])).toMatchObject({ seconds: 10, from: 'floor' });
  expect(choose(1e9, [])).toMatchObject({ seconds: 1, from: 'derived' });
  expect(clipEndsDuration({ clipEndsSeconds: [null, null] }).reason).toBe("every clip's length is still pending");
});
