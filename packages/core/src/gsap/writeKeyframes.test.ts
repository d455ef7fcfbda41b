/*
 * Holds the keyframe writers to the exact text they leave and to the motion it produces. In the
 * first table a call is wrapped into a small script, edited, and compared with the expected call
 * wrapped the same way. Text alone can't tell whether a converted tween still moves alike, so the
 * second table runs the script before and after with gsap itself and compares sampled positions.
 * The cases share only constant strings, so their order does not matter.
 */
import { gsap } from 'gsap';
import { expect, test } from 'vitest';
import {
  convertTweenToKeyframes,
  insertKeyframedTween,
  moveKeyframe,
  remapKeyframes,
  removeKeyframe,
  replaceKeyframes,
  setKeyframe,
  updateKeyframe,
} from './writeKeyframes.ts';

/**
 * The line before the call and the remark behind it must survive, so an edit that reaches beyond
 * its own call fails.
 */
const around = (call: string) => `const tl = gsap.timeline();\n${call} // stays\n`;
/**
 * The two blanks before "50%" matter: edits in place keep them, while a move writes the whole
 * record anew with single ones. Several expected texts search for exactly this spacing.
 */
const THREE =
  'tl.to("#a", { keyframes: { "0%": { x: 0 },  "50%": { x: 5 }, "100%": { x: 9, ease: "none" } }, duration: 2 }, 1);';
/**
 * Both ends carry the same text, and `replace` with a string changes only the first match, so the
 * row that sets 0 expects the end at 100 untouched.
 */
const FOLLOWING = 'tl.to("#a", { keyframes: { "0%": { x: 0, _auto: 1 }, "100%": { x: 0, _auto: 1 } } });';
const entrance = (frames: string, startAt: string) =>
  `tl.to("#a", { keyframes: { ${frames} }, startAt: { ${startAt} }, immediateRender: true, duration: 2 }, 1);`;
/**
 * `z` stands in no keyframe, so `startAt` must keep it through every edit. `y` stands only in the
 * first: removing that keyframe drops `y` from `startAt`, moving it to 75 keeps `y: 1`. In both
 * cases `x` turns from -4 to 5, the value of the new first keyframe.
 */
const ENTRANCE = entrance('"0%": { x: -4, y: 1 }, "50%": { x: 5 }, "100%": { x: 9 }', 'x: -4, y: 1, z: 2');

// Each row gives a name, the call, the edit and the call expected after it. 50.2 changes the
// keyframe at 50, being less than 0.5 away, whereas 25 adds one. List steps of 1 and 3 seconds end
// at 25 and 100 per cent of 4 seconds. A move from 50 onto the occupied 100 must give the script
// back unchanged.
test.each([
  [
    'an entrance without its first waits at the next',
    ENTRANCE,
    (s: string) => removeKeyframe(s, '#a-to-1', 0),
    entrance('"50%": { x: 5 }, "100%": { x: 9 }', 'x: 5, z: 2'),
  ],
  [
    'an entrance whose first is moved behind the next',
    ENTRANCE,
    (s: string) => moveKeyframe(s, '#a-to-1', 0, 75),
    entrance('"50%": { x: 5 }, "75%": { x: -4, y: 1 }, "100%": { x: 9 }', 'x: 5, y: 1, z: 2'),
  ],
  [
    'an entrance with only its end left is none',
    entrance('"0%": { x: 4 }, "100%": { x: 9 }', 'x: 4'),
    (s: string) => removeKeyframe(s, '#a-to-1', 0),
    'tl.to("#a", { x: 9, duration: 2 }, 1);',
  ],
  [
    'with only its end left it keeps its ease',
    'tl.to("#a", { keyframes: { "0%": { x: 4 }, "100%": { x: 9 }, easeEach: "power2.out" }, duration: 2, ease: "none" }, 1);',
    (s: string) => removeKeyframe(s, '#a-to-1', 0),
    'tl.to("#a", { x: 9, ease: "power2.out", duration: 2 }, 1);',
  ],
  [
    'a value',
    THREE,
    (s: string) => setKeyframe(s, '#a-to-1', 50.2, { x: 6, y: 1 }),
    THREE.replace('x: 5', 'x: 6, y: 1'),
  ],
  [
    'a new one',
    THREE,
    (s: string) => setKeyframe(s, '#a-to-1', 25, { x: 2 }),
    THREE.replace('"50%"', '"25%": { x: 2 }, "50%"'),
  ],
  [
    'one between ends that follow',
    FOLLOWING,
    (s: string) => setKeyframe(s, '#a-to-1', 50, { x: 7 }),
    'tl.to("#a", { keyframes: { "0%": { x: 7, _auto: 1 }, "50%": { x: 7 }, "100%": { x: 7, _auto: 1 } } });',
  ],
  [
    'an end that followed',
    FOLLOWING,
    (s: string) => setKeyframe(s, '#a-to-1', 0, { x: 3 }),
    FOLLOWING.replace('x: 0, _auto: 1', 'x: 3'),
  ],
  [
    'one behind a single end that follows',
    'tl.to("#a", { keyframes: { "0%": { x: 0, _auto: 1 } } });',
    (s: string) => setKeyframe(s, '#a-to-1', 50, { x: 7 }),
    'tl.to("#a", { keyframes: { "0%": { x: 7, _auto: 1 }, "50%": { x: 7 } } });',
  ],
  [
    'a list without seconds keeps its length',
    'tl.to("#a", { keyframes: [{ x: 1 }, { x: 2 }] });',
    (s: string) => setKeyframe(s, '#a-to-1', 50, { x: 4 }),
    'tl.to("#a", { keyframes: { "50%": { x: 4 }, "100%": { x: 2 }, easeEach: "none" }, duration: 1 });',
  ],
  [
    'the last but one, with an ease',
    'tl.to("#a", { keyframes: { "0%": { x: 1 }, "100%": { x: 2, ease: "back" } }, ease: "none" });',
    (s: string) => removeKeyframe(s, '#a-to-1', 0),
    'tl.to("#a", { x: 2, ease: "back" });',
  ],
  ['one less', THREE, (s: string) => removeKeyframe(s, '#a-to-1', 50), THREE.replace(',  "50%": { x: 5 }', '')],
  ['the last but one', FOLLOWING, (s: string) => removeKeyframe(s, '#a-to-1', 0), 'tl.to("#a", { x: 0 });'],
  ['a move', THREE, (s: string) => moveKeyframe(s, '#a-to-1', 50, 75), THREE.replace(',  "50%"', ', "75%"')],
  ['a move onto another', THREE, (s: string) => moveKeyframe(s, '#a-to-1', 50, 100), THREE],
  [
    'places',
    THREE,
    (s: string) => remapKeyframes(s, '#a-to-1', 3, 4, [{ from: 50, to: 25 }]),
    THREE.replace('"50%"', '"25%"').replace('duration: 2 }, 1', 'duration: 4 }, 3'),
  ],
  [
    'a list',
    'tl.to("#a", { keyframes: [{ x: 1, duration: 1 }, { x: 2, duration: 3 }] });',
    (s: string) => setKeyframe(s, '#a-to-1', 25, { x: 4 }),
    'tl.to("#a", { keyframes: { "25%": { x: 4 }, "100%": { x: 2 }, easeEach: "none" }, duration: 4 });',
  ],
  [
    'the ease of an entrance, which stays one',
    'tl.from("#a", { color: "red", ease: "none" }, 2);',
    (s: string) => updateKeyframe(s, '#a-from-1', 100, {}, 'back'),
    'tl.from("#a", { color: "red", ease: "back" }, 2);',
  ],
  [
    'a plain tween',
    'tl.from("#a", { x: 40, opacity: 0, duration: 1, ease: "power1.in", onStart: go }, 2);',
    (s: string) => convertTweenToKeyframes(s, '#a-from-1'),
    'tl.to("#a", { keyframes: { "0%": { x: 40, opacity: 0 }, "100%": { x: 0, opacity: 1 }, easeEach: "power1.in" }, duration: 1, onStart: go, startAt: { x: 40, opacity: 0 }, immediateRender: true, ease: "none" }, 2);',
  ],
  [
    'a set before the timeline',
    'gsap.set("#a", { opacity: 0, immediateRender: true });',
    (s: string) => convertTweenToKeyframes(s, '#a-set-1'),
    'tl.to("#a", { keyframes: { "0%": { opacity: 0 }, "100%": { opacity: 0 } }, duration: 1 }, 0);',
  ],
  [
    'all',
    'tl.to("#a", { x: 1 });',
    (s: string) =>
      replaceKeyframes(s, '#a-to-1', [
        { percentage: 100, properties: { y: 1 } },
        { percentage: 0, properties: { y: 0 } },
      ]),
    'tl.to("#a", { keyframes: { "0%": { y: 0 }, "100%": { y: 1 } }, x: 1 });',
  ],
])('keyframes: %s', (_, before, edit, after) => {
  expect(edit(around(before))).toBe(around(after));
});

/** Where the script has the element in every tenth of a second. */
function play(script: string): number[] {
  // Made anew for each run, since playing changes it. Its 5 is also the `base` that the rows below
  // pass, so a converted "to" begins where the plain one does.
  const element = { x: 5 };
  // oxlint-disable-next-line typescript/no-implied-eval -- the script under test
  const timeline = new Function('gsap', 'element', `${script.replaceAll('"#a"', 'element')}; return tl;`) as (
    ...given: unknown[]
  ) => gsap.core.Timeline;
  // The selector in the script has become the parameter `element`, so gsap moves this plain object
  // and no page is needed.
  const tl = timeline(gsap, element);
  // 31 samples cover seconds 0 to 3. The tweens run from 1 to 2, so the stretches before and after
  // them are compared as well.
  return Array.from({ length: 31 }, (_, tenth) => {
    tl.seek(tenth / 10);
    // Three decimals absorb the tiny floating-point differences between two ways of computing the
    // same ease.
    return Math.round(element.x * 1000) / 1000;
  });
}

// The "fromTo" row passes no base because its call states both ends. The last row passes only if
// the conversion takes up the ease from the timeline's defaults and not `power1.out`.
test.each([
  ['to', '{}', 'tl.to("#a", { x: 100, duration: 1 }, 1);', { x: 5 }],
  ['to with an ease', '{}', 'tl.to("#a", { x: 100, duration: 1, ease: "power3.in" }, 1);', { x: 5 }],
  ['from', '{}', 'tl.from("#a", { x: 100, duration: 1 }, 1);', { x: 5 }],
  ['fromTo', '{}', 'tl.fromTo("#a", { x: 20 }, { x: 100, duration: 1 }, 1);', {}],
  [
    'an ease of the timeline',
    '{ defaults: { ease: "bounce.out" } }',
    'tl.to("#a", { x: 100, duration: 1 }, 1);',
    { x: 5 },
  ],
])('keyframes in the place of a plain tween move it as before: %s', (_, options, call, base) => {
  const script = `const tl = gsap.timeline(${options});\n${call}`;
  // The id needs the method's name: `tl.fromTo(` gives `#a-fromTo-1`.
  const converted = convertTweenToKeyframes(script, `#a-${/tl\.(\w+)/.exec(call)![1]}-1`, base);
  // A writer that cannot apply returns the script as it was, and the comparison below would then
  // pass without testing anything.
  expect(converted).toContain('keyframes');
  expect(play(converted)).toEqual(play(script));
});

test('a new tween with keyframes', () => {
  const tween = {
    targetSelector: '#a',
    position: 1,
    duration: 2,
    keyframes: [{ percentage: 50, properties: { x: 1 } }],
  };
  // The single keyframe at 50 gets no ends at 0 and 100, and no ease is written where none was
  // given.
  expect(insertKeyframedTween('const tl = gsap.timeline();', tween)).toEqual({
    script: 'const tl = gsap.timeline();\ntl.to("#a", { keyframes: { "50%": { x: 1 } }, duration: 2 }, 1);',
    id: '#a-to-1',
  });
});
