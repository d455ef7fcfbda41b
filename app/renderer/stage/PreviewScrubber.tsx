import { useEffect, useRef } from 'react';
import { BarLetters } from '../chat/reviews/marks/BarLetters.tsx';
import { closeMark } from '../chat/reviews/marks/markStore.ts';
import { BarHint } from '../comments/BarHint.tsx';
import { BarPins } from '../comments/BarPins.tsx';
import { useComments } from '../composer/comments/commentThreads.ts';
import { drawStretch } from '../comments/drawStretch.ts';
import { SeekBar } from '../player/controls/SeekBar.tsx';
import { useFilm } from '../studio/FilmContext.ts';
import { useStudio } from '../studio/store/studioStore.ts';
import { ChapterGaps } from './ChapterGaps.tsx';
import { GraphicTicks } from './GraphicTicks.tsx';
import { useWidth } from '../frame/useWidth.ts';

/** The film's length under the picture, with what comes in and what was said along it. */
export function PreviewScrubber({ covered }: { covered: boolean }) {
  const film = useFilm();
  const bar = useRef<HTMLDivElement>(null);
  const width = useWidth(bar);
  // A comment's card is drawn elsewhere in the page, and would stay in front of the cover.
  useEffect(() => {
    if (!covered) return;
    useComments.setState({ open: null, hovered: null });
    closeMark();
  }, [covered]);
  return (
    <div className="relative">
      <SeekBar
        ref={bar}
        player={film.player}
        takesPress={(press, timeAt) => {
          const isCommenting = useStudio.getState().previewTool === 'comment';
          if (isCommenting) drawStretch(press, film, timeAt);
          return isCommenting;
        }}
      >
        <ChapterGaps />
        <GraphicTicks />
      </SeekBar>
      {!covered && <BarPins width={width} />}
      {!covered && <BarLetters width={width} />}
      <BarHint bar={bar} />
    </div>
  );
}
