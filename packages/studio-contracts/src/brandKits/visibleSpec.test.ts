/*
 * Checks what remains of a brand kit's spec once its review hides some items. The sample kit links
 * colours, gradients and grounds by name and by value, so hiding one colour can reach through
 * several lists.
 */
import { expect, test } from 'vitest';
import type { BrandKit } from './brandKit.ts';
import { visibleSpec } from './visibleSpec.ts';

/**
 * Ink and Night share a hex on purpose, and "dawn" names its colour where "dusk" spells it out.
 */
const kit = (...hidden: string[]): BrandKit => ({
  brand_kit_id: 'k',
  review: hidden.map((id) => ({ item_id: id, status: 'hidden' })),
  doc: {
    spec: {
      colors: [
        { name: 'Ink', hex: '#112233' },
        { name: 'Pink', hex: '#FF88AA' },
        { name: 'Night', hex: '#112233' },
      ],
      marks: [{ name: 'logo', item_id: 'mark-7' }],
      gradients: { dusk: 'linear-gradient(#112233, #fff)', dawn: 'linear-gradient({colors.Pink}, #fff)' },
      grounds: [
        { name: 'a', value: 'dawn' },
        { name: 'b', value: '#FF88AA' },
        { name: 'c', value: 'dusk', colors: ['Ink'] },
      ],
    },
  },
});

test.each([
  { why: 'nothing hidden', hidden: [], gradients: ['dusk', 'dawn'], grounds: ['a', 'b', 'c'], colors: 3 },
  {
    why: 'what is made of a colour goes with it, and "Ink" is no part of "Pink"',
    ...{ hidden: ['colors/Pink'], gradients: ['dusk'], grounds: ['c'], colors: 2 },
  },
  {
    why: 'a value that another colour has as well stays',
    ...{ hidden: ['colors/Ink'], gradients: ['dusk', 'dawn'], grounds: ['a', 'b', 'c'], colors: 2 },
  },
])('$why', ({ colors, gradients, grounds, hidden }) => {
  // Hiding Pink takes "dawn", which names it, then ground "a", which uses "dawn", and "b", which
  // has its hex.
  const spec = visibleSpec(kit(...hidden));
  expect(spec.colors).toHaveLength(colors);
  expect(Object.keys(spec.gradients!)).toEqual(gradients);
  expect(spec.grounds!.map(({ name }) => name)).toEqual(grounds);
});

test('a logo goes by the name that the service has for it, and no list is added', () => {
  const spec = visibleSpec({ ...kit('mark-7'), doc: { spec: { marks: [{ name: 'logo', item_id: 'mark-7' }] } } });
  // `toEqual` overlooks keys that are undefined, so this rules out added lists, even empty ones.
  expect(spec).toEqual({ marks: [] });
});
