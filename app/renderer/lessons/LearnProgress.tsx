import { ProgressCircle } from '@vantora/kit/marks/ProgressCircle.tsx';
import { useLessons } from './lessonList.ts';

/** They ship with the app: before they are read they count as there, or the list beside Home would move. */
export const useHasLessons = () => useLessons(({ hasFailed, path }) => (path ? path.count > 0 : !hasFailed));

/** How much of the path is done. */
export function LearnProgress() {
  const fraction = useLessons(({ path }) => path && path.done / path.count);
  return fraction !== undefined && <ProgressCircle size={14} thickness={2} fraction={fraction} plain />;
}
