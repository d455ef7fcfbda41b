/*
 * Runs a hand's gesture through the whole way from page text to page text: the layer is read with
 * a made-up live state, `planHandEdit` plans the edit, and the plan is written back. The table of
 * cases then tells which of two places took the change, the script or the element's own style. A
 * second table holds scripts that can't take it and names the reason each refusal must carry.
 */
import { findTimelineScript } from '@vantora/core/source/timelineScript.ts';
import type { LiveTween } from '@vantora/studio-contracts/preview/requests.ts';
import { expect, test } from 'vitest';
import { planHandEdit, type GestureKind } from './planHandEdit.ts';
import { planWithLoopsOpen, readScriptedLayer, writePlans } from './scriptedLayer.ts';

/**
 * The call gets lines of its own, because the cases look for it between two line breaks. Two
 * elements share the class `pair`, so a tween of `.pair` reaches more than the layer under test.
 */
const page = (call: string) => `<div data-composition-id="film"><i id="a" class="pair"></i><i class="pair"></i></div>
<script>const tl = gsap.timeline();
${call}
</script>`;

/** A tween from second 1 to 3. */
const running = (properties: string[], at: number | null = 50, x = 100): LiveTween => ({
  start: 1,
  duration: 2,
  end: 3,
  ease: 'none',
  at,
  properties,
  from: { x: 0, rotation: 0 },
  to: { x, rotation: 40 },
});

interface Case {
  why: string;
  call: string;
  tweens?: LiveTween[];
  kind?: GestureKind;
  whole?: boolean;
  /** The place of a chosen keyframe. */
  selected?: number;
  /** Where the playhead stands; the layer's `x` is 50 then. */
  time?: number;
  /** The script as it is then; absent: unchanged, and the element's own place changes. */
  becomes?: string;
  /**
   * The name that the plan gives the edit; absent: "Move layer".
   */
  label?: string;
}

const TO = 'tl.to("#a", { x: 100, duration: 2, ease: "none" }, 1);';
/**
 * `TO` after a move by 40 and 20 at second 2, halfway through: `x` goes from 50 to 90 and `y` from
 * 0 to 20 at 50%, while both ends keep their places.
 */
const KEYED =
  'tl.to("#a", { keyframes: { "0%": { x: 0, y: 0 }, "50%": { x: 90, y: 20 }, "100%": { x: 100, y: 0 }, easeEach: "none" }, duration: 2, ease: "none" }, 1);';
/**
 * Each move is by 40 and 20 from `x` 50 and `y` 0, so a keyframe or end that takes it reads 90 and
 * 20. The turn adds 15 to both ends instead: 10 becomes 25 and 40 becomes 55.
 */
const cases: Case[] = [
  { why: 'nothing moves it', call: 'tl.to("#b", { x: 1 });' },
  {
    why: 'a tween is under way; what it does not change keeps its value',
    call: TO,
    tweens: [running(['x'])],
    becomes: KEYED,
  },
  {
    why: 'a keyframe that was chosen elsewhere is not meant',
    call: TO,
    tweens: [running(['x'])],
    selected: 25,
    becomes: KEYED,
  },
  { why: 'a "+=" ends where it did', call: TO.replace('100', '"+=100"'), tweens: [running(['x'])], becomes: KEYED },
  {
    why: 'Alt takes the whole animation',
    call: TO,
    tweens: [running(['x'])],
    whole: true,
    label: 'Move animation path',
  },
  {
    why: 'the last keyframe of its entrance was chosen',
    call: TO.replace('.to', '.from'),
    tweens: [running(['x'], null, 0)],
    time: 3.01,
    selected: 100,
    becomes:
      'tl.to("#a", { keyframes: { "0%": { x: 100, y: 0 }, "100%": { x: 90, y: 20 }, easeEach: "none" }, duration: 2, startAt: { x: 100, y: 0 }, immediateRender: true, ease: "none" }, 1);',
  },
  {
    why: 'the first keyframe was chosen, before which it is at home',
    call: 'tl.to("#a", { keyframes: { "0%": { x: 50, opacity: 0 }, "100%": { x: 0, opacity: 1 } }, duration: 2 }, 1);',
    tweens: [{ ...running(['x', 'opacity'], 0), to: {} }],
    time: 1,
    selected: 0,
    becomes:
      'tl.to("#a", { keyframes: { "0%": { x: 90, opacity: 0, y: 20 }, "100%": { x: 0, opacity: 1, y: 0 } }, duration: 2 }, 1);',
  },
  { why: 'it has made its entrance', call: TO.replace('.to', '.from'), tweens: [running(['x'], null)], time: 4 },
  {
    why: 'it has all but arrived, so its end is meant',
    call: TO,
    tweens: [running(['x'], 97, 50.4)],
    becomes: 'tl.to("#a", { x: 90, duration: 2, ease: "none", y: 20 }, 1);',
  },
  { why: 'it was put there', call: 'tl.set("#a", { x: 50 }, 0);', becomes: 'tl.set("#a", { x: 90, y: 20 }, 0);' },
  { why: 'others are put there too', call: 'tl.set(".pair", { x: 50 }, 0);' },
  {
    why: 'a helper that animates several things is written out, for the one that is moved',
    call: 'const go = (who) => tl.to(who, { x: 100, duration: 2, ease: "none" }, 1);\ngo("#a");\ngo("#b");',
    tweens: [running(['x'])],
    becomes: `${KEYED}\ntl.to("#b", { x: 100, duration: 2, ease: "none" }, 1);`,
  },
  {
    why: 'so is a loop over a list',
    call: '[["#a", 1], ["#b", 3]].forEach(([who, at]) => {\n  tl.to(who, { x: 100, duration: 2, ease: "none" }, at);\n});',
    tweens: [running(['x'])],
    becomes: `${KEYED}\ntl.to("#b", { x: 100, duration: 2, ease: "none" }, 3);`,
  },
  {
    why: 'a thing turns with all of its turning',
    call: 'tl.fromTo("#a", { rotation: 10 }, { rotation: 40, duration: 2 }, 1);',
    tweens: [running(['rotation'])],
    kind: 'turn',
    whole: true,
    becomes: 'tl.fromTo("#a", { rotation: 25 }, { rotation: 55, duration: 2 }, 1);',
    label: 'Rotate animation',
  },
];

function edit({ call, tweens = [], kind = 'move', whole = false, time = 2, selected }: Omit<Case, 'why'>) {
  // These are the values halfway through `running`: 50 of 100 and 20 of 40. They stay the same
  // when a case sets another `time`. With `ownsTransform` set, a turn of the whole animation goes
  // to the script rather than to the element's style.
  const live = {
    time,
    tweens,
    values: { x: 50, y: 0, rotation: 20 },
    size: { width: 200, height: 100 },
    ownsTransform: true,
  };
  const isTurn = kind === 'turn';
  // Planning may first write out a helper or a loop, so the plan fits the `html` that comes back
  // with it, not the page that went in.
  const { html, plan } = planWithLoopsOpen(page(call), (text) =>
    planHandEdit(readScriptedLayer(text, { id: 'a', label: 'Boat' }, live), {
      kind,
      whole,
      selected,
      changes: isTurn ? [] : [{ type: 'inline-style', property: 'left', value: '40px' }],
      by: { width: 0, height: 0, ...(isTurn ? { x: 0, y: 0, angle: 15 } : { x: 40, y: 20, angle: 0 }) },
    }),
  );
  return { html: writePlans(html, [plan]), label: plan.label };
}

test.each(cases)('$why', (given) => {
  const { html, label } = edit(given);
  // Looked for as whole lines within the text, since a plan may add lines of its own, as
  // `shiftAll` does with its `set`.
  expect(findTimelineScript(html)!.text).toContain(`\n${given.becomes ?? given.call}\n`);
  // The style and the script exclude each other here: `left` is written exactly when the case
  // expects its call unchanged.
  expect([html.includes('left: 40px'), label]).toEqual([given.becomes === undefined, given.label ?? 'Move layer']);
});

test.each([
  ['unroll-required', 'for (let i = 0; i < 2; i++) count(), tl.to("#a", { x: i, duration: 2 }, 1);'],
  ['shared-tween', 'tl.to(".pair", { x: 100, duration: 2 }, 1);'],
  ['provenance-runtime-dynamic', 'tl.to("#a", { x: () => 100, duration: 2 }, 1);'],
  ['unresolved-keyframes', 'tl.to("#a", { keyframes: steps(), duration: 2 }, 1);'],
  ['live-position-no-source-tween', 'move(document.body.firstChild);'],
])('refused as %s: %s', (detail, call) => {
  // A tween of `x` is under way in every row. Without one, a script that can't be edited need not
  // stand in the way: the `.pair` that is only `set` above lets the layer move in its layout.
  expect(() => edit({ call, tweens: [running(['x'])] })).toThrow(expect.objectContaining({ detail }));
});
