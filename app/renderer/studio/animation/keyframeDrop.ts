import type { GsapMutation } from '@vantora/core/gsap/mutations.ts';
import { KEYFRAME_TOLERANCE } from '@vantora/core/gsap/types.ts';
import { roundForSource } from '@vantora/studio-contracts/roundForSource.ts';
import type { Seconds } from '@vantora/studio-contracts/units.ts';
import type { LayerAnimation } from './layerAnimations.ts';
import { readRunEase } from './runEase.ts';

/** A keyframe that is dropped this near to an end of its tween belongs to that end. Seconds. */
const NEAR_END = 0.01;

type Stretched = Pick<LayerAnimation, 'start' | 'duration' | 'ease' | 'keyframes'>;

/**
 * A tween that reaches to a time outside of it: the others keep their times, and `moved` lands there. Null where the time
 * lies within.
 */
export function stretchTo(
  { start, duration, ease, keyframes }: Stretched,
  time: Seconds,
  moved?: number,
): {
  position: Seconds;
  duration: Seconds;
  remaps: { from: number; to: number }[];
  placeOf: (time: Seconds) => number;
} | null {
  const from = start ?? 0;
  if (time >= from - NEAR_END && time <= from + duration + NEAR_END) return null;
  const position = Math.max(0, Math.min(from, time));
  const length = Math.max(from + duration, time) - position;
  const run = readRunEase(ease);
  const placeOf = (at: Seconds) =>
    roundForSource(100 * run.progress(Math.min(1, Math.max(0, (at - position) / length))));
  const remaps = keyframes.map((frame) => ({
    from: frame.percentage,
    to: placeOf(frame.percentage === moved ? time : frame.time),
  }));
  return { position: roundForSource(position), duration: roundForSource(length), remaps, placeOf };
}

/** What becomes of an animation whose keyframe is dropped at another time; null: nothing. */
export function planKeyframeDrop(
  animation: Stretched & Pick<LayerAnimation, 'id' | 'isKeyframed'>,
  percentage: number,
  time: Seconds,
): GsapMutation | null {
  const { id: animationId, start, duration, ease, isKeyframed } = animation;
  if (duration <= 0) return null;
  if (!isKeyframed) return moveEnd(animation, percentage, time);
  const stretched = stretchTo(animation, time, percentage);
  if (stretched) {
    const { position, duration: length, remaps } = stretched;
    return { type: 'remap-keyframes', animationId, position, duration: length, remaps };
  }
  const share = Math.min(1, Math.max(0, (time - (start ?? 0)) / duration));
  const to = roundForSource(100 * readRunEase(ease).progress(share));
  return Math.abs(to - percentage) < KEYFRAME_TOLERANCE
    ? null
    : { type: 'move-keyframe', animationId, from: percentage, to };
}

/** The ends of a plain tween are its times. One before its file's start would push all others back. */
function moveEnd(
  { id: animationId, start, duration }: Stretched & Pick<LayerAnimation, 'id'>,
  percentage: number,
  dropped: Seconds,
): GsapMutation | null {
  const time = Math.max(0, dropped);
  const end = (start ?? 0) + duration;
  const length = roundForSource(percentage > 0 ? time - (start ?? 0) : end - time);
  if (length <= 0 || length === roundForSource(duration)) return null;
  const updates = percentage > 0 ? { duration: length } : { position: roundForSource(time), duration: length };
  return { type: 'update-meta', animationId, updates };
}
