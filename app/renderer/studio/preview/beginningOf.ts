import type { TimelineElement } from '@vantora/studio-contracts/timeline/timelineElement.ts';
import type { ProjectPath, Seconds } from '@vantora/studio-contracts/units.ts';

/** On the film's clock, the second at which a scene begins that is shown now. Its own pictures count from there. */
export function beginningOf(
  file: ProjectPath,
  time: Seconds,
  elements: readonly Pick<
    TimelineElement,
    'start' | 'duration' | 'sourceFile' | 'compositionSrc' | 'parentCompositionStart'
  >[],
): Seconds {
  const isShown = ({ start, duration }: (typeof elements)[number]) => start <= time && time <= start + duration;
  const mounts = elements.filter(({ compositionSrc }) => compositionSrc === file);
  const inside = elements.find(({ sourceFile }) => sourceFile === file);
  return (mounts.find(isShown) ?? mounts[0])?.start ?? inside?.parentCompositionStart ?? 0;
}
