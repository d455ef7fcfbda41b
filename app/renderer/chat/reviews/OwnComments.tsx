/*
 * Draws one of the person's own comments as a row and links it with the preview in both
 * directions. Hovering a row writes its id to the comments store, and a row lights up when the
 * store names it as hovered or open, wherever that was set. Pressing the row goes through
 * `showComment`, which finds the thread by id and opens it at its time in the film.
 */
import { TextButton } from '@vantora/kit/controls/TextButton.tsx';
import { filmTime } from '@vantora/kit/marks/filmTime.ts';
import { LiveDiamond } from '@vantora/kit/marks/LiveDiamond.tsx';
import type { CommentThread } from '@vantora/studio-contracts/comments/commentThread.ts';
import { useEffect } from 'react';
import { timeOf } from '../../composer/comments/commentRows.ts';
import { openComment, reopenComment, useComments } from '../../composer/comments/commentThreads.ts';
import { statusWords } from '../../comments/ThreadCard.tsx';
import type { Film } from '../../studio/film.ts';
import { useFilm } from '../../studio/FilmContext.ts';
import { usePress } from '../usePress.ts';

/**
 * `CommentsPanel` sorts by this too, so a status added here moves its comments to the resolved
 * list.
 */
export const isSettled = ({ status }: CommentThread): boolean => status === 'resolved' || status === 'addressed';

/** Takes the film to one of the person's own comments. */
export function showComment(film: Pick<Film, 'player' | 'show'>, id: string): void {
  const thread = useComments.getState().threads.find((one) => one.id === id);
  const at = thread && timeOf(thread.anchor);
  // An unknown id or an anchor without a time does nothing. The test is against undefined because
  // 0, the first moment of the film, is a valid time.
  if (at !== undefined) openComment(film, { at, key: id });
}

/**
 * Clears the hover only if it is still this row's. If the pointer has already entered another row,
 * a late call for the old one leaves the new id alone.
 */
const leave = (id: string) => useComments.setState(({ hovered }) => ({ hovered: hovered === id ? null : hovered }));

/** A comment of the person's own in the list. Once it is settled, this is the only place that still shows it. */
export function OwnComment({ thread }: { thread: CommentThread }) {
  // The row shows the latest words: with follow-ups 'a' and 'b' it prints 'b', without any the
  // body, and 'A drawing' when that text is empty.
  const { anchor, body, followUps, id, number, reply, status } = thread;
  const film = useFilm();
  const isLit = useComments(({ hovered, open }) => hovered === id || open === id);
  const { press } = usePress();
  const at = timeOf(anchor);
  // A row that goes away under the pointer is never left.
  useEffect(() => () => leave(id), [id]);
  // The time button's `after:inset-0` stretches over this `relative` box, so the whole row can be
  // pressed. Reopen is `relative` as well, to lie above that layer and get its own clicks.
  return (
    <div
      data-own-comment={number}
      className={`relative -mx-1.5 rounded-[7px] p-1.5 transition-colors ${isLit ? 'bg-hover' : ''}`}
      onPointerEnter={() => useComments.setState({ hovered: id })}
      onPointerLeave={() => leave(id)}
    >
      <div className="flex items-center gap-2 text-ink-3">
        <button
          type="button"
          aria-label={`Show comment ${number ?? ''} in the preview`}
          disabled={at === undefined}
          onClick={() => showComment(film, id)}
          className="figures flex gap-2 rounded-clip after:absolute after:inset-0"
        >
          {number !== undefined && <b className="text-ink">#{number}</b>}
          {at !== undefined && filmTime(at)}
        </button>
        <span className="flex min-w-0 flex-1 items-center gap-1.5 truncate">
          {status === 'in_progress' && <LiveDiamond />}
          {statusWords[status]}
        </span>
        {status !== 'open' && status !== 'in_progress' && (
          <TextButton className="relative" onClick={() => press(() => reopenComment(film.path, thread))}>
            Reopen
          </TextButton>
        )}
      </div>
      <p data-private className="line-clamp-4 text-read break-words whitespace-pre-wrap">
        {(followUps.at(-1)?.body ?? body) || 'A drawing'}
      </p>
      {reply && <p className="line-clamp-3 break-words text-ink-2">{reply}</p>}
    </div>
  );
}
