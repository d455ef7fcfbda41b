import { filmTime } from '@vantora/kit/marks/filmTime.ts';
import { GuideAtRest } from '../guide/GuideHand.tsx';
import { useFilmState, usePlayer } from '../studio/FilmContext.ts';
import { useStudio } from '../studio/store/studioStore.ts';
import { foldMarks } from '../composer/comments/commentMarks.ts';
import { pixelsPerSecond, useScale } from '../studio/tracks/timelineScale.ts';
import { CommentStretches } from './CommentStretches.tsx';
import { MarkGroup } from './MarkGroup.tsx';
import { useCommentMarks } from './useCommentMarks.ts';
import { useLeaving } from './useLeaving.ts';

/** Screen pixels: the width of a dot and a little air. */
const DOT = 16;

/** The comments above the timeline, on its own scale. Those about one of its rows stand there. */
export function RulerComments() {
  const marks = useLeaving(useCommentMarks()).filter(({ track }) => track === undefined);
  const duration = usePlayer((player) => player.duration);
  const inScene = useFilmState(({ scene }) => scene !== null);
  const scale = useScale((view) => pixelsPerSecond(view, duration));
  if (!(duration > 0)) return null;
  const shown = inScene ? [] : marks;
  const visited = shown.find(({ status }) => status === 'in_progress');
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
        </span>
      )}
    </div>
  );
}

/** While the hand draws a stretch to comment on. */
function StretchTimes({ duration }: { duration: number }) {
  const drawn = useStudio(({ previewTool, rangeSelection }) => (previewTool === 'comment' ? rangeSelection : null));
  if (!drawn) return null;
  return (
    <span
      data-ruler-readout
      className="figures absolute -top-px z-8 -translate-x-1/2 rounded-[5px] bg-ink px-2 py-0.5 text-tool whitespace-nowrap text-ground"
      style={{ left: `${((drawn.start + drawn.end) / 2 / duration) * 100}%` }}
    >
      {filmTime(drawn.start)} to {filmTime(drawn.end)}
    </span>
  );
}
