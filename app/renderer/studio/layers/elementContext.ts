/*
 * Turns one chosen element into a short block of plain text for an agent. The element's record
 * gives its name, box and tag, while the file's text is parsed just to learn the line where it
 * starts. Of the animations handed in, the first one is described and the rest are ignored.
 */
import { openSource } from '@vantora/core/source/openSource.ts';
import type { DomEditSelection } from '@vantora/studio-contracts/edits/selection.ts';
import type { LayerAnimation } from '../animation/layerAnimations.ts';
import { fileOf } from '../clipKey.ts';

type Described = Pick<
  DomEditSelection,
  'id' | 'vnaId' | 'selector' | 'selectorIndex' | 'sourceFile' | 'label' | 'tagName' | 'boundingBox' | 'computedStyles'
>;

/** What is chosen, where it stands in its file and how it moves, for an agent. `html` is that file's text. */
export function describeElementContext(of: Described, html: string, [animation]: readonly LayerAnimation[]): string {
  // Undefined when the element is not found in `html`; the file is then named without a line
  // number.
  const line = openSource(html).find(of)?.sourceCodeLocation?.startLine;
  const { x, y, width, height } = of.boundingBox;
  const zIndex = of.computedStyles['z-index'];
  return [
    `Element: ${of.label} (${of.id ? `#${of.id}` : (of.selector ?? of.tagName)})`,
    `File: ${fileOf(of)}${line === undefined ? '' : `:${line}`}`,
    `Position: x=${Math.round(x)}, y=${Math.round(y)}`,
    `Size: ${Math.round(width)}×${Math.round(height)}`,
    `Tag: <${of.tagName}>`,
    ...(zIndex && zIndex !== 'auto' ? [`Z-index: ${zIndex}`] : []),
    ...(animation ? describe(animation) : []),
  ]
    .map((words) => words.replaceAll(/\s+/g, ' '))
    .join('\n');
}

/**
 * A `from` animation has its telling values in the first keyframe, other methods in the last.
 * Without keyframes the Properties line is left out.
 */
function describe({ method, duration, start, ease, keyframes }: LayerAnimation): string[] {
  const end = keyframes.at(method === 'from' ? 0 : -1)?.properties ?? {};
  const properties = Object.entries(end).map(([name, value]) => `${name}: ${value}`);
  const at = start === null ? 'an unknown time' : `${start}s`;
  return [
    `Animation: ${method}() ${duration}s at ${at}, ease: ${ease ?? 'default'}`,
    ...(properties.length > 0 ? [`Properties: ${properties.join(', ')}`] : []),
  ];
}
