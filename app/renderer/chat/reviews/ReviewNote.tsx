import { TimeChip } from '@vantora/kit/marks/TimeChip.tsx';
import { shortTime } from '@vantora/studio-contracts/runs/shortTime.ts';
import type { MouseEvent } from 'react';
import { PersonFace } from '../../account/Face.tsx';
import { timeOf } from '../../composer/comments/commentRows.ts';
import { useFilm, usePlayer } from '../../studio/FilmContext.ts';
import { openMark, useOpenMarks } from './marks/markStore.ts';
import { useReviewerMarks } from './marks/useReviewerMarks.ts';
import { NoteActions, type NoteActionsProps } from './NoteActions.tsx';
import { useReviews } from './reviewFeed.ts';
import { SavedFrame } from './SavedFrame.tsx';

/** What somebody has said on the review page, and what becomes of it here. */
export function ReviewNote({ canReply, offline, project, thread }: Omit<NoteActionsProps, 'from'>) {
  const { older, replies, root } = thread;
  const film = useFilm();
  const hasChanged = useReviews(
    ({ feed }) => older || feed?.changedSince.includes(root.origin?.versionId ?? '') === true,
  );
  const moment = root.anchor ? timeOf(root.anchor) : undefined;
  const size = usePlayer((player) => player.size);
  const mark = useReviewerMarks(project, size).find(({ id }) => id === root.id);
  const isOpen = useOpenMarks(({ open }) => open?.id === root.id);
  const isLit = useOpenMarks(({ lit, open }) => (open?.id ?? lit) === root.id);

  function show() {
    film.show(null);
    film.player.pause();
    film.player.seek(moment!);
    if (mark) openMark(mark, mark.points.length > 0 ? 'picture' : 'bar', 'reviews_card');
  }
  function press({ target }: MouseEvent<HTMLElement>) {
    const isElsewhere = (target as Element).closest('button, a, textarea') || !getSelection()?.isCollapsed;
    if (moment !== undefined && !isElsewhere) show();
  }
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
          {moment !== undefined && <TimeChip seconds={moment} onSeek={show} />}
        </header>
        <p data-private className="wrap-anywhere whitespace-pre-wrap">
          {root.deleted ? 'This note was deleted.' : root.body}
        </p>
        {hasChanged && <SavedFrame project={project} comment={root} withWords />}
        {replies.map(({ author, body, id }) => (
          <p key={id} data-private className="mt-1.5 wrap-anywhere whitespace-pre-wrap text-ink-2">
            <b className="font-strong">{author}</b> {body}
          </p>
        ))}
        {/* They stand on its card. */}
        {!isOpen && <NoteActions from="reviews_tab" {...{ canReply, offline, project, thread }} />}
      </div>
    </article>
  );
}

export const timeWords = (time: string): string => shortTime(Date.parse(time), Date.now());
