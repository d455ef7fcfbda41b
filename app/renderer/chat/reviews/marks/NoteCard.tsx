/*
 * Shows one note with its author, age, text and actions, and steps to its neighbours. The mark
 * brings the words and points, while the thread that the actions need is looked up in the review
 * feed by the same id. The buttons for stepping, flipping and closing keep nothing here: they
 * write to the mark store, and the pins and layers that read it follow.
 */
import { Button } from '@vantora/kit/controls/Button.tsx';
import { IconButton } from '@vantora/kit/controls/IconButton.tsx';
import { TextButton } from '@vantora/kit/controls/TextButton.tsx';
import { Icon } from '@vantora/kit/icons/Icon.tsx';
import { PersonFace } from '../../../account/Face.tsx';
import { useFilm } from '../../../studio/FilmContext.ts';
import { NoteActions } from '../NoteActions.tsx';
import { threadsOf, useReviews } from '../reviewFeed.ts';
import { timeWords } from '../ReviewNote.tsx';
import { SavedFrame, SavedFrameRow } from '../SavedFrame.tsx';
import { backToLive, closeMark, showWhatTheySaw, useOpenMarks, visitMark } from './markStore.ts';
import type { ReviewerMark } from './reviewerMarks.ts';

/** What a reviewer says of a spot in the film, and the way through the other notes (`marks`). */
export function NoteCard({ mark, marks }: { mark: ReviewerMark; marks: readonly ReviewerMark[] }) {
  const film = useFilm();
  const feed = useReviews((reviews) => reviews.feed);
  const isFlipped = useOpenMarks(({ saw }) => saw === mark.id);
  const thread = threadsOf(feed).find(({ root }) => root.id === mark.id);
  // The card can outlive its thread, as a pin keeps the last mark for a fading card; without a
  // thread it draws nothing.
  if (!feed || !thread) return null;
  // `changed` also decides the layout: such a note has its saved frame above the words, with the
  // button to flip the picture only if there are points. Otherwise the frame is a row below them.
  const { author, changed, comment, points } = mark;
  // `indexOf` compares objects, and the list is built anew when the feed changes. A mark from an
  // earlier list gives -1, which counts as the first, so the steps and "1 of 3" still have a valid
  // index.
  const at = Math.max(0, marks.indexOf(mark));

  const { path } = film;
  // The length is added because `%` keeps the sign in JavaScript: of 3 marks, back from 0 is (0 -
  // 1 + 3) % 3 = 2, and on from 2 is 0. No place is given, so `visitMark` picks it from the next
  // mark, and the card may move from the bar to the picture.
  const step = (by: number) => visitMark(film, marks[(at + by + marks.length) % marks.length]!, 'mark');
  return (
    <div data-reviewer-card={mark.id} className="flex flex-col gap-2 text-read">
      <header className="flex items-center gap-2">
        <PersonFace name={author} size="row" />
        <span className="flex min-w-0 flex-1 flex-wrap items-baseline gap-x-2">
          <b className="truncate font-strong">{author}</b>
          <span data-reviewer-card-when className="flex-none text-tool text-ink-3">
            {timeWords(comment.createdAt)}
            {changed && ' · changed since'}
          </span>
        </span>
        {marks.length > 1 && (
          <span className="-mr-1 flex flex-none items-center text-tool text-ink-3">
            <IconButton size="tool" label="Previous note" onClick={() => step(-1)}>
              <Icon name="chevronLeft" size={14} />
            </IconButton>
            <span data-reviewer-card-step className="figures">
              {at + 1} of {marks.length}
            </span>
            <IconButton size="tool" label="Next note" onClick={() => step(1)}>
              <Icon name="chevronRight" size={14} />
            </IconButton>
          </span>
        )}
        <IconButton size="tool" label="Close" hint={false} onClick={closeMark}>
          <Icon name="close" size={13} />
        </IconButton>
      </header>
      {changed && (
        <SavedFrame project={path} comment={comment}>
          {points.length > 0 && (
            <Button
              kind="line"
              size="tool"
              data-reviewer-show-saw
              aria-pressed={isFlipped}
              className="mt-2"
              onClick={() => (isFlipped ? backToLive() : showWhatTheySaw(mark))}
            >
              Show what they saw
            </Button>
          )}
        </SavedFrame>
      )}
      <p data-private className="wrap-anywhere whitespace-pre-wrap select-text">
        {comment.body}
      </p>
      {!changed && <SavedFrameRow project={path} comment={comment} />}
      <NoteActions
        key={mark.id}
        project={path}
        thread={thread}
        offline={feed.state !== 'ready'}
        canReply={feed.canComment}
        from="preview_card"
      />
      <TextButton
        className="self-start text-tool"
        onClick={() => {
          // Clears `saw` along with the card, so the live film is back when the list of comments
          // is shown.
          closeMark();
          useReviews.setState({ tab: 'comments' });
        }}
      >
        Open in Comments
      </TextButton>
    </div>
  );
}
