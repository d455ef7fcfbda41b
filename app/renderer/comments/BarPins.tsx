import { useFilmState, usePlayer } from '../studio/FilmContext.ts';
import { useStudio } from '../studio/store/studioStore.ts';
import { foldMarks } from '../composer/comments/commentMarks.ts';
import { CommentStretches } from './CommentStretches.tsx';
import { MarkGroup } from './MarkGroup.tsx';
import { useCommentMarks } from './useCommentMarks.ts';
import { useLeaving } from './useLeaving.ts';

/** Screen pixels: the width of a pin and a little air. */
const PIN = 18;

/** The comments along the film's length. A press on a number goes there and opens it. */
export function BarPins({ width }: { width: number }) {
  const marks = useLeaving(useCommentMarks());
  const duration = usePlayer((player) => player.duration);
  const inScene = useFilmState(({ scene }) => scene !== null);
  const drawn = useStudio(({ previewTool, rangeSelection }) => (previewTool === 'comment' ? rangeSelection : null));
  // A scene alone has a clock of its own.
  if (!(duration > 0) || width === 0) return null;
  const shown = inScene ? [] : marks;
  return (
    <div data-comment-bar className="pointer-events-none absolute inset-0 z-3">
      <CommentStretches marks={shown} duration={duration} className="top-[7px]" />
      {drawn && (
        <i
          data-scrubber-stretch
          className="absolute top-[7px] h-1 rounded-[2px] bg-accent"
          style={{
            left: `${(drawn.start / duration) * 100}%`,
            width: `${((drawn.end - drawn.start) / duration) * 100}%`,
          }}
        />
      )}
      {foldMarks(shown, (PIN / width) * duration).map((group) => {
        const at = Math.min(1, group[0]!.at / duration);
        return (
          <MarkGroup
            key={group[0]!.key}
            marks={group}
            place="bar"
            align={at > 0.5 ? 'end' : 'start'}
            className="pointer-events-auto top-px -translate-x-px"
            style={{ left: `${at * 100}%` }}
          />
        );
      })}
    </div>
  );
}
