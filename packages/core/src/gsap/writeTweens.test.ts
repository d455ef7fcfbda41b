/*
 * Runs the edits that change, add, remove and retime tweens, as text in and text out. Many results
 * are parsed again, so that a value counts as written only when it reads back; others are compared
 * with the exact text. The first tests share one awkwardly formatted script and the ids found in
 * it, the later ones bring short scripts for a single rule.
 */
import { parseComposition } from '../contract/parseComposition.ts';
import { expect, test } from 'vitest';
import { HtmlDocument } from '@vantora/parsers/html/document.ts';
import { parseGsapScriptAcornForWrite } from './parseScript.ts';
import { applyPositionPlans, shiftPositionsInScript } from './retimeTweens.ts';
import type { GsapAnimation } from './types.ts';
import {
  insertBaseSet,
  insertTween,
  removeTweenFromScript,
  updateTweenInScript,
  removeTweensOf,
} from './writeTweens.ts';

/** Odd, but legal: every edit must leave the rest of it alone. */
const SCRIPT = `
// a comment with an apostrophe: don't touch
const gap = .5, odd = { 'x': 1 }
const tl = gsap.timeline({ paused: true, defaults: { ease: "none" } })
tl.to( '#a' , {x:1,duration : 1,}, gap*2 ) /* why */ ; tl.from("#b", {}, 3);
tl.fromTo("#a", { x: 0 }, {
    x: 40,
    "opacity": 0.5, // half
  }, "<")
  .to(".c", { rotation: "+=90", duration: gap })
  .set('#d', { autoAlpha: 0 }, 4);
for (let i = 0; i < 3; i++) { tl.to("#e" + i, { y: i }, i) }
window.__timelines = { main: tl };
`;

/**
 * Ids depend on a tween's place, so this is built anew from each edited script rather than kept
 * from the first one. A script that cannot be parsed throws here and fails the test.
 */
const tweens = (script: string) => new Map(parseGsapScriptAcornForWrite(script)!.located.map((one) => [one.id, one]));
/**
 * Read while the file loads, since `test.each` needs its rows before any test runs.
 */
const ids = [...tweens(SCRIPT).keys()];

/**
 * Each row holds a name, the edit, how to read the result from the parsed tween, and the value
 * expected. The start is read as `resolvedStart`, the time worked out, not the position as
 * written.
 */
const edits: [string, (id: string) => string, (tween: GsapAnimation) => unknown, unknown][] = [
  ['value', (id) => updateTweenInScript(SCRIPT, id, { properties: { x: 7 } }), (tween) => tween.properties.x, 7],
  [
    'new value',
    (id) => updateTweenInScript(SCRIPT, id, { properties: { 'font-size': '</script>' } }),
    (tween) => tween.properties['font-size'],
    '</script>',
  ],
  ['duration', (id) => updateTweenInScript(SCRIPT, id, { duration: 2.25 }), (tween) => tween.duration, 2.25],
  ['start', (id) => updateTweenInScript(SCRIPT, id, { position: 9 }), (tween) => tween.resolvedStart, 9],
  ['ease', (id) => updateTweenInScript(SCRIPT, id, { ease: 'power1.in' }), (tween) => tween.ease, 'power1.in'],
];

// Every edit is paired with every id, so chained, looped and `fromTo` calls all go through the
// same five changes.
test.each(edits.flatMap(([name, edit, read, value]) => ids.map((id) => ({ name, id, edit, read, value }))))(
  'a changed $name of $id reads back, and nothing outside that call changes',
  ({ id, edit, read, value }) => {
    const after = edit(id);
    const tween = tweens(after).get(id)!;
    expect(read(tween.animation)).toBe(value);
    // Inside an HTML page this text would end the script element early. The value still has to
    // read back whole, so it must be written in an escaped form.
    expect(after).not.toContain('</script>');

    // Offsets come from the unedited script. The text up to the arguments keeps its offsets, while
    // the text behind the call may shift with the new length, hence `endsWith`.
    const { node } = tweens(SCRIPT).get(id)!.call;
    const argumentsStart = node.callee.end;
    expect(after.slice(0, argumentsStart)).toBe(SCRIPT.slice(0, argumentsStart));
    expect(after.endsWith(SCRIPT.slice(node.end))).toBe(true);
  },
);

// Counts are compared instead of ids, because a removal can renumber the tweens behind it.
test.each(ids)('%s can be removed; all others stay', (id) => {
  const after = removeTweenFromScript(SCRIPT, id);
  expect(tweens(after).size).toBe(ids.length - 1);
  expect(after).toContain('const tl = gsap.timeline({');
});

test('a new tween comes last, beside the timeline and not in a loop', () => {
  const { script, id } = insertTween(SCRIPT, { targetSelector: '#a', method: 'to', position: 5, properties: { y: 2 } });
  // "#a" already has a `to` and a `fromTo`, so the new tween gets number 3.
  expect(id).toBe('#a-to-3');
  expect(script).toContain(`{ tl.to("#e" + i, { y: i }, i) }\ntl.to("#a", { y: 2 }, 5);\nwindow`);
  // A global set goes in front of the timeline's creation, so it comes before the chain's own set
  // of "#d" and takes number 1.
  expect(insertTween(SCRIPT, { targetSelector: '#d', method: 'set', global: true }).id).toBe('#d-set-1');
  expect(insertTween('let x;', { targetSelector: '#a', method: 'to' })).toEqual({ script: 'let x;', id: '' });
  expect(insertBaseSet(SCRIPT, '#a', 0, { x: 3 })).toContain(`"none" } })\ntl.set("#a", { x: 3 }, 0);\n`);
});

test('a chain that begins with the timeline keeps it', () => {
  const chained = 'const tl = gsap.timeline().to("#a", { x: 1 }, 0).to("#b", { x: 1 }, 1);';
  // Only the span from the end of `gsap.timeline()` to the end of the first `to` call is cut, so
  // "#b" hangs directly on the creation.
  expect(removeTweenFromScript(chained, '#a-to-1')).toBe('const tl = gsap.timeline().to("#b", { x: 1 }, 1);');
});

test('tweens move and stretch with their clip, and with what the clip holds', () => {
  const page = new HtmlDocument('<div id="a" data-start="1"><p id="inside"></p></div><p id="b" data-start="1"></p>');
  const script =
    'const tl = gsap.timeline(); tl.to("#a", { duration: 2 }, 4); tl.to("#inside", {}, 0.2); tl.to("#b", {}, 1);';
  // "#a" goes from 4 to 3.5. "#inside" would land at 0.2 - 0.5 = -0.3 and is held at 0; "#b" is
  // not named and stays.
  expect(shiftPositionsInScript(script, ['#a', '#inside'], -0.5, page)).toBe(
    'const tl = gsap.timeline(); tl.to("#a", { duration: 2 }, 3.5); tl.to("#inside", {}, 0); tl.to("#b", {}, 1);',
  );
  const scene = parseComposition(
    '<template><div data-composition-id="s"><div id="a" data-start="1"><p id="inside"></p></div></div></template>',
  );
  // Only "#a" is named, yet "#inside" goes along from 0.2 to 1.2 because its element lies within
  // that clip.
  expect(shiftPositionsInScript(script, '#a', 1, scene)).toContain('tl.to("#inside", {}, 1.2);');
  const scale = {
    kind: 'scale',
    targetSelector: '#a',
    oldStart: 2,
    oldDuration: 4,
    newStart: 2,
    newDuration: 2,
  } as const;
  // The clip shrinks from 4 to 2 seconds, a factor of 0.5. The tween began 2 seconds into it, so
  // it now begins at 2 + 2 * 0.5 = 3 and lasts 1 instead of 2.
  expect(applyPositionPlans(script, [scale]).script).toContain('tl.to("#a", { duration: 1 }, 3);');
  expect(applyPositionPlans(script, [{ kind: 'shift', targetSelector: '#a', delta: 0 }])).toEqual({
    script,
    changed: [false],
  });
});

test('a comment stays behind its statement when a tween is put in', () => {
  const script = 'const tl = gsap.timeline() // mine';
  // Put directly behind the creation, the statement would become part of the `//` comment and
  // never run.
  expect(insertTween(script, { targetSelector: '#a', method: 'set', position: 0, properties: { x: 1 } }).script).toBe(
    `${script}\ntl.set("#a", { x: 1 }, 0);`,
  );
});

test('a script without semicolons still runs when a tween is taken out before a bracket', () => {
  const script = 'const tl = gsap.timeline()\ntl.to("#a", { x: 1 })\n;[1].map(draw)';
  // The semicolon before the bracket has to survive; without it `[1]` would be read as an index
  // into the result of `gsap.timeline()`.
  expect(removeTweensOf(script, new Set(['#a']))).toBe('const tl = gsap.timeline()\n;[1].map(draw)');
});

// The numbers are the starts of what is left. In the first row "#b" follows at 2 and ends at 3, so
// "+=1" puts "#c" at 4; in the second "<0.5" counts from the start at 3.
test.each([
  [
    'one after the other',
    '.to("#a", { x: 1, duration: 2 }).to("#b", { x: 1, duration: 1 }).to("#c", { x: 1 }, "+=1")',
    [2, 4],
  ],
  ['beside it', '.to("#a", { x: 1, duration: 2 }, 3).to("#b", { x: 1 }, "<0.5").from("#a", { y: 1 })', [3.5]],
  ['at a time of its own', '.to("#b", { x: 1 }, 1).to("#a", { x: 1 }, 3)', [1]],
])('what begins %s keeps its time when the tween before it goes', (_, chain, starts) => {
  const left = removeTweensOf(`const tl = gsap.timeline({ paused: true });\ntl${chain};`, new Set(['#a']));
  expect(left).not.toContain('#a');
  // Had the starts not been written out before the removal, the first row would slide to 0 and 2.
  expect([...tweens(left).values()].map(({ animation }) => animation.resolvedStart)).toEqual(starts);
});
