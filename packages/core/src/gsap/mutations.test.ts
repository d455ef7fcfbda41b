/*
 * Checks how mutations are read and carried out, by comparing whole texts. One table holds inputs
 * that are refused, with their sentences; the other sends inputs through `readGsapMutation` and
 * then `applyGsapMutation`. The expected scripts are made from `SCRIPT` by replacement, so a
 * change anywhere else in the text fails as well.
 */
import { expect, test } from 'vitest';
import { applyGsapMutation, readGsapMutation } from './mutations.ts';

const SCRIPT =
  'const tl = gsap.timeline();\ntl.to("#a", { keyframes: { "0%": { x: 0, ease: "none" }, "100%": { x: 9 } }, duration: 1 }, 1);';

test.each([
  [{}, 'mutation type required'],
  [{ type: 'delete', animationId: '__raw:evil()' }, 'raw JavaScript expressions are not accepted'],
  [
    { type: 'add', targetSelector: '#a', method: 'to', properties: { x: { deep: '__raw:evil()' } } },
    'raw JavaScript expressions are not accepted',
  ],
  [{ type: 'shift-positions-batch' }, 'shift-positions-batch requires a `shifts` array'],
  [{ type: 'add', targetSelector: '#a', method: 'eval' }, expect.stringContaining('add: method')],
])('%j is refused', (input, sentence) => {
  expect(readGsapMutation(input)).toEqual(sentence);
});

// Two rows expect the script untouched: an id that no tween has, and a `delta` of null, which is
// read as NaN.
test.each([
  [{ type: 'shift-positions', targetSelector: '#a', delta: 1 }, SCRIPT.replace('}, 1)', '}, 2)')],
  [
    { type: 'update-meta', animationId: '#a-to-1', updates: { easeEach: 'sine.in', resetKeyframeEases: true } },
    SCRIPT.replace('x: 0, ease: "none"', 'x: 0').replace('x: 9 } }', 'x: 9 }, easeEach: "sine.in" }'),
  ],
  [
    { type: 'freeze-at-keyframe', animationId: '#a-to-1' },
    SCRIPT.replace(/\{ keyframes.*1 \}/, '{ x: 9, duration: 0, immediateRender: true }'),
  ],
  [
    {
      type: 'replace-with-keyframes',
      animationId: '#a-to-1',
      targetSelector: '#a',
      position: 2,
      duration: 3,
      keyframes: [{ percentage: 0, properties: { y: 1 } }],
    },
    SCRIPT.replace(/"0%".*$/, '"0%": { y: 1 } }, duration: 3 }, 2);'),
  ],
  [
    { type: 'shift-values', animationId: '#a-to-1', by: { x: 2.5 } },
    SCRIPT.replace('x: 0', 'x: 2.5').replace('x: 9', 'x: 11.5'),
  ],
  [{ type: 'delete', animationId: '#nobody-to-1' }, SCRIPT],
  [{ type: 'shift-positions', targetSelector: '#a', delta: null }, SCRIPT],
])('%j', (input, after) => {
  const mutation = readGsapMutation(input);
  if (typeof mutation === 'string') throw new Error(mutation);
  expect(applyGsapMutation(SCRIPT, mutation)).toBe(after);
});

test('a stretch to the same length leaves times as they were written', () => {
  // Both times have five decimals, so writing them anew with fewer would show.
  const script = 'const tl = gsap.timeline(); tl.to("#a", { x: 1, duration: 0.33333 }, 1.23456);';
  // Old and new span are equal, which makes the factor 1 and the shift 0.
  const span = { oldStart: 1, oldDuration: 2, newStart: 1, newDuration: 2 };
  expect(applyGsapMutation(script, { type: 'scale-positions', targetSelector: '#a', ...span })).toBe(script);
});
