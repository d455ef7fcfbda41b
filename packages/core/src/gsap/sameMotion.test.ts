/*
 * Runs GSAP scripts before and after an edit and checks that the edit kept what it should. The
 * first tables judge by motion: `play` executes a script on three plain objects, samples them at
 * fixed times, and the samples of the edited script must equal those of the original. The later
 * tables judge by text: the result must match the expected script to the byte, and in the last
 * table that is the unedited input. The scripts share the timeline line `T`, and several rows
 * share `KEYED` and its id, so a change to one of these constants reaches many cases at once.
 */
import { gsap } from 'gsap';
import { expect, test } from 'vitest';
import { splitElementAnimations } from './cutTweens.ts';
import { applyGsapMutations, readGsapMutation, type GsapMutation } from './mutations.ts';
import { splitTweenByPropertyGroup } from './reshapeTweens.ts';

/**
 * The timeline is paused so that it moves only when `play` seeks it. Its name must stay `tl`,
 * because `play` appends `return tl` to the script.
 */
const T = 'const tl = gsap.timeline({ paused: true });\n';
/**
 * 41 samples, from 0.01 to 4.01 in steps of a tenth. The extra hundredth keeps them off the round
 * times at which tweens meet: a cut at 2 falls between the samples 1.91 and 2.01, so it never
 * matters which half owns the exact moment.
 */
const TIMES = Array.from({ length: 41 }, (_, tenth) => tenth / 10 + 0.01);

/** The values of "#a", "#b" and "#c" at each of the times, as the library itself has them. */
function play(script: string) {
  // New objects for each run, since the library writes into them; shared ones would hand the end
  // state of one script to the next as its start.
  const things = { a: { x: 0, y: 0, opacity: 1 }, b: { x: 0, y: 0, opacity: 1 }, c: { x: 0, y: 0, opacity: 1 } };
  // There is no page here, so selectors become references to the objects: `tl.to("#a", …)` turns
  // into `tl.to(things.a, …)`. Only double quotes are matched. The pair needs its own replacement,
  // because the pattern for single names wants a quote on both sides of one letter.
  const code = script.replaceAll('"#a, #b"', '[things.a, things.b]').replaceAll(/"#([abc])"/g, 'things.$1');
  // oxlint-disable-next-line typescript/no-implied-eval -- the script under test
  const run = new Function('gsap', 'things', `${code}; return tl;`) as (...given: unknown[]) => gsap.core.Timeline;
  // A `gsap.set` that stands outside the timeline takes effect during this call, before the first
  // sample is read.
  const timeline = run(gsap, things);
  // Three decimals hide rounding noise between two ways of computing the same curve. The start
  // state, for example, reads "0.000,0.000,1.000".
  const read = ({ x, y, opacity }: typeof things.a) => [x, y, opacity].map((value) => value.toFixed(3)).join();
  return TIMES.map((time) => {
    // Seeking writes the values of that moment into the objects, so they have to be read before
    // the next seek overwrites them. The times rise, so tweens start in the order in which they
    // would during playback.
    timeline.seek(time);
    return { a: read(things.a), b: read(things.b), c: read(things.c) };
  });
}

// Every script is cut at 2, and the rows place that moment differently. The usual ease runs from 1
// to 3 and is cut halfway through its curve; four passes of 0.7 are cut in the third, which lasts
// from 1.4 to 2.1; the keyframes are already over at 1, and the entrance only begins at 3.
test.each([
  ['the usual ease', 'tl.to("#a", { x: 100, duration: 2 }, 1);'],
  [
    'a straight way on from an earlier one',
    'tl.to("#a", { x: 40 }, 0); tl.to("#a", { x: 100, duration: 2, ease: "none" }, 1);',
  ],
  [
    'a curve on from an earlier one',
    'tl.to("#a", { x: 40 }, 0); tl.to("#a", { x: 100, duration: 2, ease: "back.in" }, 1);',
  ],
  ['tweens in a row', 'tl.to("#a", { x: 40, duration: 1 }).to("#c", { y: 9, duration: 1.5 }).to("#a", { y: 5 });'],
  ['written out of order', 'tl.to("#a", { x: 9 }, 1); tl.to("#a", { x: 4 }, 0);'],
  ['steps that add up', 'tl.to("#a", { x: "+=10" }, 0); tl.to("#a", { x: "+=10" }, 1);'],
  ['there and back', 'tl.to("#a", { x: 10, duration: 0.7, repeat: 3, yoyo: true }, 0);'],
  ['a delay', 'tl.to("#a", { x: 10, duration: 1, delay: 1.5 }, 0);'],
  ['keyframes that are over', 'tl.to("#a", { keyframes: { "50%": { y: 3 }, "100%": { x: 7 } }, duration: 1 }, 0);'],
  ['an entrance after the cut', 'tl.from("#a", { opacity: 0, y: 20 }, 3);'],
  ['behind a loop', 'for (let i = 0; i < 3; i++) tl.to("#c", { y: i }); tl.to("#a", { x: 9, duration: 1 });'],
  ['at a label that is worked out', 'tl.addLabel("in", Number("1.5")); tl.to("#a", { x: 9, duration: 1 }, "in");'],
  ['a loop', 'for (let i = 0; i < 4; i++) tl.to("#a", { x: i * 10 }, i);'],
  ['a set before the timeline', 'gsap.set("#a", { y: 5 }); tl.to("#a", { y: 50, duration: 2 }, 1);'],
])('the halves of a cut clip move as the whole one did: %s', (_, tweens) => {
  const { script } = splitElementAnimations(T + tweens, { originalId: 'a', newId: 'b', splitTime: 2 });
  // Up to the sample at 1.91 the first half has to show the motion, from 2.01 on the new clip
  // does. "#c" is compared throughout, so a cut that moves the timing of another element fails
  // too.
  const seen = play(script).map(({ a, b, c }, at) => [TIMES[at]! < 2 ? a : b, c]);
  expect(seen).toEqual(play(T + tweens).map(({ a, c }) => [a, c]));
});

// The rows vary what the split could disturb. In the first, "<0.2" starts the tween at 0.2 and the
// default duration of 0.5 ends it at 0.7, which is when the last tween of "#c" begins; two tweens
// in place of one must not push that back.
test.each([
  ['others follow it', 'tl.to("#c", { x: 1 }).to("#a", { x: 9, opacity: 0 }, "<0.2").to("#c", { y: 1 });', '#a-to-1'],
  [
    'values are worked out',
    'const far = () => 30; tl.fromTo("#a", { x: 5, opacity: 0 }, { x: far, opacity: 1, repeat: 1 }, 1);',
    '#a-fromTo-1',
  ],
  [
    'it has keyframes at a label',
    'tl.addLabel("in", 1); tl.to("#a", { keyframes: { "50%": { x: 4 }, "100%": { x: 1, opacity: 0 } }, duration: 2 }, "in");',
    '#a-to-1',
  ],
  [
    'it follows a stagger',
    'tl.to("#b", { x: 1, stagger: 1 }).to(["#b", "#c"], { y: 1, stagger: 1 }).to("#a", { x: 9, opacity: 0, delay: 0.2 }).to("#c", { x: 1 });',
    '#a-to-1',
  ],
  [
    'one kind of its keyframes ends early',
    'tl.to("#a", { keyframes: { "50%": { x: 5 }, "100%": { opacity: 0 } }, duration: 2 }, 0);',
    '#a-to-1',
  ],
  ['it follows a call', 'tl.call(() => {}, [], 2); tl.from("#a", { x: 9, opacity: 0 });', '#a-from-1'],
  ['it is a set before the timeline', 'gsap.set("#a", { x: 3, opacity: 0.5 });', '#a-set-1'],
])('a tween that is split by its kinds of motion moves as before: %s', (_, tweens, id) => {
  const { script, ids } = splitTweenByPropertyGroup(T + tweens, id);
  // A split that did nothing would also play the same, so the count of ids proves that there
  // really are two tweens now.
  expect(ids).toHaveLength(2);
  expect(play(script)).toEqual(play(T + tweens));
});

test.each([
  ['first named in a later step', '{ x: 10, duration: 1 }, { x: 20, opacity: 0, duration: 1 }'],
  ['left out of a step', '{ x: 10 }, { opacity: 0 }, { x: 30 }, { x: 5, opacity: 1 }'],
  ['counted on after a pause', '{ x: "+=10" }, { opacity: 0 }, { x: "+=10" }'],
])('a list of keyframes moves as before once it is edited: a property %s', (_, steps) => {
  // The first tween leaves opacity at 0.6 before the keyframes begin at 1. An edit that filled in
  // the usual 1 for a step that does not name opacity would therefore show up in the samples.
  const before = `${T}tl.to("#a", { opacity: 0.6 }, 0); tl.to("#a", { keyframes: [${steps}] }, 1);`;
  const animationId = '#a-to-2';
  // The update carries no properties, so neither edit has a reason to change the motion.
  const edits: GsapMutation[] = [
    { type: 'update-keyframe', animationId, percentage: 100, properties: {}, ease: 'none' },
    { type: 'split-into-property-groups', animationId },
  ];
  for (const edit of edits) {
    // Each edit starts from the original script, not from the result of the other.
    const after = applyGsapMutations(before, [edit]);
    // The steps are written as a list without percentages, so this text can only come from the
    // edit. It rules out passing by leaving the script alone.
    expect(after).toContain('"100%"');
    expect(play(after)).toEqual(play(before));
  }
});

/**
 * Runs from 1 to 3 with its middle keyframe at 2. The expected texts depend on these numbers:
 * without the keyframe at 0%, what remains lasts from 2 to 3, hence a duration of 1 at position 2.
 */
const KEYED = 'tl.to("#a", { keyframes: { "0%": { x: 5 }, "50%": { x: 7 }, "100%": { x: 9 } }, duration: 2 }, 1);';
const animationId = '#a-to-1';

test('the half of a cut clip that has lost its keyframes stays where it waited for them, whatever is edited next', () => {
  // The set at 0 holds x at 5 until the keyframes take over at 1. A cut at 0.8 leaves the first
  // half with that hold and none of the keyframes it was waiting for.
  const whole = `${T}tl.set("#a", { x: 5, data: "vna-hold" }, 0);\n${KEYED}\ntl.to("#c", { y: 1 }, 0);`;
  const { script } = splitElementAnimations(whole, { originalId: 'a', newId: 'b', splitTime: 0.8 });
  // The deletion concerns only "#c", but the hold in the first half must survive it although no
  // keyframes follow there any more.
  const edited = applyGsapMutations(script, [{ type: 'delete', animationId: '#c-to-1' }]);
  // "#c" is left out, since its tween has just been deleted and its motion is bound to differ.
  const halves = (text: string) => play(text).map(({ a, b }) => [a, b]);
  expect(halves(edited)).toEqual(halves(script));
});

// Here spaces, remarks and line breaks count as much as values. When a row fails, compare the two
// texts character by character: an equal motion in another notation is still a failure.
test.each([
  {
    why: 'a tween shrinks to its keyframes, and waits at the first',
    before: T + KEYED,
    mutation: { type: 'remove-keyframe', animationId, percentage: 0 },
    after: `${T}tl.set("#a", { x: 7, data: "vna-hold" }, 0);\ntl.to("#a", { keyframes: { "0%": { x: 7 }, "100%": { x: 9 } }, duration: 1 }, 2);`,
  },
  {
    why: 'its hold goes with it',
    before: `${T}tl.set("#a", { x: 5, data: "vna-hold" }, 0);\n${KEYED}\n`,
    mutation: { type: 'delete', animationId },
    after: T,
  },
  {
    why: 'a hold that ends a chain takes nothing else along',
    before: `${T}tl.to("#b", { y: 1 }, 0).set("#a", { x: 5, data: "vna-hold" }, 0);\n${KEYED}\n`,
    mutation: { type: 'delete', animationId },
    after: `${T}tl.to("#b", { y: 1 }, 0);\n`,
  },
  {
    why: 'nor does one that begins it',
    before: `${T}tl.set("#a", { x: 5, data: "vna-hold" }, 0).to("#b", { y: 1 }, 0);\n${KEYED}\n`,
    mutation: { type: 'delete', animationId },
    after: `${T}tl.to("#b", { y: 1 }, 0);\n`,
  },
  {
    why: 'a new property is filled in',
    before: `${T}tl.to("#a", { keyframes: { "0%": { x: 5 }, "100%": { x: 9 } } }, 0);`,
    mutation: {
      type: 'add-keyframe',
      animationId,
      percentage: 50,
      properties: { opacity: 0 },
      backfillDefaults: { opacity: 1 },
    },
    after: `${T}tl.to("#a", { keyframes: { "0%": { x: 5, opacity: 1 }, "50%": { opacity: 0 }, "100%": { x: 9, opacity: 1 } } }, 0);`,
  },
  {
    why: 'a keyframe that is not there is not changed',
    before: T + KEYED,
    mutation: { type: 'update-keyframe', animationId, percentage: 30, properties: { x: 1 } },
    after: T + KEYED,
  },
  {
    why: 'another motion takes the place and keeps the settings',
    before: `${T}tl.fromTo("#a", { y: 1 }, { y: 2, repeat: 1, delay: 1 }, 0);`,
    mutation: {
      type: 'replace-with-keyframes',
      animationId: '#a-fromTo-1',
      targetSelector: '#a',
      position: 2,
      duration: 1,
      keyframes: [{ percentage: 0, properties: { opacity: 0 } }],
    },
    after: `${T}tl.to("#a", { keyframes: { "0%": { opacity: 0 } }, repeat: 1, startAt: { opacity: 0 }, immediateRender: true, duration: 1 }, 2);`,
  },
  {
    why: 'a path keeps the settings that are not edited',
    before: `${T}tl.to("#a", { motionPath: { path: [{x: 0, y: 0}, {x: 5, y: 5}], align: "self" } }, 0);`,
    mutation: { type: 'move-arc-waypoint', animationId, index: 1, x: 9, y: 9 },
    after: `${T}tl.to("#a", { motionPath: { path: [{x: 0, y: 0}, {x: 9, y: 9}], align: "self" } }, 0);`,
  },
  {
    why: 'a copy leaves remarks on their lines, and an "if" its "else"',
    before: `${T}if (wide) gsap.set("#a", { x: 1 }); else done();\ntl.to("#a", { x: 2 }, 0); // why`,
    mutation: { type: 'copy-animations', sourceSelector: '#a', targetSelector: '#b', shift: 1 },
    after: `${T}if (wide) gsap.set("#a", { x: 1 }), gsap.set("#b", { x: 1 }); else done();\ntl.to("#a", { x: 2 }, 0); // why\ntl.to("#b", { x: 2 }, 1);`,
  },
  {
    why: 'a property goes with its own remark, not with its neighbour’s',
    before: `${T}tl.to("#a", {\n  x: 1, // across\n  y: 2, // down\n  z: 3,\n}, 0);`,
    mutation: { type: 'remove-property', animationId, property: 'y' },
    after: `${T}tl.to("#a", {\n  x: 1, // across\n  z: 3,\n}, 0);`,
  },
  {
    why: 'a set from before the timeline gets its keyframes behind it',
    before: `gsap.set("#a", { opacity: 0 });\n${T}`,
    mutation: { type: 'convert-to-keyframes', animationId: '#a-set-1' },
    after: `${T}tl.to("#a", { keyframes: { "0%": { opacity: 0 }, "100%": { opacity: 0 } }, duration: 1 }, 0);\n`,
  },
  {
    why: 'a held place is not left by another motion',
    before: `${T}${KEYED}\ntl.to("#a", { y: 1 }, 3);\n`,
    mutation: { type: 'freeze-at-keyframe', animationId },
    after: `${T}tl.to("#a", { x: 9, duration: 0, immediateRender: true }, 1);\n`,
  },
  {
    why: 'a motion that is held still sets off what follows it',
    before: `${T}tl.to("#a", { keyframes: { "0%": { x: 5 }, "100%": { x: 9 } }, duration: 2, onComplete: done }, 1);`,
    mutation: { type: 'freeze-at-keyframe', animationId },
    after: `${T}tl.to("#a", { x: 9, duration: 0, immediateRender: true, onComplete: done }, 1);`,
  },
  {
    why: 'the statement after a removed body does not become the body',
    before: `${T}if (wide) tl.to("#a", { x: 1 }, 0);\ndone();`,
    mutation: { type: 'delete', animationId },
    after: `${T}if (wide) {}\ndone();`,
  },
  {
    why: 'a new tween comes behind the timeline, wherever helpers are declared',
    before: `function show(who) { tl.to(who, {}, 0); }\n${T}show("#c");\n`,
    mutation: { type: 'add', targetSelector: '#a', method: 'to', properties: { x: 1 }, extras: { x: 2, repeat: 1 } },
    after: `function show(who) { tl.to(who, {}, 0); }\n${T}show("#c");\ntl.to("#a", { x: 1, repeat: 1 }, 0);\n`,
  },
  {
    why: 'loops and helpers are written out, and helpers that nobody needs go',
    before: `${T}const show = (who, at) => tl.from(who, { y: at * 10 }, at);\nfor (let i = 0; i < 2; i++) show("#c" + i, i);\nfor (let i = 0; i < 2; i++) { count(); tl.to("#a", {}, i); }`,
    mutation: { type: 'flatten-expanded' },
    after: `${T}tl.from("#c0", { y: 0 }, 0);\ntl.from("#c1", { y: 10 }, 1);\nfor (let i = 0; i < 2; i++) { count(); tl.to("#a", {}, i); }`,
  },
])('$why', ({ before, mutation, after }) => {
  // The mutation passes through `readGsapMutation` first, so a row covers the reading of the
  // request as well as the edit.
  expect(applyGsapMutations(before, [readGsapMutation(mutation) as GsapMutation])).toBe(after);
});

const convert = { type: 'convert-to-keyframes', animationId: '#a-from-1' };
/**
 * Used on positions named `at` that have no single number to move: in the loop it is 0, 2 and 4 in
 * turn, and elsewhere the name is a parameter, is declared twice or depends on a value that
 * changes.
 */
const shift = { type: 'shift-positions', targetSelector: '#a', delta: 1 };
const change = { type: 'update-keyframe', animationId, percentage: 100, properties: { x: 5 } };

// The rows need no expected text, as the input is the answer. One of them asks for values that are
// already there: `.50` equals 0.5 and `1.0` equals 1, so the author's notation has to stay.
test.each([
  ['tl.from("#a", { opacity: 0, x: () => far() }, 1);', convert],
  ['tl.from("#a", { x: "+=100" }, 1);', convert],
  ['tl.fromTo("#a", { x: far() }, { x: 5 }, 1);', { ...convert, animationId: '#a-fromTo-1' }],
  ['tl.to("#a", { keyframes: [{ x: 1, duration: 1 }, { x: 2, duration: 1, delay: 2 }] }, 0);', change],
  [
    'tl.to("#a", { keyframes: { "0%": { x: 1, opacity: dim() }, "100%": { x: 2, opacity: 1 } } }, 0);',
    { type: 'split-into-property-groups', animationId },
  ],
  [
    'tl.to("#a", { motionPath: [{ x: 0, y: 0 }, { x: far(), y: 5 }, { x: 5, y: 5 }] }, 0);',
    { type: 'move-arc-waypoint', animationId, index: 1, x: 9, y: 9 },
  ],
  [
    `tl.to("#a", { duration: .50, ease: 'none' }, 1.0);`,
    { type: 'update-meta', animationId, updates: { duration: 0.5, ease: 'none', position: 1 } },
  ],
  [KEYED, { type: 'shift-positions', delta: 1 }],
  ['for (let i = 0; i < 3; i++) { const at = i * 2; tl.to("#a", { x: i }, at); }', shift],
  ['let now = 0; now += 3; const at = now; tl.to("#a", { x: 1 }, at);', shift],
  ['{ const at = 0; } { const at = later(); tl.to("#a", { x: 1 }, at); }', shift],
  ['const at = 0; function show({ at }) { tl.to("#a", { x: 1 }, at); } show({ at: 2 });', shift],
  ['const at = 0; for (const [who, at] of list) tl.to("#a", { x: 1 }, at);', shift],
  ['const at = 0; function show(at) { tl.to("#a", { x: 1 }, at); } show(2); show(4);', shift],
])('an edit that would lose what is written, or changes nothing, leaves every byte: %s', (tweens, mutation) => {
  expect(applyGsapMutations(T + tweens, [readGsapMutation(mutation) as GsapMutation])).toBe(T + tweens);
});
