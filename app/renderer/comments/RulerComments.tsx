import { Icon } from '@vantora/kit/icons/Icon.tsx';
import { filmTime } from '@vantora/kit/marks/filmTime.ts';
import { useEffect, useState } from 'react';
import { useStore } from 'zustand';
import { commentDraftOf } from '../composer/comments/commentDraft.ts';
import { GuideAtRest } from '../guide/GuideHand.tsx';
import { useFilm, useFilmState, usePlayer } from '../studio/FilmContext.ts';
import { useStudio } from '../studio/store/studioStore.ts';
import { foldMarks, type CommentMark } from '../composer/comments/commentMarks.ts';
import { pixelsPerSecond, useScale } from '../studio/tracks/timelineScale.ts';
import { CommentStretches } from './CommentStretches.tsx';
import { useStretchHand } from './drawStretch.ts';
import { MarkGroup } from './MarkGroup.tsx';
import { useCommentMarks } from './useCommentMarks.ts';
import { useLeaving } from './useLeaving.ts';

/** Screen pixels: the width of a dot and a little air. */
const DOT = 16;
/** So long Zibbo shows that a comment is done with. Milliseconds. */
const DONE_STAYS = 2400;

/** The comments above the timeline, on its own scale. Those about one of its rows stand there. */
export function RulerComments() {
  const marks = useLeaving(useCommentMarks()).filter(({ track }) => track === undefined);
  const duration = usePlayer((player) => player.duration);
  const inScene = useFilmState(({ scene }) => scene !== null);
  const scale = useScale((view) => pixelsPerSecond(view, duration));
  const visited = useVisit(inScene ? [] : marks);
  if (!(duration > 0)) return null;
  const shown = inScene ? [] : marks;
  return (
    <div
      className="pointer-events-none absolute inset-y-0 left-0 z-1"
      style={{ width: `calc(var(--pps) * ${duration} * 1px)` }}
    >
      <CommentStretches marks={shown} duration={duration} className="bottom-0" />
      <StretchTimes duration={duration} />
      {foldMarks(shown, DOT / scale).map((group) => (
        <MarkGroup
          key={group[0]!.key}
          marks={group}
          place="ruler"
          shape="dot"
          // The bar under the film has the same ones, in the road of the keys.
          tabIndex={-1}
          className="pointer-events-auto top-0 -translate-x-1/2"
          style={{ left: `${(group[0]!.at / duration) * 100}%` }}
        />
      ))}
      {/* He is where an agent is at work; on the picture, if there is such a place. */}
      {visited && (
        <span className="[:root:has([data-run-guide])_&]:hidden">
          <GuideAtRest
            data-ruler-visit={visited.key}
            style={{
              left: `calc(${(visited.at / duration) * 100}% + 7px)`,
              top: 10,
              scale: 0.7,
              transformOrigin: '0 0',
            }}
          />
          {visited.status !== 'in_progress' && (
            <i
              aria-hidden
              data-ruler-visit-done
              className="absolute top-2.5 grid size-3.5 place-items-center rounded-full bg-accent text-black transition-[scale] duration-200 motion-safe:starting:scale-0"
              style={{ left: `calc(${(visited.at / duration) * 100}% + 26px)` }}
            >
              <Icon name="check" size={10} />
            </i>
          )}
        </span>
      )}
    </div>
  );
}

/**
 * Where Zibbo is: with the comment that an agent works on, and for a moment with the one that it has just settled. Whoever
 * writes or draws there has the place to themselves.
 */
function useVisit(marks: readonly CommentMark[]): CommentMark | undefined {
  const { path } = useFilm();
  const isTaken = useStore(
    commentDraftOf(path),
    ({ draft }) => draft !== null && draft.point === undefined && draft.strokes.length === 0,
  );
  const isDrawing = useStretchHand(({ at }) => at !== null);
  const [last, setLast] = useState<string>();
  const now = marks.find(({ status }) => status === 'in_progress');
  const settled = marks.find(({ key, status }) => key === last && (status === 'addressed' || status === 'declined'));
  const visited = now ?? settled;
  if (visited?.key !== last) setLast(visited?.key);
  const isOver = visited !== now;
  const stays = isTaken ? 0 : DONE_STAYS;
  useEffect(() => {
    if (!isOver) return;
    const timer = setTimeout(() => setLast(undefined), stays);
    return () => clearTimeout(timer);
  }, [isOver, stays]);
  return isTaken || isDrawing ? undefined : visited;
}

/** While the hand draws a stretch to comment on, or moves one of its ends. */
function StretchTimes({ duration }: { duration: number }) {
  const range = useStudio(({ previewTool, rangeSelection }) => (previewTool === 'comment' ? rangeSelection : null));
  const end = useStretchHand(({ at }) => at);
  const drawn = range ?? (end === null ? null : { start: end, end });
  if (!drawn) return null;
  return (
    <span
      data-ruler-readout
      className="figures absolute -top-px z-8 -translate-x-1/2 rounded-[5px] bg-ink px-2 py-0.5 text-tool whitespace-nowrap text-ground"
      style={{ left: `${((drawn.start + drawn.end) / 2 / duration) * 100}%` }}
    >
      {filmTime(drawn.start)}
      {drawn.end > drawn.start && ` to ${filmTime(drawn.end)}`}
    </span>
  );
}
