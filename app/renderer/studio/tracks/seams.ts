import { isTransitionName, type TransitionName } from '@vantora/core/transitions/transitions.data.ts';
import { meets, transitionSeconds } from '@vantora/core/transitions/transitionTimes.ts';
import type { TimelineElement } from '@vantora/studio-contracts/timeline/timelineElement.ts';
import type { Seconds } from '@vantora/studio-contracts/units.ts';
import { keyOf } from '../clipKey.ts';
import { isSound } from './clipKind.ts';
import { endOf } from './trims.ts';

/** Where one clip of a row ends and the next begins. */
export interface Seam {
  left: TimelineElement;
  right: TimelineElement;
  time: Seconds;
  /** How the first gives way to the second; null: a plain cut. */
  transition: { name: TransitionName; seconds: Seconds } | null;
  /** The longest transition that both have room for. */
  longest: Seconds;
}

export function seamsOf(clips: readonly TimelineElement[]): Seam[] {
  const order = clips.filter((clip) => !isSound(clip)).toSorted((one, other) => one.start - other.start);
  return order.flatMap((right, at) => {
    const left = order[at - 1];
    if (!left || !meets(endOf(left), right.start) || left.parentCompositionId !== right.parentCompositionId) return [];
    const secondsOf = (wanted: Seconds | undefined) => transitionSeconds(wanted, left.duration, right.duration);
    const { transition: name, transitionSeconds: seconds } = right;
    const transition = isTransitionName(name) ? { name, seconds: secondsOf(seconds) } : null;
    return [{ left, right, time: right.start, transition, longest: secondsOf(Infinity) }];
  });
}

/** Every clip on the screen asks, whenever anything of the studio changes. */
let known: { elements: readonly TimelineElement[]; seams: ReadonlyMap<string, string> } | undefined;

/** Where a clip meets another one: its end, else its start. By the key of the second clip. */
export function seamBeside(clip: TimelineElement, elements: readonly TimelineElement[]): string | undefined {
  if (known?.elements !== elements) known = { elements, seams: seamsByClip(elements) };
  return known.seams.get(keyOf(clip));
}

function seamsByClip(elements: readonly TimelineElement[]): Map<string, string> {
  const rows = new Map<number, TimelineElement[]>();
  for (const element of elements) {
    const row = rows.get(element.track);
    if (row) row.push(element);
    else rows.set(element.track, [element]);
  }
  const all = [...rows.values()].flatMap(seamsOf);
  return new Map([
    ...all.map(({ right }) => [keyOf(right), keyOf(right)] as const),
    ...all.map(({ left, right }) => [keyOf(left), keyOf(right)] as const),
  ]);
}
