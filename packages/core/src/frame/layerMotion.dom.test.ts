/*
 * Checks that the `layer-motion` answer gives a keyframed tween's start as the layer's values
 * before its first keyframe, not those at the playhead.
 */
import { gsap } from 'gsap';
import { expect, test } from 'vitest';
import { layerMotionRequests } from './layerMotion.ts';

test('a way along keyframes begins where the first of them found the layer, wherever the film is', () => {
  document.body.innerHTML = '<p></p>';
  const layer = document.body.firstElementChild!;
  Object.assign(window, { gsap });
  gsap.set(layer, { x: 5 });
  // Each keyframe takes the library's default half second, so they run from 1 to 1.5 to 2; at 1.9
  // x is already past 100.
  const timeline = gsap.timeline({ paused: true }).to(layer, { keyframes: [{ x: 100 }, { x: 300, y: 9 }] }, 1);
  timeline.seek(1.9);
  const runtime = {
    state: { currentTime: 1.9, canonicalFps: 30 },
    duration: () => 2,
    registry: () => ({ '': timeline }),
    stage: { startOfComposition: () => 0 },
  };
  const answers = layerMotionRequests({ page: document, runtime, handles: { element: () => layer } } as never);
  expect(answers['layer-motion']('layer' as never)?.tweens).toMatchObject([{ from: { x: 5, y: 0 }, to: {} }]);
});
