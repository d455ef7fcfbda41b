/*
 * Runs one animation frame after another, and in each moves the idle pieces and, when its turn
 * comes, shows the next example. It works on the DOM that IdlePieces and ExampleRail render, found
 * by data attributes, so no React render is needed per frame.
 */
import { within } from '../../guide/easings.ts';
import { idlePlace, put, type Box } from '../making/sphere.ts';
import { exampleLooks } from './exampleLooks.data.ts';

const EXAMPLE_SECONDS = 3.2;
/** Radians a second. */
const SPIN = 0.1;

/** Lets the pieces drift around the field, and the examples take turns. Answers the stop. */
export function startIdleLoop(root: HTMLElement, still: boolean): () => void {
  const pieces = [...root.querySelectorAll<HTMLElement>('[data-idle-piece]')];
  // Two times: `clock` runs on and also turns the examples, while `spin` stays at 0 when `still`
  // is set.
  const [clock, spin] = [{ now: 0 }, { now: 0 }];
  let last = performance.now();
  let example = 0;
  let frame = requestAnimationFrame(step);

  function step(now: number) {
    // The first frame may have begun before this was called.
    const passed = within((now - last) / 1000, 0, 0.05);
    last = now;
    clock.now += passed;
    if (!still) spin.now += SPIN * passed;
    placePieces();
    // At 7 seconds, 7 / 3.2 gives turn 2, the record shop; at 12.8 seconds the four examples begin
    // again at 0.
    const turn = Math.floor(clock.now / EXAMPLE_SECONDS) % exampleLooks.length;
    if (turn !== example) showExample(root, (example = turn));
    frame = requestAnimationFrame(step);
  }

  function placePieces() {
    // All is read before anything is written.
    const box = root.getBoundingClientRect();
    // Looked up anew each frame, so elements that appear or go meanwhile are counted.
    const clear: Box[] = [...root.querySelectorAll('[data-start-field], [data-start-fade], [data-start-note]')].map(
      (element) => element.getBoundingClientRect(),
    );
    const sizes = pieces.map(({ offsetHeight, offsetWidth }) => ({ width: offsetWidth, height: offsetHeight }));
    pieces.forEach((piece, index) => {
      const own = { index, count: pieces.length, size: sizes[index]!, spin: spin.now, clock: clock.now, still };
      put(piece, idlePlace(own, box, clear));
    });
  }

  // Each step stores the request it makes, so this cancels the one still pending.
  return () => cancelAnimationFrame(frame);
}

function showExample(root: HTMLElement, example: number) {
  for (const sample of root.querySelectorAll<HTMLElement>('[data-rail-sample]')) {
    const own = sample.dataset.railSample;
    if (own !== 'own') sample.style.opacity = own === String(example) ? '1' : '0';
  }
  const caption = root.querySelector('[data-rail-caption="example"]');
  if (caption) caption.textContent = captionOf(example);
}

export const captionOf = (example: number): string => `Example · ${exampleLooks[example]!.full}`;
