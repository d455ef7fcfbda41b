/*
 * Checks the words for animations from script text to sentence: each case is put into a small
 * page, read by readLayerAnimations, and then named and described.
 */
import { expect, test } from 'vitest';
import { readLayerAnimations } from '../../studio/animation/layerAnimations.ts';
import { describeAnimation, nameAnimation } from './animationWords.ts';

/**
 * The tween is pasted in as source, so a case can hold any call on tl. The timeline is registered
 * under the same name as the composition id.
 */
const page = (
  tween: string,
) => `<!doctype html><body><div data-composition-id="film" data-duration="9"><h1 id="a">A</h1></div>
<script>const tl = gsap.timeline({ paused: true }); ${tween}; window.__timelines = { film: tl };</script></body>`;

// The case that only moves x to 9 gives no duration or ease, and so checks that GSAP's own
// defaults are told.
test.each([
  ["tl.set('#a', { x: 4 }, 2.0)", 'Is placed', "At 2s, instantly set Title's across to 4."],
  [
    "tl.from('#a', { y: 40, opacity: 0, duration: 0.5, ease: 'power2.out' }, 0.12345)",
    'Rises in',
    'Starting at 0.123s, over 0.5s, Title enters from down 40, opacity 0 using a soft end curve.',
  ],
  [
    "tl.fromTo('#a', { scale: 1 }, { scale: 2, duration: 1, ease: 'none' }, 1.5)",
    'Grows',
    'Starting at 1.5s, over 1s, Title animates from [scale 1] to [scale to 2] using a even curve.',
  ],
  [
    "tl.to('#a', { x: 9 }, 1)",
    'Moves',
    "Starting at 1s, over 0.5s, animate Title's across to 9 using a soft end curve.",
  ],
  [
    "tl.to('#a', { keyframes: { x: [0, 10, 20], easeEach: 'none' }, duration: 2, ease: 'none' }, 1)",
    'Moves through 3 keyframes',
    "Starting at 1s, over 2s, animate Title's across through 3 keyframes, each segment eased Even.",
  ],
])('%s', (tween, name, words) => {
  // Only the first animation is looked at, so a case should hold a single tween.
  const [animation] = readLayerAnimations(page(tween), { id: 'a' });
  expect([nameAnimation(animation!), describeAnimation(animation!, 'Title')]).toEqual([name, words]);
});
