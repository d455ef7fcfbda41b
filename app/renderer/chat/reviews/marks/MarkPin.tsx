/*
 * Draws one pin for a stack of reviewers' notes and hangs a popover with a note's card on it.
 * Which card is open is kept in the shared mark store: a press calls `visitMark`, which seeks the
 * film and stores the note's id with a place, and the pin that holds this id at this place then
 * shows the card. Stepping inside the card goes the same way, so the open note need not be the
 * first of its stack. For a drawn line the card is anchored to the line instead of the pin, except
 * on the bar.
 */
import { classNames } from '@vantora/kit/classNames.ts';
import { CommentPin } from '@vantora/kit/pieces/CommentPin.tsx';
import { Popover } from '@vantora/kit/popups/Popover.tsx';
import { Tooltip } from '@vantora/kit/popups/Tooltip.tsx';
import { useMemo, useState, type ComponentProps } from 'react';
import { lettersOf } from '../../../account/Face.tsx';
import { useFilm } from '../../../studio/FilmContext.ts';
import { timeWords } from '../ReviewNote.tsx';
import { backToLive, closeMark, type MarkPlace, useOpenMarks, visitMark } from './markStore.ts';
import { NoteCard } from './NoteCard.tsx';
import type { ReviewerMark } from './reviewerMarks.ts';

interface MarkPinProps extends Pick<ComponentProps<typeof CommentPin>, 'className' | 'shape' | 'style'> {
  /** Those that would lie on one another. */
  stack: readonly ReviewerMark[];
  /** All, for the way from one card to the next. */
  marks: readonly ReviewerMark[];
  /**
   * Half of what identifies an open card: one note can have a pin on the bar and another on the
   * picture, and only the one whose place matches opens.
   */
  place: MarkPlace;
  side: 'top' | 'bottom';
}

/** The letters of a reviewer where their note is about something. A press goes there and opens it. */
export function MarkPin({ marks, place, side, stack, ...pin }: MarkPinProps) {
  const film = useFilm();
  const open = useOpenMarks((state) => (state.open?.place === place ? state.open.id : null));
  const isLit = useOpenMarks(({ lit }) => stack.some(({ id }) => id === lit));
  const shown = stack.find(({ id }) => id === open);
  // A card that fades keeps its words and its place.
  const [card, setCard] = useState(shown);
  // Setting state while rendering makes React render again at once; the comparison ends that after
  // one round. When `shown` becomes undefined, `card` stays as it was.
  if (shown && shown !== card) setCard(shown);
  // A single point has no polyline to measure, so such a card stays at its pin.
  const drawn = place !== 'bar' && card && card.points.length > 1 ? card.id : undefined;
  // Keeping the object also keeps the last rectangle that it remembers, until another line's card
  // is shown.
  const anchor = useMemo(() => (drawn === undefined ? undefined : besideLine(drawn)), [drawn]);
  const [first] = stack;
  const { author, changed, comment, line } = shown ?? first!;
  const count = stack.length;

  // With the reviewer's picture up, closing by key clears only `saw`, so the card stays open and a
  // second press closes it. A close by other means ends both at once.
  function change(isOpen: boolean, event: Event) {
    // `place` is passed on because the default would open the card of a drawn note on the picture
    // even if its pin on the bar was pressed.
    if (isOpen) visitMark(film, first!, place === 'bar' ? 'bar' : 'mark', { place, stacked: count > 1 });
    else if (event instanceof KeyboardEvent && useOpenMarks.getState().saw) backToLive();
    else closeMark();
  }
  return (
    <Popover
      open={shown !== undefined}
      onOpenChange={(isOpen, { event }) => change(isOpen, event)}
      side={side}
      anchor={anchor}
      aria-label={`${author}'s note`}
      className="max-h-[min(520px,var(--available-height))] w-[340px] overflow-y-auto"
      trigger={
        <HintedPin
          {...pin}
          className={classNames(pin.className, changed && 'outline-[1.5px] outline-dashed outline-accent')}
          hint={
            shown ? null : `${author} · ${timeWords(comment.createdAt)}${count > 1 ? ` and ${count - 1} more` : ''}`
          }
          lit={isLit}
          status={shown ? 'in_progress' : 'open'}
          data-reviewer-mark={first!.id}
          data-reviewer-changed={changed || undefined}
          data-reviewer-count={count > 1 ? count : undefined}
          aria-label={count > 1 ? `${count} notes of reviewers` : `${author}'s note: ${line}`}
          onPointerDown={(event) => event.stopPropagation()}
        >
          <span className="px-[3px]">{lettersOf(first!.author, 2) + (count > 1 ? ` +${count - 1}` : '')}</span>
        </HintedPin>
      }
    >
      {card && <NoteCard mark={card} marks={marks} />}
    </Popover>
  );
}

/** The card stands beside what was drawn, not on it; also on the picture that they saw. */
function besideLine(id: string) {
  const mark = CSS.escape(id);
  let place = new DOMRect();
  return {
    getBoundingClientRect() {
      // Looked up at each measurement, since the stroke is unmounted while the reviewer's picture
      // lies over the film and another element then carries the id.
      const line = document.querySelector(
        `:is([data-reviewer-stroke="${mark}"], [data-reviewer-flip="${mark}"]) polyline`,
      );
      // With no line to be found the last rectangle stands, so the card doesn't jump to the corner
      // at 0, 0.
      if (line) place = line.getBoundingClientRect();
      return place;
    },
  };
}

function HintedPin({ hint, ...pin }: ComponentProps<typeof CommentPin> & { hint: string | null }) {
  return (
    <Tooltip label={hint} delay={150} disabled={hint === null}>
      <CommentPin {...pin} />
    </Tooltip>
  );
}
