import type { GuideLook } from '@vantora/studio-contracts/appearance.ts';
import { create } from 'zustand';
import type { useLessons } from '../lessonList.ts';
import type { PathStage } from '../lessonPath.ts';
import { skinOfStage } from './skins.ts';

export interface Ceremony {
  stage: number;
  /** The coat that the stage earns. */
  skin?: GuideLook['skin'] | undefined;
}

/** Stages that are complete, and whose award the person has yet to see. */
export const useCeremonies = create<{ queue: readonly Ceremony[] }>(() => ({ queue: [] }));

type Lessons = ReturnType<typeof useLessons.getState>;

export function queueCeremonies({ list, path }: Lessons, before: Lessons): void {
  if (!list || !path) return;
  const due = newlyComplete(before.path?.stages, path.stages, list.celebrated).map((stage) => ({
    stage: stage.n,
    skin: skinOfStage(path.stages.indexOf(stage)),
  }));
  useCeremonies.setState(({ queue }) => ({
    queue: [...queue, ...due.filter(({ stage }) => queue.every((one) => one.stage !== stage))],
  }));
}

/**
 * `celebrated`: null where lessons were done before anybody kept count. What was complete then has no award any more; at
 * any other time one that was missed is made up for.
 */
export function newlyComplete(
  before: readonly PathStage[] | undefined,
  now: readonly PathStage[],
  celebrated: readonly number[] | null,
): PathStage[] {
  const wasDone = (n: number) => (before ? before.find((stage) => stage.n === n)?.done : celebrated === null);
  return now.filter(({ done, n }) => done && !celebrated?.includes(n) && !wasDone(n));
}
