import { expect, test } from 'vitest';
import { endWithClips, lengthenFilm } from './filmSize.ts';
import { openSource } from './openSource.ts';

const clip = (id: string, start: number, duration: number) =>
  `<p id="${id}" data-start="${start}" data-duration="${duration}"></p>`;
const film = (duration: number, ...clips: string[]) =>
  `<div data-composition-id="film" data-duration="${duration}">${clips.join('')}</div>`;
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
  expect(lengthOf(endWithClips(grown.replace('</div>', `${left}</div>`)))).toBe(length);
});
