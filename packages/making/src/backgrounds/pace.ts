import type { Seconds, Span } from '@vantora/studio-contracts/units.ts';
import { planTakes } from './takes.ts';

const takeSeconds: Seconds = 60;
const preparing: Seconds = 20;

/** How long a background takes, about: takes are made one after another. */
export const secondsOfTakes = ({ end, start }: Span, kind: 'video' | 'image'): Seconds =>
  preparing + (kind === 'image' ? 15 : planTakes(end - start, null).length * takeSeconds);

/** Tells a percentage each second, which never goes back, and reaches 100 only at the end. */
export function createPace(expected: Seconds, send: (percent: number) => void) {
  const began = Date.now();
  let [last, share] = [-1, 0];
  const tell = () => {
    const passed = (Date.now() - began) / 1000;
    // What is done counts for more than the clock does.
    const percent = Math.min(99, Math.floor(100 * Math.max(share, passed / Math.max(expected, passed + 5))));
    if (percent > last) send((last = percent));
  };
  const timer = setInterval(tell, 1000);
  tell();
  return {
    heard(done: number) {
      share = Math.max(share, done * 0.95);
      tell();
    },
    done: () => send(100),
    stop: () => clearInterval(timer),
  };
}
