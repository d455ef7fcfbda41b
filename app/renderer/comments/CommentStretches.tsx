import type { Seconds } from '@vantora/studio-contracts/units.ts';
import { useStore } from 'zustand';
import { commentDraftOf } from '../composer/comments/commentDraft.ts';
import type { CommentMark } from '../composer/comments/commentMarks.ts';
import { useFilm } from '../studio/FilmContext.ts';
import { StretchEnd } from './StretchEnd.tsx';

interface CommentStretchesProps {
  marks: readonly CommentMark[];
  duration: Seconds;
  /** How high it lies on its line. */
  className: string;
}

/**
 * On a line that is as long as the film: the stretches that comments are about, and the place of the one that is being
 * written, with ends to take hold of.
 */
export function CommentStretches({ marks, duration, className }: CommentStretchesProps) {
  const { path } = useFilm();
  const draft = useStore(commentDraftOf(path), (state) => state.draft);
  const share = (time: Seconds) => `${(time / duration) * 100}%`;
  const stretches = [...marks, ...(draft ? [{ ...draft, key: draft.id, at: draft.time, leaving: undefined }] : [])];
  return (
    <>
      {stretches.map(
        ({ at, end, key, leaving }) =>
          end !== undefined && (
            <i
              key={key}
              inert={leaving}
              data-comment-stretch
              className={`pointer-events-none absolute h-1 rounded-[2px] bg-accent/45 transition-opacity inert:opacity-0 ${className}`}
              style={{ left: share(at), width: share(end - at) }}
            />
          ),
      )}
      {draft && draft.end === undefined && draft.track === undefined && (
        <i
          data-draft-mark
          className="pointer-events-none absolute top-0.5 h-3.5 w-[3px] -translate-x-1/2 rounded-full bg-accent"
          style={{ left: share(draft.time) }}
        />
      )}
      {draft?.end !== undefined && (
        <>
          <StretchEnd draft={draft} which="start" />
          <StretchEnd draft={draft} which="end" />
        </>
      )}
    </>
  );
}
