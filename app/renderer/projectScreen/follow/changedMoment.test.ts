/*
 * Table test for changedMoment: each row sets a new page and clip list against one old film, a at
 * 0 to 2 and b at 4 to 6 with the text "two", and names the moment expected.
 */
import { expect, test } from 'vitest';
import { changedMoment } from './changedMoment.ts';

const clip = (vnaId: string, start: number, duration = 2) => ({ vnaId, start, duration, track: 0 });
const page = (title: string, extra = '') =>
  `<html><body><div data-vna-id="a"><p data-vna-id="a1">one</p></div><div data-vna-id="b"><p data-vna-id="b1">${title}</p></div>${extra}</body></html>`;
const clips = [clip('a', 0), clip('b', 4)];

// The moment is the changed clip's middle: 4 + 2 / 2 = 5, stretched 4 + 6 / 2 = 7, new 8 + 2 / 2 =
// 9.
test.each([
  { why: 'words inside a clip', html: page('three'), after: clips, moment: 5 },
  { why: 'a clip that lasts longer', html: page('two'), after: [clip('a', 0), clip('b', 4, 6)], moment: 7 },
  { why: 'a new clip', html: page('two', '<i data-vna-id="c"></i>'), after: [...clips, clip('c', 8)], moment: 9 },
  { why: 'a clip that went leaves the person where they are', html: page('two'), after: [clip('a', 0)], moment: null },
  { why: 'a film written anew', html: page('new'), after: [clip('x', 0), clip('y', 3)], moment: null },
])('$why', ({ after, html, moment }) => {
  expect(changedMoment({ html: page('two'), clips }, { html, clips: after })).toBe(moment);
});
