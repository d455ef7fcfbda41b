/*
 * Writes the plan of `planArcPath` back into a page and compares the script line that comes out.
 * `curve` does this for the first tween written for the layer.
 */
import { findTimelineScript } from '@vantora/core/source/timelineScript.ts';
import type { LiveTween } from '@vantora/studio-contracts/preview/requests.ts';
import { expect, test } from 'vitest';
import { planArcPath } from './planArcPath.ts';
import { NO_MOTION, readScriptedLayer, writePlans } from './scriptedLayer.ts';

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

function curve(call: string): string {
  const html = `<i id="a"></i><script>const tl = gsap.timeline();\n${call}</script>`;
  // No tween changes `y`, so its 8 fills every keyframe before the first that names a `y`; the
  // second row thus reads 8, 30, 30.
  const live = { ...NO_MOTION, time: 2, tweens: [running], values: { x: 50, y: 8 } };
  const layer = readScriptedLayer(html, { id: 'a', label: 'Boat' }, live);
  const mutations = planArcPath(layer, html, layer.written[0]!.id);
  // The script's first line makes the timeline, so the call is the second.
  return findTimelineScript(writePlans(html, [{ layer, mutations }]))!.text.split('\n')[1]!;
}

// The added point lies a quarter of the way's length higher: 8 - 100 / 4 = -17.
test.each([
  [
    'from one place to another it goes up and over',
    'tl.to("#a", { x: 100, duration: 2, ease: "none" }, 1);',
    'tl.to("#a", { motionPath: { path: [{x: 0, y: 8}, {x: 50, y: -17}, {x: 100, y: 8}] }, duration: 2, ease: "none" }, 1);',
  ],
  [
    'of several places none is added',
    'tl.to("#a", { keyframes: { "0%": { x: 0 }, "50%": { x: 70, y: 30 }, "100%": { x: 100 } }, duration: 2 }, 1);',
    'tl.to("#a", { motionPath: { path: [{x: 0, y: 8}, {x: 70, y: 30}, {x: 100, y: 30}] }, duration: 2 }, 1);',
  ],
])('%s', (_why, call, written) => expect(curve(call)).toBe(written));

// Two keyframes give no numeric point, fewer than the two needed, so the plan is refused.
test('places that are no numbers are left as they are, with a sentence', () => {
  const call = 'tl.to("#a", { keyframes: { "0%": { x: "10%" }, "100%": { x: "90%" } }, duration: 2 }, 1);';
  expect(() => curve(call)).toThrow('Boat');
});
