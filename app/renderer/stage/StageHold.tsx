/*
 * Lays an opaque sheet with a loader over the stage while the first video is being built, or while
 * work goes on and the timeline is empty. The sheet stays mounted and only fades.
 */
import { Loader } from '@vantora/kit/marks/Loader.tsx';
import { useFirstVideo } from '../studio/buildState.ts';
import { useFilmState } from '../studio/FilmContext.ts';
import { useStudio } from '../studio/store/studioStore.ts';

/** Covers a film that has nothing in it yet, while an agent makes its first pictures. */
export function StageHold() {
  const atWork = useFilmState((state) => state.atWork || state.arriving);
  // An empty list means nothing before the timeline is ready; without that check a film still
  // loading would be covered.
  const empty = useStudio(({ timelineReady, elements }) => timelineReady && elements.length === 0);
  // A missing status or list counts as no mounted names; the first name ends this state.
  const isFirst = useFirstVideo(({ phase, status }) => phase === 'building' && !status?.mountedNames?.length);
  const held = isFirst || (atWork && empty);
  return (
    <div
      data-layer={held ? 'intro' : 'live'}
      aria-hidden={!held}
      className="pointer-events-none absolute inset-0 z-3 grid place-content-center bg-stage transition-opacity duration-180 data-[layer=live]:opacity-0 motion-reduce:transition-none"
    >
      {held && <Loader title={isFirst ? 'Zibbo is making your first video.' : 'Zibbo is building your video.'} />}
    </div>
  );
}
