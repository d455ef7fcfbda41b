import type { GsapMutation } from '@vantora/core/gsap/mutations.ts';
import { Refusal } from '@vantora/studio-contracts/refusal.ts';
import { roundForSource } from '@vantora/studio-contracts/roundForSource.ts';
import type { Point, Seconds } from '@vantora/studio-contracts/units.ts';
import type { ScriptedLayer } from './scriptedLayer.ts';

/** Where a hand was, from where it took hold: in the script's own pixels. */
export interface HandPlace extends Point {
  /** Since it took hold. */
  time: Seconds;
}

/** A hand trembles by so much. Pixels. */
const TREMBLE = 3;

/** How long a hand can lead a layer from the playhead on: until an animation does. */
export function roomToRecord({ of, running, time }: ScriptedLayer): Seconds {
  const ahead = running
    .filter(({ properties }) => ['x', 'y', 'motionPath'].some((name) => properties.includes(name)))
    .filter(({ end }) => end > time + 1e-3);
  if (ahead.some(({ start }) => start < time + 1e-3))
    throw new Refusal(
      `An animation moves “${of.label}” at this moment. Go to where it stands still, or remove that animation.`,
    );
  return Math.min(...ahead.map(({ start }) => start - time), Infinity);
}

/** A new animation from the playhead on, that goes where the hand went, as fast as it did. */
export function planRecording({ selector, time, values }: ScriptedLayer, places: readonly HandPlace[]): GsapMutation {
  const { x = 0, y = 0 } = values;
  const duration = places.at(-1)!.time;
  return {
    type: 'add-with-keyframes',
    targetSelector: selector,
    position: roundForSource(time),
    duration: roundForSource(duration),
    keyframes: withoutTremble(places).map((place) => ({
      percentage: roundForSource((place.time / duration) * 100),
      properties: { x: roundForSource(x + place.x), y: roundForSource(y + place.y) },
    })),
    easeEach: 'none',
    ease: 'none',
  };
}

/** As few places as will do, when the layer runs evenly from each to the next. */
function withoutTremble(places: readonly HandPlace[]): HandPlace[] {
  const [first, last] = [places[0]!, places.at(-1)!];
  const off = places.map(({ x, y, time }) => {
    const share = (time - first.time) / (last.time - first.time);
    return Math.hypot(first.x + (last.x - first.x) * share - x, first.y + (last.y - first.y) * share - y);
  });
  const most = off.reduce((one, other) => Math.max(one, other), 0);
  if (most <= TREMBLE) return [first, last];
  const corner = off.indexOf(most);
  return [...withoutTremble(places.slice(0, corner + 1)), ...withoutTremble(places.slice(corner)).slice(1)];
}
