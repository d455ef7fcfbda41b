/*
 * Checks how two films are told apart clip by clip, with small films that differ in one chosen
 * thing. `film` builds the page and its clips from the same options, so that both agree, and the
 * tests read the words of each row and the stretches joined from them.
 */
import type { TimelineElement } from '@vantora/studio-contracts/timeline/timelineElement.ts';
import { expect, test } from 'vitest';
import { differingStretches, filmDifferences } from './filmDifferences.ts';

/**
 * Each option left out takes the default of `film`, so a case names only what it changes.
 */
interface Made {
  top?: number;
  end?: number;
  words?: string;
  leaves?: number;
  more?: string;
}

/** A film of a harbour with a title, and a card from a page of its own. */
function film({ end = 5, leaves = 4, more = '', top = 10, words = 'First boat' }: Made = {}) {
  const html = `<style>#title { top: ${top}px }</style>
    <section id="harbour" data-start="0" data-duration="${end}"><h2 id="title" data-start="1" data-duration="3" data-vna-id="${top}">${words}</h2></section>
    <div id="card" data-start="6" data-duration="2"></div>${more}
    <script>tl.to("#harbour-far", { x: 1 });
tl.to("#title", { opacity: 0 }, ${leaves});</script>`;
  // Only the fields given here are filled; the cast stands for the rest of the element.
  const clip = (key: string, start: number, duration: number, facts = {}) =>
    ({ key, domId: key, label: key, start, duration, ...facts }) as TimelineElement;
  // The extra markup is always the sound, so its clip comes with it, from 2 to 10.
  const extra = more && [clip('music', 2, 8)];
  const clips = [
    clip('harbour', 0, end),
    clip('title', 1, 3),
    clip('card', 6, 2, { compositionSrc: 'card.html' }),
    ...(extra || []),
  ];
  return { html, clips };
}

test.each<{
  why: string;
  mine?: Made;
  theirs?: Made;
  rows: string[];
  scenes?: [string, { mine: boolean; theirs: boolean }][];
}>([
  { why: 'edit ids are nobody’s change', rows: [] },
  { why: 'a rule moves a title', theirs: { top: 600 }, rows: ['title: - | title has changed'] },
  { why: 'a tween is another', mine: { leaves: 3 }, rows: ['title: title has changed | -'] },
  {
    why: 'both have other words',
    mine: { words: 'Early boat' },
    theirs: { words: 'Last boat' },
    rows: ['title: title: Early boat | title: Last boat'],
  },
  { why: 'a scene is shorter, and its title is as it was', mine: { end: 4 }, rows: ['harbour: harbour lasts 4 s | -'] },
  {
    why: 'one side has a sound more',
    theirs: { more: '<audio id="music" data-start="2"></audio>' },
    rows: ['music: - | music is new'],
  },
  {
    why: 'the page of a scene is another',
    scenes: [['card.html', { mine: false, theirs: true }]],
    rows: ['card: - | card has changed'],
  },
])('$why', ({ mine, rows, scenes = [], theirs }) => {
  // The common beginning is the film with all defaults. A side without options equals it and must
  // have no words, while the other side is told as changed.
  const told = filmDifferences({ mine: film(mine), theirs: film(theirs), start: film().html, scenes: new Map(scenes) });
  expect(told.map((row) => `${row.key}: ${row.mine.words ?? '-'} | ${row.theirs.words ?? '-'}`)).toEqual(rows);
});

test('without what both began from, each side is told; stretches that touch are one', () => {
  // With no beginning to measure against, nobody can say who changed what, so even the side that
  // kept its defaults gets words.
  const told = filmDifferences({
    ...{ mine: film({ end: 4 }), theirs: film({ top: 600 }), start: null },
    scenes: new Map([['card.html', { mine: true, theirs: true }]]),
  });
  expect(told.map(({ mine, theirs }) => [mine.words, theirs.words])).toEqual([
    ['harbour lasts 4 s', 'harbour lasts 5 s'],
    ['title: First boat', 'title: First boat'],
    ['card', 'card'],
  ]);
  // The harbour runs from 0 to 4 in one film and to 5 in the other, and the title from 1 to 4 lies
  // inside, which makes 0 to 5. The card from 6 to 8 does not touch that and stays apart.
  expect(differingStretches(told)).toEqual([
    { start: 0, end: 5 },
    { start: 6, end: 8 },
  ]);
});
