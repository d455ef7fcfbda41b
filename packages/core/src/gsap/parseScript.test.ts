/*
 * Pins down what the parsers read from small scripts without running them: start times, targets,
 * keyframes, ids and the text around the tweens. The two tables go through `read`, which puts a
 * timeline declaration in front of a body and keeps only the animations, while the later tests on
 * ids and surrounding text pass whole scripts. Expected lists follow the order in which the calls
 * are written, with the copies that a loop or helper makes side by side. A tween without a
 * duration counts as half a second, and many of the expected starts rest on that.
 */
import { expect, test } from 'vitest';
import {
  extractGsapLabels,
  gsapScriptMotionPathFirstUseIndex,
  parseGsapScriptAcorn,
  parseGsapScriptAcornForWrite,
} from './parseScript.ts';

const read = (body: string, timeline = 'const tl = gsap.timeline({ paused: true });') =>
  parseGsapScriptAcorn(`${timeline}\n${body}`).animations;

// In the second row, `b` runs from 2.5 to 3.5 and `c` from 3 to 4. `d` then starts with `c` at 3
// and ends at 3.5, which is where ">" puts `e`: it means the end of the tween placed last, not the
// end of the timeline at 4. In the third row, a delay of 0.5 and three runs of one second end at
// 3.5, while the start of that tween stays 0, before its delay.
test.each([
  {
    why: 'each follows the one before',
    body: 'tl.to("a", { x: 1, duration: 1 }).to("b", { x: 1 }, "<0.25").set("c", {})',
    starts: [0, 0.25, 1],
  },
  {
    why: 'after an end, before it, with it',
    body: 'tl.to("a", { duration: 2 }, 0); tl.to("b", { duration: 1 }, "+=0.5"); tl.to("c", { duration: 1 }, "-=0.5"); tl.to("d", {}, "<"); tl.to("e", {}, ">")',
    starts: [0, 2.5, 3, 3, 3.5],
  },
  {
    why: 'delays and repeats take their time',
    body: 'tl.to("a", { duration: 1, delay: 0.5, repeat: 2 }); tl.to("b", {})',
    starts: [0, 3.5],
  },
  {
    why: 'loops and helpers count in the order in which they run',
    body: 'function show(who) { tl.to(who, {}); } tl.to("a", {}); for (let i = 0; i < 2; i++) { show("b"); tl.to("c", {}); }',
    starts: [0.5, 1.5, 0, 1, 2],
  },
  {
    why: 'what a spread list gives a helper is unknown, and no default',
    body: 'function show(who, at = 1) { tl.to(who, {}, at); } show("a"); show(...list); show(...list, 4); show("b", 2, ...list)',
    starts: [1, undefined, undefined, 2],
  },
  {
    why: 'a default counts from the parameters before it',
    body: 'const at = 9; function show(at, then = at + 1) { tl.to("a", {}, then); } show(2); show(where())',
    starts: [3, undefined],
  },
  {
    why: 'what follows an unknown place is unknown, numbers are not',
    body: 'tl.to("a", {}, where()); tl.to("b", {}); tl.to("c", {}, 3); tl.to("d", {}, ">")',
    starts: [undefined, undefined, 3, undefined],
  },
  { why: 'labels', body: 'tl.addLabel("in", 2); tl.to("a", {}, "in"); tl.to("b", {}, "in+=0.5")', starts: [2, 2.5] },
  { why: 'a set outside the timeline moves nothing', body: 'gsap.set("a", { x: 1 }); tl.to("b", {})', starts: [0, 0] },
  {
    why: 'constants and sums',
    body: 'const gap = 0.5; const at = [1, 2]; tl.to("a", {}, at[1] + gap * 2)',
    starts: [3],
  },
])('starts: $why', ({ body, starts }) => {
  // Tweens come back in the order of their text, not of their running. So the helper's 0.5 and 1.5
  // stand before the 0 of the tween that runs first.
  expect(read(body).map((tween) => tween.resolvedStart)).toEqual(starts);
});

test('each loop and each call of a helper that makes tweens has a number of its own', () => {
  const body =
    'function show(who) { tl.to(who, {}); } for (let i = 0; i < 2; i++) tl.to("a", {}); show("b"); show("c")';
  // Takes the first three values by the order in which the properties were created, so a new
  // property ahead of them would break this test. The two loop rounds share the number 3 and
  // differ in the last value.
  expect(read(body).map(({ provenance }) => Object.values(provenance!).slice(0, 3))).toEqual([
    ['helper', 1, 0],
    ['helper', 2, 0],
    ['loop', 3, 0],
    ['loop', 3, 1],
  ]);
});

// A `let` that begins with a value stays unresolved, while one that is assigned an element later
// is followed. A helper that is also handed on as a callback no longer has a known set of callers,
// so its tween is unresolved even though one call names "#a". The constant that refers to itself
// costs the whole script its animations, although the target there is plain text.
test.each([
  ['const card = "#card"; tl.to(card, {})', ['#card']],
  ['let card = "#card"; tl.to(card, {})', ['__unresolved__']],
  ['const card = document.getElementById("card"); tl.to(card, {})', ['#card']],
  ['const part = (name) => document.querySelector(name); tl.to(part(".a"), {})', ['.a']],
  ['tl.to(["#a", "#b"], {})', ['#a, #b']],
  ['document.querySelectorAll(".card").forEach((card, i) => tl.to(card, {}, i * 0.1))', ['.card']],
  ['for (let i = 1; i <= 3; i++) tl.to("#card-" + i, { x: i * 10 }, i)', ['#card-1', '#card-2', '#card-3']],
  ['const all = ["a", "b"]; all.forEach((one, i) => tl.to(`#${one}-${i}`, {}, i))', ['#a-0', '#b-1']],
  ['for (const { id } of [{ id: "#a" }, { id: "#b" }]) tl.to(id, {})', ['#a', '#b']],
  ['const all = ["#a"]; all.push(other); all.forEach((one) => tl.to(one, {}))', ['#a']],
  ['function show(who, at) { tl.from(who, { y: 40 }, at); } show("#a", 1); show("#b", 2);', ['#a', '#b']],
  ['let card; card = document.querySelector(".card"); tl.to(card, {})', ['.card']],
  ['const sum = { value: 0 }; tl.to(sum, { value: 9 })', ['__proxy_sum']],
  ['function show(who) { tl.to(who, {}); } show("#a"); others.forEach(show);', ['__unresolved__']],
  ['const loop = [loop[0]]; tl.to("#a", { x: loop[0] })', []],
  ['const me = (a) => me(a); tl.to(me("#a"), {})', ['__unresolved__']],
  ['tl.to("#a"); tl.fromTo("#a", {}); gsap.to("#a", {})', []],
])('targets of %s', (body, selectors) => {
  expect(read(body).map((tween) => tween.targetSelector)).toEqual(selectors);
});

test('keyframes in each form, and motion paths as keyframes', () => {
  const frames = (vars: string) =>
    read(`tl.to("a", { ${vars} })`)[0]!.keyframes?.keyframes.map(({ percentage, properties }) => [
      percentage,
      properties,
    ]);
  // Percentages are sorted, whatever order they are written in.
  expect(frames('keyframes: { "100%": { x: 2 }, "0%": { x: 1 } }')).toEqual([
    [0, { x: 1 }],
    [100, { x: 2 }],
  ]);
  // Each frame stands at the end of its own step: 1 of 4 seconds is 25%, and 4 of 4 is 100%.
  expect(frames('keyframes: [{ x: 1, duration: 1 }, { x: 2, duration: 3 }]')).toEqual([
    [25, { x: 1 }],
    [100, { x: 2 }],
  ]);
  // The first step has the default of 0.5 seconds and the second takes its delay of 0.5 plus 1, so
  // the first ends at 0.5 of 2 seconds, or 25%. The delay stays among the properties.
  expect(frames('keyframes: [{ x: 1 }, { x: 2, duration: 1, delay: 0.5 }]')).toEqual([
    [25, { x: 1 }],
    [100, { x: 2, delay: 0.5 }],
  ]);
  expect(frames('keyframes: { x: [0, 5, 9] }')).toEqual([
    [0, { x: 0 }],
    [50, { x: 5 }],
    [100, { x: 9 }],
  ]);
  // Percentages and lists of values in one object are no form that can be read.
  expect(frames('keyframes: { "0%": { x: 1 }, y: [1] }')).toBeUndefined();
  // Seven points make two cubic curves that share the point in the middle. Only points 0, 3 and 6
  // lie on the path, which gives 0, 50 and 100; the others are control points.
  const points = [0, 1, 2, 3, 4, 5, 6].map((x) => `{ x: ${x}, y: 0 }`).join();
  expect(frames(`motionPath: { type: "cubic", path: [${points}] }`)?.map(([at]) => at)).toEqual([0, 50, 100]);
});

test('both parses give a tween the same id, and a change of its time keeps it', () => {
  const script = (at: number) =>
    `const tl = gsap.timeline(); for (let i = 0; i < 2; i++) tl.to("#a", {}); tl.to("#a", { x: 1 }, ${at});`;
  const ids = parseGsapScriptAcornForWrite(script(1))!.located.map(({ id }) => id);
  expect(ids).toEqual(['#a-to-1', '#a-to-2']);
  // The parse for showing adds `~1` and `~2` for the two rounds of the loop. What stands before
  // the `~` is the id that the parse for writing gives.
  expect(parseGsapScriptAcorn(script(9)).animations.map(({ id }) => id)).toEqual(['#a-to-1~1', '#a-to-1~2', '#a-to-2']);
});

test('what stands around the tweens', () => {
  expect(parseGsapScriptAcorn('let x = ;')).toEqual({ animations: [], timelineVar: 'tl', preamble: '', postamble: '' });
  const member = parseGsapScriptAcorn(
    'window.__timelines["a"] = gsap.timeline(); window.__timelines["a"].to("#a", {}); done();',
  );
  expect([member.timelineVar, member.postamble, member.animations.length]).toEqual([
    'window.__timelines["a"]',
    'done();',
    1,
  ]);
  // The parentheses of `onUpdate()` keep the opening from being matched, so the usual beginning
  // takes its place.
  const callback = parseGsapScriptAcorn('let tl = gsap.timeline({ onUpdate() {} });');
  expect(callback.preamble).toBe('const tl = gsap.timeline({ paused: true });');
  expect(parseGsapScriptAcorn('const { tl } = gsap.timeline();').unsupportedTimelinePattern).toBe(true);
  // The second label is left out because its position is relative and no number.
  expect(extractGsapLabels('const tl = gsap.timeline(); tl.addLabel("a", 1); tl.addLabel("b", "+=1");')).toEqual([
    { name: 'a', position: 1 },
  ]);
  expect(gsapScriptMotionPathFirstUseIndex('  gsap.to("a", { motionPath: [] })')).toBe(2);
});
