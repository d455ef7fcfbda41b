import type { AgentJob } from '@vantora/studio-contracts/runs/agentJob.ts';
import type { TimelineElement } from '@vantora/studio-contracts/timeline/timelineElement.ts';
import type { Seconds } from '@vantora/studio-contracts/units.ts';

/** The moment of the film that a request is about; null for one about the whole. */
export function momentOfTarget(
  { moment, playhead, target }: Pick<AgentJob, 'moment' | 'playhead' | 'target'>,
  clips: readonly TimelineElement[],
): Seconds | null {
  const named = () => {
    if (!target || target.kind === 'region') return undefined;
    if (target.kind === 'elements') return target.time;
    if (target.kind === 'cuts') return target.cuts[0]?.start;
    if (target.kind !== 'element') return target.start;
    const clip =
      clips.find(({ selector }) => selector === target.selector) ??
      clips.find(({ domId, label }) => `#${domId}` === target.selector || label === target.label);
    // Where the person saw it when they asked, it is seen best.
    const isSeen = clip && playhead !== undefined && playhead >= clip.start && playhead < clip.start + clip.duration;
    return isSeen ? playhead : (clip?.start ?? target.start);
  };
  // A request that names no moment of its own is given its thing's beginning.
  const isOwn = target?.kind !== 'element' || moment !== target.start;
  return [isOwn ? moment : undefined, named()].find((time): time is number => Number.isFinite(time)) ?? null;
}
