import type { PatchTarget } from '@vantora/studio-contracts/edits/patchTarget.ts';
import { readLayerTweens, valuesNamedBy } from './layerTweens.ts';

/** Values of a script that are styles under another name. */
const STYLE_OF = new Map(
  Object.entries({
    autoAlpha: 'opacity',
    alpha: 'opacity',
    x: 'translate',
    y: 'translate',
    rotation: 'rotate',
    scaleX: 'scale',
    scaleY: 'scale',
  }),
);
const WORDS = new Map(
  Object.entries({
    color: 'colour',
    'background-color': 'background',
    'font-size': 'size',
    'font-weight': 'weight',
    'letter-spacing': 'letter spacing',
    'line-height': 'line height',
    'border-radius': 'corner radius',
    'clip-path': 'crop',
  }),
);

/** As a style sheet says it: "fontSize" is "font-size". */
export const styleNameOf = (name: string): string =>
  STYLE_OF.get(name) ?? name.replaceAll(/[A-Z]/g, (letter) => `-${letter.toLowerCase()}`);

/** The first of these styles that the script would write over, in a person's word. */
export function animatedStyle(html: string, of: PatchTarget, properties: readonly string[]): string | undefined {
  const animated = new Set(readLayerTweens(html, of).flatMap((tween) => [...valuesNamedBy(tween)].map(styleNameOf)));
  const property = properties.find((name) => animated.has(name));
  return property && (WORDS.get(property) ?? property);
}
