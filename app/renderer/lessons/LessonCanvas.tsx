import { useColumns } from '../studio/layout/layout.ts';
import { useStageVisuals } from './lessonState.ts';
import { LessonVisual } from './steps/LessonVisual.tsx';

/** Whoever folds the lesson away with the chat wants to see the film. */
export function useIsLearning(): boolean {
  const { isRail } = useColumns().chat;
  return useStageVisuals(({ visuals }) => visuals.length > 0) && !isRail;
}

/** What the present step of a lesson is about, large in the film's place. */
export function LessonCanvas() {
  const visuals = useStageVisuals((stage) => stage.visuals);
  const drop = (clip: string) =>
    useStageVisuals.setState({ visuals: visuals.filter((visual) => visual.clip !== clip) });
  return (
    <div
      data-lesson-canvas
      className="absolute inset-0 flex items-center justify-center gap-4 bg-stage px-6 pb-6 [container-type:size]"
    >
      {visuals.map((visual) => (
        <div key={visual.clip} className="max-w-[min(720px,calc((100cqh-56px)*16/9))] min-w-0 flex-1">
          <LessonVisual size="stage" visual={visual} onGone={() => drop(visual.clip)} />
          <p className="mt-2 text-tool text-ink-2">{visual.label}</p>
        </div>
      ))}
    </div>
  );
}
