/*
 * Shows one reviewer's thread as a card and ties it to the film: its time, its mark on the picture
 * and the frame that was saved. The thread comes in by props, while the open and hovered marks
 * live in `useOpenMarks`, shared with the preview, so that card and mark light up together. A
 * press on the card leads to the moment in the film or, for a note on the storyboard, to the
 * enlarged frame. Decisions are left to `NoteActions`.
 */
import { TextButton } from '@vantora/kit/controls/TextButton.tsx';
import { filmTime } from '@vantora/kit/marks/filmTime.ts';
import { TimeChip } from '@vantora/kit/marks/TimeChip.tsx';
import type { MouseEvent } from 'react';
import { PersonFace } from '../../account/Face.tsx';
import { endOf, timeOf } from '../../composer/comments/commentRows.ts';
import { shortAge } from '../../frame/relativeTime.ts';
import { useFilm, usePlayer } from '../../studio/FilmContext.ts';
import { useOpenMarks, visitMark } from './marks/markStore.ts';
import { useReviewerMarks } from './marks/useReviewerMarks.ts';
import { NoteActions, type NoteActionsProps } from './NoteActions.tsx';
import { useDecisions } from './reviewActions.ts';
import { isResolved, useReviews } from './reviewFeed.ts';
import { enlargeFrame, SavedFrameRow } from './SavedFrame.tsx';

/** What somebody has said on the review page, and what becomes of it here. */
export function ReviewNote({ canReply, offline, project, thread }: Omit<NoteActionsProps, 'from'>) {
  const { older, replies, root } = thread;
  const film = useFilm();
  // True for a thread marked older, or when the feed lists the note's version among those changed
  // since. The saved frame is then offered next to the words, as the preview may no longer show
  // what was meant.
  const hasChanged = useReviews(
    ({ feed }) => older || feed?.changedSince.includes(root.origin?.versionId ?? '') === true,
  );
  // A time on the storyboard is none of the film's.
  const anchor = root.boardTarget ? null : root.anchor;
  // Undefined for notes without a time and for those on the storyboard; the time chip and the jump
  // into the film both depend on it.
  const moment = anchor ? timeOf(anchor) : undefined;
  const size = usePlayer((player) => player.size);
  // Not each note has a mark, so this may be undefined; `show` then falls back to plain seeking.
  const mark = useReviewerMarks(project, size).find(({ id }) => id === root.id);
  const isOpen = useOpenMarks(({ open }) => open?.id === root.id);
  // Follows the same rule as the list: while a decision lingers, the line that says who settled
  // the note is held back and the actions speak for it.
  const isSettled = useDecisions(({ lingering }) => isResolved(thread) && !(root.id in lingering));
  // An open mark wins over a hovered one: with 'a' open and 'b' under the pointer, only the card
  // of 'a' is lit.
  const isLit = useOpenMarks(({ lit, open }) => (open?.id ?? lit) === root.id);

  // May be called only when `moment` is defined, as `moment!` relies on it; the time chip and
  // `press` both check first. A note with a mark is handed to `visitMark`, any other pauses the
  // film and seeks.
  function show() {
    film.show(null);
    if (mark) return visitMark(film, mark, 'reviews_card');
    film.player.pause();
    film.player.seek(moment!);
  }
  function press({ target }: MouseEvent<HTMLElement>) {
    // Clicks on a control inside the card belong to that control, and a click that ends a text
    // selection must not move the film while somebody is copying words.
    const isElsewhere = (target as Element).closest('button, a, textarea') || !getSelection()?.isCollapsed;
    if (isElsewhere) return;
    // Goes first because such a note has no moment in the film. Without a saved frame
    // `enlargeFrame` does nothing.
    if (root.boardTarget) enlargeFrame(project, root);
    else if (moment !== undefined) show();
  }
  // `|| undefined` removes the attribute when the card is not lit. A plain false would be written
  // out as text, and the style, which asks only for the attribute, would still apply.
  return (
    <article
      data-review-thread={root.id}
      data-review-lit={isLit || undefined}
      onClick={press}
      onPointerEnter={() => useOpenMarks.setState({ lit: root.id })}
      onPointerLeave={() => useOpenMarks.setState({ lit: null })}
      className="-mx-2 flex gap-2.5 rounded-control px-2 py-1.5 text-read transition-colors data-review-lit:bg-hover"
    >
      <PersonFace name={root.author} size="row" />
      <div className="min-w-0 flex-1">
        <header className="flex h-6 items-center gap-1.5">
          <b className="truncate font-strong">{root.author}</b>
          <span className="flex-none text-tool text-ink-3">
            {root.authorRole === 'owner' && 'Owner · '}
            {timeWords(root.createdAt)}
          </span>
          <span className="flex-1" />
          {moment !== undefined && (
            <TimeChip
              seconds={moment}
              until={endOf(anchor!)}
              label={`Show ${filmTime(moment)} in the preview`}
              onSeek={show}
            />
          )}
          {root.boardTarget && (
            <TextButton
              className="flex-none text-tool"
              disabled={!root.framePath}
              aria-label={`Show what ${root.author} saw on the storyboard`}
              onClick={() => enlargeFrame(project, root)}
            >
              {hasChanged ? 'Storyboard · earlier board' : 'Storyboard'}
            </TextButton>
          )}
        </header>
        <p data-private className="wrap-anywhere whitespace-pre-wrap">
          {root.deleted ? 'This note was deleted.' : root.body}
        </p>
        {hasChanged && root.framePath && !root.boardTarget && <SavedFrameRow project={project} comment={root} />}
        {replies.map(({ author, body, id }) => (
          <p key={id} data-private className="mt-1.5 wrap-anywhere whitespace-pre-wrap text-ink-2">
            <b className="font-strong">{author}</b> {body}
          </p>
        ))}
        {isSettled && (
          <p className="mt-1 text-tool text-ink-3">
            {root.resolution === 'accepted' ? 'Done' : 'Dismissed'}
            {root.decidedBy && ` by ${root.decidedBy}`}
            {root.decidedAt && ` · ${timeWords(root.decidedAt)}`}
          </p>
        )}
        {/* They stand on its card. */}
        {!isOpen && <NoteActions from="reviews_tab" {...{ canReply, offline, project, thread }} />}
      </div>
    </article>
  );
}

/** How long ago, in a few letters. */
export const timeWords = (time: string): string => shortAge(Date.parse(time));
