/*
 * Checks how a film's declared length follows its clips, through edits made on page text. The
 * first table lengthens a film, changes its clips and lets it end again, which relies on the
 * earlier length that lengthenFilm leaves on the root. The second has no such note, so only
 * footage that reached the end before the edit can shorten the film.
 */
import { expect, test } from 'vitest';
import { endsWithFootage, endWithClips, lengthenFilm } from './filmSize.ts';
import { openSource } from './openSource.ts';

const clip = (id: string, start: number, duration: number) =>
  `<p id="${id}" data-start="${start}" data-duration="${duration}"></p>`;
const film = (duration: number, ...clips: string[]) =>
  `<div data-composition-id="film" data-duration="${duration}">${clips.join('')}</div>`;
/**
 * Needs data-duration right after the id; without a match it gives NaN, which fails the
 * comparison.
 */
const lengthOf = (html: string) => Number(/id="film" data-duration="([\d.]+)"/.exec(html)?.[1]);

test.each([
  { why: 'with its last clip', from: film(20, clip('a', 0, 12)), left: clip('b', 12, 18), length: 30 },
  { why: 'never before its own end', from: film(20, clip('a', 0, 12)), left: '', length: 20 },
  { why: 'with its clips alone, where it began empty', from: film(5), left: clip('b', 0, 3), length: 3 },
  { why: 'where an agent has put its end since', from: film(20), left: '', length: 40, agent: 40 },
])('a film that a long clip had made longer ends $why', ({ from, left, length, agent }) => {
  const source = openSource(from);
  lengthenFilm(source, 60);
  let grown = source.text();
  expect(lengthOf(grown)).toBe(60);
  if (agent) grown = grown.replace('data-duration="60"', `data-duration="${agent}"`);
  // Puts the remaining clip last inside the root.
  const edited = openSource(grown.replace('</div>', `${left}</div>`));
  // With false, the length before growing is the lower limit: 20 stays 20 though the last clip
  // ends at 12.
  endWithClips(edited, false);
  expect(lengthOf(edited.text())).toBe(length);
});

const shot = (start: number, duration: number) => `<video data-start="${start}" data-duration="${duration}"></video>`;

// A title counts towards the new end, but not towards whether footage led to the old one. With no
// clips left the end would be 0, which is never written.
test.each([
  { why: 'its last footage is cut', from: [shot(0, 12), shot(12, 8)], left: [shot(0, 12)], length: 12 },
  { why: 'a title runs on behind it', from: [shot(0, 20), clip('a', 0, 15)], left: [clip('a', 0, 15)], length: 15 },
  { why: 'only its title goes', from: [clip('a', 0, 20)], left: [clip('a', 0, 3)], length: 20 },
  { why: 'something else fills its end', from: [shot(0, 12)], left: [shot(0, 9)], length: 20 },
  { why: 'nothing is left', from: [shot(0, 20)], left: [], length: 20 },
])('a film of 20 s that says its length lasts $length s once $why', ({ from, left, length }) => {
  const edited = openSource(film(20, ...left));
  // Has to be asked of the page before the edit, since the footage may be gone afterwards.
  endWithClips(edited, endsWithFootage(openSource(film(20, ...from))));
  expect(lengthOf(edited.text())).toBe(length);
});
