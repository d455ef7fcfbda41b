/*
 * Runs short GSAP scripts through the functions that rewrite them as text and compares the text
 * that comes out. Nothing is animated: positions, values and line order in the strings are the
 * whole result. Cutting, copying, splitting, unrolling and labelling are each tried on their own,
 * and several cases check that a script is left alone where it must be.
 */
import { expect, test } from 'vitest';
import { copyTweensToSelector, splitElementAnimations } from './cutTweens.ts';
import { addLabelToScript, removeLabelFromScript } from './labels.ts';
import { splitTweenByPropertyGroup, unrollDynamicTweens } from './reshapeTweens.ts';

const T = 'const tl = gsap.timeline();\n';
/**
 * The ids come without the hash that the selectors carry. The cut lies at 2 seconds, which the
 * numbers below rely on.
 */
const cut = (tweens: string, splitTime = 2) =>
  splitElementAnimations(T + tweens, { originalId: 'a', newId: 'b', splitTime });

// The first tween runs from 1.5 to 2.5, so at 2 it is halfway and x is 50; both halves last 0.5.
// The second comes from 40 and has reached 20 after one of its two seconds. Keyframes and the
// back.in ease are not divided: both elements get the full tween at its old start.
test.each([
  {
    why: 'what runs across the cut is divided',
    tweens: 'tl.to("#a", { x: 100, duration: 1, ease: "none" }, 1.5);',
    after: [
      'tl.set("#b", { x: 50 }, 2);',
      'tl.to("#a", { x: 50, duration: 0.5, ease: "none" }, 1.5);',
      'tl.fromTo("#b", { x: 50 }, { x: 100, duration: 0.5, ease: "none" }, 2);',
    ],
  },
  {
    why: 'so is what comes from somewhere',
    tweens: 'tl.from("#a", { y: 40, duration: 2, ease: "none" }, 1);',
    after: [
      'tl.set("#b", { y: 20 }, 2);',
      'tl.fromTo("#a", { y: 40 }, { y: 20, duration: 1, ease: "none" }, 1);',
      'tl.fromTo("#b", { y: 20 }, { y: 0, duration: 1, ease: "none" }, 2);',
    ],
  },
  {
    why: 'what is over stays, its end goes on; what comes later moves over',
    tweens: 'tl.to("#a", { x: 9, duration: 1 }, 0);\ntl.to("#a", { opacity: 0, duration: 1 }, 3);',
    after: [
      'tl.set("#b", { x: 9 }, 2);',
      'tl.to("#a", { x: 9, duration: 1 }, 0);',
      'tl.to("#b", { opacity: 0, duration: 1 }, 3);',
    ],
  },
  {
    why: 'keyframes and curves run on both halves',
    tweens:
      'tl.to("#a", { keyframes: { "50%": { x: 1 } }, duration: 4 }, 0);\ntl.to("#a", { y: 1, ease: "back.in", duration: 4 }, 1);',
    after: [
      'tl.to("#a", { keyframes: { "50%": { x: 1 } }, duration: 4 }, 0);',
      'tl.to("#a", { y: 1, ease: "back.in", duration: 4 }, 1);',
      'tl.to("#b", { keyframes: { "50%": { x: 1 } }, duration: 4 }, 0);',
      'tl.to("#b", { y: 1, ease: "back.in", duration: 4 }, 1);',
    ],
  },
])('a cut clip: $why', ({ tweens, after }) => {
  // Exact text, so the order counts too: the set that gives the new element its starting state
  // comes before the tweens.
  expect(cut(tweens).script).toBe(T + after.join('\n'));
});

test('tweens of what lies inside the clip are told, others of a like name are not', () => {
  // The second selector merely begins with the same letters, so it must be neither reported nor
  // copied.
  const result = cut('tl.to("#a .word", { x: 1 }); tl.to("#ab", { x: 1 });');
  expect(result.skippedSelectors).toEqual(['#a .word']);
  expect(result.script).not.toContain('#b');
});

test('a copied element moves like the first, later', () => {
  // The position "<" means the start of the previous tween, here 1. Its copy is written as 3, that
  // time plus the shift of 2, since it no longer depends on its neighbour. The set outside the
  // timeline has no time to shift.
  const script = `gsap.set("#a", { x: 1 });\n${T}tl.to("#a", { x: 2 }, 1);\ntl.to("#a", {}, "<");`;
  expect(copyTweensToSelector(script, '#a', '#c', 2)).toBe(
    `gsap.set("#a", { x: 1 });\ngsap.set("#c", { x: 1 });\n${T}tl.to("#a", { x: 2 }, 1);\ntl.to("#a", {}, "<");\ntl.to("#c", { x: 2 }, 3);\ntl.to("#c", {}, 3);`,
  );
});

test('one tween for each kind of motion', () => {
  const { script, ids } = splitTweenByPropertyGroup(
    `${T}tl.to("#a", { x: 1, y: 2, rotation: 9, transformOrigin: "0 0" }, 1);\n`,
    '#a-to-1',
  );
  expect(ids).toEqual(['#a-to-1', '#a-to-2']);
  // Both parts keep the start at 1, and the transform origin goes with the rotation that it
  // affects.
  expect(script).toContain('tl.to("#a", { x: 1, y: 2 }, 1);\ntl.to("#a", { rotation: 9, transformOrigin: "0 0" }, 1);');
});

// Writing out the second loop would lose its call to count, so null here means that the script
// stays as it was.
test.each([
  [
    'for (let i = 0; i < 2; i++) { tl.to(".c" + i, { x: i }, 1); }',
    'tl.to("#c0", { keyframes: { "0%": { x: 0 } }, duration: 8, ease: "none" }, 1);',
  ],
  ['for (let i = 0; i < 2; i++) { count(); tl.to(".c" + i, { x: i }, 1); }', null],
])('a loop of tweens is written out: %s', (loop, after) => {
  const elements = [{ selector: '#c0', keyframes: [{ percentage: 0, properties: { x: 0 } }] }];
  expect(unrollDynamicTweens(T + loop, '.c-to-1', elements)).toBe(T + (after ?? loop));
});

test('labels are added, moved and removed', () => {
  const added = addLabelToScript(T, 'in', 1);
  // The label goes on a line of its own after the last one, and the final newline is kept.
  expect(added).toBe(`${T.trimEnd()}\ntl.addLabel("in", 1);\n`);
  expect(addLabelToScript(added, 'in', 2.5)).toContain('tl.addLabel("in", 2.5);');
  // Removing gives back exactly the script from before, with no blank line left behind.
  expect(removeLabelFromScript(added, 'in')).toBe(T);
});
