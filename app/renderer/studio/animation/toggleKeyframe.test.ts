/*
 * Checks what one press of the keyframe command does to a layer's script and what the step is
 * called. Each case builds a page around one script text, pairs it with a hand-made live tween or
 * none, and compares the rewritten script lines with the expected text; the last cases expect a
 * refusal instead.
 */
import { findTimelineScript } from '@vantora/core/source/timelineScript.ts';
import type { LiveTween } from '@vantora/studio-contracts/preview/requests.ts';
import { expect, test } from 'vitest';
import { NO_MOTION, readScriptedLayer, writePlans } from './scriptedLayer.ts';
import { toggleKeyframe } from './toggleKeyframe.ts';

/**
 * Lies at 1 to 3 seconds like the written tweens, since calls are paired with live tweens by their
 * start. The playhead at 2 is therefore its 50%.
 */
const running: LiveTween = {
  start: 1,
  duration: 2,
  end: 3,
  ease: 'none',
  at: 50,
  properties: ['x'],
  from: { x: 0 },
  to: { x: 100 },
};

/** Presses the command with the playhead at `time`; answers the script's line and the name of the step. */
function press(call: string, time: number, tweens: LiveTween[]): [string, string] {
  // The second element lets a call on "i" reach more than the layer under test.
  const html = `<i id="a"></i><i class="b"></i><script>const tl = gsap.timeline();\n${call}</script>`;
  // An even run from 0 to 100 would give 50 halfway, so a 70 in the result shows that the layer's
  // live value was written.
  const layer = readScriptedLayer(html, { id: 'a', label: 'Boat' }, { ...NO_MOTION, time, tweens, values: { x: 70 } });
  const { label, mutations } = toggleKeyframe(layer);
  const after = writePlans(html, [{ layer, mutations }]);
  // Drops the line that declares the timeline.
  return [findTimelineScript(after)!.text.split('\n').slice(1).join('\n'), label];
}

const PLAIN = 'tl.to("#a", { x: 100, duration: 2, ease: "none" }, 1);';
const KEYED =
  'tl.to("#a", { keyframes: { "0%": { x: 0 }, "50%": { x: 70 }, "100%": { x: 100 }, easeEach: "none" }, duration: 2, ease: "none" }, 1);';

// Reaching from 3 to 5 seconds doubles the duration, so a keyframe at 2 seconds goes from 50% to
// 25% and the old end to 50%. The expected texts rely on replace changing the first match only: in
// the eased case that is easeEach, so the curve moves there and the tween's own ease stays "none".
test.each([
  { why: 'a plain tween gets keyframes', call: PLAIN, at: 2, becomes: KEYED, label: 'Enable keyframes' },
  {
    why: 'the next press removes it',
    call: KEYED,
    at: 2,
    becomes: KEYED.replace(' "50%": { x: 70 },', ''),
    label: 'Remove keyframe',
  },
  {
    why: 'a tween reaches to a later time, and its keyframes keep theirs',
    call: KEYED,
    at: 5,
    becomes: KEYED.replace('"50%"', '"25%"')
      .replace('"100%": { x: 100 }', '"50%": { x: 100 }, "100%": { x: 70 }')
      .replace('duration: 2', 'duration: 4'),
    label: 'Add keyframe',
  },
  {
    why: 'an eased tween that reaches to a later time ends when it did',
    call: PLAIN.replace('none', 'power3.out'),
    at: 5,
    becomes: KEYED.replace('"50%": { x: 70 }, "100%": { x: 100 }', '"50%": { x: 100 }, "100%": { x: 70 }')
      .replace('none', 'power3.out')
      .replace('duration: 2', 'duration: 4'),
    label: 'Enable keyframes',
  },
  {
    why: 'what was put there moves from then on',
    call: 'tl.set("#a", { x: 70 }, 1);',
    at: 3,
    becomes: 'tl.to("#a", { keyframes: { "0%": { x: 70 }, "100%": { x: 70 } }, duration: 2 }, 1);',
    label: 'Add keyframe',
  },
  {
    why: 'of two places the one moves on that it has now',
    call: 'tl.set("#a", { x: 9 }, 1);\ntl.set("#a", { x: 70 }, 2);',
    at: 3,
    becomes:
      'tl.set("#a", { x: 9 }, 1);\ntl.to("#a", { keyframes: { "0%": { x: 70 }, "100%": { x: 70 } }, duration: 1 }, 2);',
    label: 'Add keyframe',
  },
  {
    why: 'what is put elsewhere later stays here until then',
    call: 'tl.set("#a", { x: 900 }, 3);',
    at: 0,
    becomes:
      'tl.set("#a", { x: 900 }, 3);\ntl.to("#a", { keyframes: { "0%": { x: 70 }, "100%": { x: 70 } }, duration: 1 }, 0);',
    label: 'Enable keyframes',
  },
])('$why', ({ call, at, becomes, label }) => {
  // A playhead past 3 is beyond the tween, which then has no place in it. The ease is read from
  // the call, so text and live tween agree.
  const tweens = call.includes('set')
    ? []
    : [{ ...running, ease: /ease: "(.+?)"/.exec(call)![1]!, at: at > 3 ? null : 50 }];
  expect(press(call, at, tweens)).toEqual([becomes, label]);
});

test.each([
  ['tl.to("i", { x: 100, duration: 2 }, 1);', 'shares its animation'],
  ['tl.from("#a", { x: 100, y: () => far(), duration: 2 }, 1);', 'worked out as the film plays'],
  ['tl.fromTo("#a", { x: far() }, { x: 100, duration: 2 }, 1);', 'worked out as the film plays'],
])('%s is refused with a sentence', (call, sentence) => {
  // Only a part of the message is compared, so the layer's name and the advice around it may
  // change.
  const refusal = expect.objectContaining({ name: 'Refusal', message: expect.stringContaining(sentence) });
  expect(() => press(call, 2, [running])).toThrow(refusal);
});
