/*
 * Draws the ticks and times above the lanes, and turns a press on them into a range, a comment's
 * stretch or a seek. Each mark is placed as its time multiplied by the --pps variable, so its
 * position follows that variable. The times are drawn by a component of their own that follows the
 * playhead, which keeps the rest of the ruler from rendering while the film plays.
 */
import { followPointer } from '@vantora/kit/controls/followPointer.ts';
import type { Seconds } from '@vantora/studio-contracts/units.ts';
import { memo, useEffect, useState } from 'react';
import { drawStretch } from '../../comments/drawStretch.ts';
import { RulerComments } from '../../comments/RulerComments.tsx';
import { useFilm, usePlayer } from '../../studio/FilmContext.ts';
import { useStudio } from '../../studio/store/studioStore.ts';
import { toolOverTimeline } from '../../studio/store/toolsSlice.ts';
import { formatRulerTime, rulerTicks } from '../../studio/tracks/ruler.ts';
import { seesWhole, useScale } from '../../studio/tracks/timelineScale.ts';
import { BlendedCuts } from '../dock/BlendedCuts.tsx';
import { ChosenRange } from './ChosenRange.tsx';
import { PlayedRange } from './PlayedRange.tsx';
import { useDragPreview } from './dragPreview.ts';
import { drawRange } from './drawRange.ts';
import { ScrubHover } from './ScrubHover.tsx';
import { SnapFlag } from './SnapFlag.tsx';
import { timeAt, timelineViewport } from './timelineGeometry.ts';
import type { DrawnTime } from './useDrawnTime.ts';

const LABEL_PIXELS = 34;
/** Half of the playhead's head. */
const HEAD_PIXELS = 7;

/** Times above the lanes. A press takes the playhead there, and along with the hand; with Shift it chooses a stretch. */
export const Ruler = memo(function Ruler({ scale, from, to }: DrawnTime) {
  const film = useFilm();
  const { interval, major, minor } = rulerTicks(scale, from, to);
  const duration = usePlayer((player) => player.duration);
  // A view that cannot be scrolled would show half of the last number.
  const lastNamed = useScale((view) => (seesWhole(view, duration) ? (view.width - LABEL_PIXELS) / scale : Infinity));
  const at = (time: number) => ({ left: `calc(var(--pps) * ${time} * 1px)` });
  return (
    <div
      data-timeline-lanes
      className="relative h-[21px] flex-1 touch-none"
      onPointerDown={(press) => {
        if (press.button !== 0) return;
        // Tested before the tool, so that Shift chooses a range even while the comment tool is
        // active.
        if (press.shiftKey) return drawRange(press, film);
        if (toolOverTimeline(useStudio.getState()) === 'comment')
          return drawStretch(press, film, (clientX) =>
            Math.min(timeAt({ clientX }), film.player.store.getState().duration),
          );
        // The duration is read from the store at each call, because the drag outlives the render
        // that began it. A pointer beyond the film's end seeks to the end.
        const seek = (event: Pick<PointerEvent, 'clientX'>) =>
          film.player.seek(Math.min(timeAt(event), film.player.store.getState().duration));
        // The press itself seeks, so a click without any movement still places the playhead.
        seek(press);
        const viewport = timelineViewport()!;
        // Set on the viewport for as long as the hand is down. It is taken away in onEnd whether
        // or not the drag was kept.
        viewport.toggleAttribute('data-scrubbing', true);
        followPointer(press, {
          onMove: (_, event) => seek(event),
          onEnd: () => viewport.toggleAttribute('data-scrubbing', false),
        });
      }}
    >
      <ChosenRange className="rounded-[3px] bg-(--timeline-accent)/25" />
      <PlayedRange />
      <SnapFlag />
      <ScrubHover />
      <RulerComments />
      <BlendedCuts />
      {/* What is drawn ahead of the view must not make the film's end a place to scroll beyond. */}
      <div className="absolute inset-0 overflow-x-clip">
        {minor.map((time) => (
          <i key={time} className="absolute bottom-0 h-1 border-l border-line-strong" style={at(time)} />
        ))}
        <Numbers times={major} interval={interval} scale={scale} last={lastNamed} />
      </div>
    </div>
  );
});

interface NumbersProps {
  times: readonly Seconds[];
  interval: Seconds;
  scale: number;
  /**
   * Later times keep their tick but lose their number. In a view 1000 pixels wide that shows the
   * whole film at 10 pixels a second, this is (1000 - 34) / 10 = 96.6. Otherwise it is Infinity
   * and leaves nothing out.
   */
  last: Seconds;
}

/** The one that the playhead's head would lie on is left out. */
function Numbers({ times, interval, scale, last }: NumbersProps) {
  const { player } = useFilm();
  // Counted in intervals from the film's start and not in seconds. -1 stands for none.
  const [covered, setCovered] = useState(-1);
  // What follow returns goes to React as the cleanup, so a change of scale or interval ends one
  // subscription before the next begins with the new values.
  useEffect(
    () =>
      player.playhead.follow((now) => {
        // The line stays while the stage looks at an edge.
        if (useDragPreview.getState().trim) return;
        // The last number that starts to the left of the head's right edge. With an interval of 5
        // s, 10 pixels a second and the playhead at 9.5, (9.5 + 0.7) / 5 gives 2, the number at 10
        // s, which the head already touches.
        const nearest = Math.floor((now + HEAD_PIXELS / scale) / interval);
        // Covered until the playhead is a label's width past the tick. At 13.5 s in the same
        // example it is 35 pixels past 10 s, so that number comes back.
        const isOn = (now - nearest * interval) * scale < LABEL_PIXELS;
        setCovered(isOn ? nearest : -1);
      }),
    [player, interval, scale],
  );
  // Rounding takes the fraction out of the division, so that it can be compared with the whole
  // number in covered.
  return times.map((time) => (
    <i
      key={time}
      className="figures absolute bottom-0 h-[13px] border-l border-line-strong pl-1 text-[10px] leading-none text-ink-3 not-italic"
      style={{ left: `calc(var(--pps) * ${time} * 1px)` }}
    >
      {time <= last && Math.round(time / interval) !== covered && formatRulerTime(time, interval)}
    </i>
  ));
}
