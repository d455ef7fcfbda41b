import type { Seconds } from '@vantora/studio-contracts/units.ts';
import { useStore } from 'zustand';
import { MarkGroup } from '../../comments/MarkGroup.tsx';
import { useCommentMarks } from '../../comments/useCommentMarks.ts';
import { useLeaving } from '../../comments/useLeaving.ts';
import { commentDraftOf } from '../../composer/comments/commentDraft.ts';
import { useFilm } from '../../studio/FilmContext.ts';
import type { TrackLayout } from '../../studio/tracks/rowGeometry.ts';

/** Pixels. */
const GONE = 16;

/** The comments about single rows, each in the middle of its own. */
export function TrackComments({ layout: { geometry, rows } }: { layout: TrackLayout }) {
  const { path } = useFilm();
  const marks = useLeaving(useCommentMarks());
  const draft = useStore(commentDraftOf(path), (state) => state.draft);

  function place(track: number, at: Seconds) {
    // Pictures and sounds may share a number.
    const same = rows.filter(({ authored }) => authored === track);
    const isOn = ({ duration, start }: { duration: Seconds; start: Seconds }) => at >= start && at < start + duration;
    const row = same.find(({ clips }) => clips.some(isOn)) ?? same[0];
    // Of a row that has gone, below the ruler.
    const top = row ? geometry.getRowTop(row.index) + geometry.getRowHeight(row.index) / 2 : GONE;
    return { left: `calc(var(--pps) * ${at} * 1px)`, top };
  }

  return (
    <>
      {marks.map(
        (mark) =>
          mark.track !== undefined && (
            <MarkGroup
              key={mark.key}
              marks={[mark]}
              place="track"
              // The bar under the film has the same ones, in the road of the keys.
              tabIndex={-1}
              className="pointer-events-auto -translate-y-full"
              style={place(mark.track, mark.at)}
            />
          ),
      )}
      {draft?.track !== undefined && (
        <i
          data-draft-mark
          className="absolute size-2.5 -translate-1/2 rounded-full bg-accent ring-1 ring-black/45"
          style={place(draft.track, draft.time)}
        />
      )}
    </>
  );
}
