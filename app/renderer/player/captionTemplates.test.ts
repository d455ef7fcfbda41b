/*
 * Follows one look to its catalogue name and back, then to its title and path, and checks that
 * unprefixed or unlisted names give undefined.
 */
import { expect, test } from 'vitest';
import { captionTemplateOf, captionTemplatePath, captionTemplateTitle, catalogNameOf } from './captionTemplates.ts';

test('a caption look is found again by its name in the catalogue, and no other name leads to a path', () => {
  const template = captionTemplateOf(catalogNameOf('caption-amber-serif-glow'))!;
  expect(captionTemplateTitle(template)).toBe('Amber Serif Glow');
  expect(captionTemplatePath(template)).toMatch(/\/caption-amber-serif-glow\/index\.html$/);
  for (const name of [template, catalogNameOf('../secrets'), '']) expect(captionTemplateOf(name)).toBeUndefined();
});
