/*
 * Checks how moving or turning a layer by hand changes the text of a film. Each case puts one
 * script call into a small page, plans and writes the gesture, and then looks at two places: the
 * line of the script and the element's own style. A second table holds the calls that must be
 * refused, each with words from its message.
 */
import { findTimelineScript } from '@vantora/core/source/timelineScript.ts';
import type { LiveTween } from '@vantora/studio-contracts/preview/requests.ts';
import { expect, test } from 'vitest';
import { planLayers, writeHandEdit, type GestureKind } from './handEditText.ts';

/**
 * The call must stay on the second line of the script, where the check looks for it. Both elements
 * are of class `pair`, so a call for ".pair" concerns more than the layer that is edited.
 */
const page = (
  call: string,
) => `<div data-composition-id="film"><i id="a" class="pair" style="rotate: 5deg"></i><i class="pair"></i></div>
<script>const tl = gsap.timeline();
${call}
</script>`;

/** A tween from second 1 to 3, with the playhead at 2. */
const running = (properties: string[], at: number | null = 50, x = 100): LiveTween => ({
  start: 1,
  duration: 2,
  at,
  properties: [...properties, 'duration'],
  from: { x: 0, rotation: 0 },
  to: { x, rotation: 40 },
});
/**
 * The same 40 as `by.x` below: "left: 40px" in the page shows that the move went into the
 * element's own style.
 */
const beneath = [{ type: 'inline-style', property: 'left', value: '40px' } as const];

/**
 * Only `call` has to be given for the edit; without the rest it is a move with no live tweens and
 * without Alt.
 */
interface Case {
  why: string;
  call: string;
  tweens?: LiveTween[];
  kind?: GestureKind;
  whole?: boolean;
  /** The line of the script as it is then; absent: unchanged. */
  becomes?: string;
  /** The element's own place changes. */
  placed?: true;
}

/**
 * Runs evenly from second 1 to 3, so at second 2 x is 50. A move by 40 and 20 makes the keyframe
 * at 50% x 90 and y 20, while the ends keep x 0 and 100.
 */
const TO = 'tl.to("#a", { x: 100, duration: 2, ease: "none" }, 1);';
/**
 * The turn is by 15, so both ends of the resting tween shift alike: 10 to 25 and 40 to 55. In the
 * case that has all but arrived, x is 50 and the tween ends at 50.4, so only 0.4 is left to go.
 */
const cases: Case[] = [
  { why: 'nothing moves it', call: 'tl.to("#b", { x: 1 });', placed: true },
  {
    why: 'a tween is under way; what it does not change keeps its value at both ends',
    call: TO,
    tweens: [running(['x'])],
    becomes:
      'tl.to("#a", { keyframes: { "0%": { x: 0, y: 0 }, "50%": { x: 90, y: 20 }, "100%": { x: 100, y: 0 }, easeEach: "none" }, duration: 2, ease: "none" }, 1);',
  },
  { why: 'Alt takes the whole animation', call: TO, tweens: [running(['x'])], whole: true, placed: true },
  { why: 'it rests', call: TO, tweens: [running(['x'], null)], placed: true },
  { why: 'it has all but arrived, so it stands', call: TO, tweens: [running(['x'], 97, 50.4)], placed: true },
  { why: 'it was put there', call: 'tl.set("#a", { x: 50 }, 0);', becomes: 'tl.set("#a", { x: 90, y: 20 }, 0);' },
  {
    why: 'others are put there too',
    call: 'tl.set(".pair", { x: 50 }, 0);',
    placed: true,
  },
  {
    why: 'a resting thing turns with all of its turning',
    call: 'tl.fromTo("#a", { rotation: 10 }, { rotation: 40, duration: 2 }, 1);',
    tweens: [running(['rotation'], null)],
    kind: 'turn',
    becomes: 'tl.fromTo("#a", { rotation: 25 }, { rotation: 55, duration: 2 }, 1);',
  },
];

function edit({ call, tweens = [], kind = 'move', whole = false }: Omit<Case, 'why'>): string {
  const html = page(call);
  // These live values belong to the playhead at second 2 and have to agree with the tweens of the
  // cases, since the new values are reckoned from them.
  const layer = {
    of: { id: 'a', label: 'Boat' },
    live: { time: 2, tweens, values: { x: 50, y: 0, rotation: 20 } },
    end: {
      changes: kind === 'turn' ? [{ type: 'inline-style', property: 'rotate', value: '15deg' } as const] : beneath,
      by: { x: 40, y: 20, angle: 15 },
    },
  };
  return writeHandEdit(html, planLayers(html, [layer], kind, whole));
}

test.each(cases)('$why', (given) => {
  const html = edit(given);
  // Without `becomes` the call must come out letter for letter as it went in.
  expect(findTimelineScript(html)!.text.split('\n')[1]).toBe(given.becomes ?? given.call);
  // Checked both ways: a move that went into the script must leave the element's own place alone.
  expect(html.includes('left: 40px')).toBe(given.placed ?? false);
  // The library has taken the angle of the file into its transform: the new one adds to it.
  expect(html.includes('rotate: 20deg')).toBe(given.kind === 'turn');
});

test.each([
  ['in a loop', 'for (let i = 0; i < 2; i++) tl.to("#a", { x: i, duration: 2 }, 1);'],
  ['shares its animation', 'tl.to(".pair", { x: 100, duration: 2 }, 1);'],
  ['works out', 'tl.to("#a", { x: () => 100, duration: 2 }, 1);'],
  ['works out', 'tl.to("#a", { x: "+=100", duration: 2 }, 1);'],
  ['takes no keyframes', 'tl.from("#a", { x: 100, color: "red", duration: 2 }, 1);'],
])('refused, as it %s: %s', (reason, call) => {
  // The tween is given as under way, so the move is meant for this moment in the script. `toThrow`
  // with a string asks only that the message contains it.
  expect(() => edit({ call, tweens: [running(['x'])] })).toThrow(reason);
});
