/*
 * Checks where fitBlock puts a 1920×1080 block in a 1080×1920 film, by looking for the position in
 * the style it writes on the host element.
 */
import { openSource } from '@vantora/core/source/openSource.ts';
import { expect, test } from 'vitest';
import { fitBlock } from './fitBlock.ts';

const film = (width: number, height: number, inside = '') =>
  `<div data-composition-id="film" data-width="${width}" data-height="${height}">${inside}</div>`;

// Seen whole, the block is scaled by 1080 / 1920 = 0.5625 to 1080 × 607.5. Centred, its top is 960
// − 303.75, rounded to 656; the lowest top allowed is 1312.5, rounded to 1313.
test.each([
  { why: 'pressed, it stands in the middle', place: 'left: 0px; top: 656px' },
  { why: 'dropped, it stands where it was dropped', point: { x: 900, y: 500 }, place: 'left: 0px; top: 196px' },
  { why: 'near an edge it stays whole', point: { x: 10, y: 1900 }, place: 'left: 0px; top: 1313px' },
  { why: 'a transition hides everything', point: { x: 10, y: 10 }, tags: ['transition'], place: 'left: 0px; top: 0px' },
])('a wide block in an upright film: $why', ({ place, point, tags = [] }) => {
  const source = openSource(film(1080, 1920, '<i id="block"></i>'));
  fitBlock(source, source.find({ id: 'block' })!, film(1920, 1080), { title: 'Title card', tags, point });
  expect(source.text()).toContain(`position: absolute; ${place};`);
});
