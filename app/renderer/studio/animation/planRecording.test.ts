/*
 * Runs the recording planner on a tiny page: one test checks the script line written for a sampled
 * hand path, the other how long a hand may lead.
 */
import { findTimelineScript } from '@vantora/core/source/timelineScript.ts';
import type { LiveTween } from '@vantora/studio-contracts/preview/requests.ts';
import { expect, test } from 'vitest';
import { planRecording, roomToRecord } from './planRecording.ts';
import { NO_MOTION, readScriptedLayer, writePlans } from './scriptedLayer.ts';

const html = '<i id="a"></i><script>const tl = gsap.timeline();\n</script>';
const layerAt = (time: number, tweens: LiveTween[] = []) =>
  readScriptedLayer(html, { id: 'a', label: 'Boat' }, { ...NO_MOTION, time, tweens });

test('a layer goes where the hand went and as fast, without its trembling', () => {
  const layer = layerAt(1);
  // The path has corners at 0.5 s and 1.5 s of 2, hence 25% and 75%. The odd samples sit one pixel
  // off, under the 3 that count as trembling, so they add no keyframes.
  const places = Array.from({ length: 41 }, (_, at) => ({
    time: at / 20,
    x: at <= 10 ? at * 20 : 200,
    y: Math.max(0, at - 30) * 10 + (at % 2),
  }));
  const written = writePlans(html, [{ layer, mutations: [planRecording(layer, places)] }]);
  expect(findTimelineScript(written)!.text.split('\n')[1]).toBe(
    'tl.to("#a", { keyframes: { "0%": { x: 0, y: 0 }, "25%": { x: 200, y: 0 }, "75%": { x: 200, y: 0 }, "100%": { x: 200, y: 100 }, easeEach: "none" }, duration: 2, ease: "none" }, 1);',
  );
});

test('the hand leads a layer only for as long as no animation does', () => {
  const tween = { start: 3, duration: 1, end: 4, ease: null, at: null, properties: ['x'], from: {}, to: {} };
  const room = (time: number) => roomToRecord(layerAt(time, [tween]));
  // From 1 the tween is 2 seconds ahead; at 4 it has ended, so nothing limits the hand.
  expect([room(1), room(4)]).toEqual([2, Infinity]);
  expect(() => room(3.5)).toThrow('An animation moves “Boat” at this moment.');
});
