/*
 * Shows one pin for one or more comments, with a popover that holds either a list of them or the
 * card of one. Which card is open, and where, lives in the shared comments store; whether the list
 * is out is this group's own state. A lone comment goes straight to its card, a fold goes through
 * its list, and both ways meet in `show`. Pointing at a pin or a list entry sets `hovered` in the
 * same store, which lights that comment's other pins.
 */
import { CommentPin } from '@vantora/kit/pieces/CommentPin.tsx';
import { filmTime } from '@vantora/kit/marks/filmTime.ts';
import { Popover } from '@vantora/kit/popups/Popover.tsx';
import { Tooltip } from '@vantora/kit/popups/Tooltip.tsx';
import { useEffect, useRef, useState, type ComponentProps, type KeyboardEvent, type SyntheticEvent } from 'react';
import type { CommentMark } from '../composer/comments/commentMarks.ts';
import { openComment, useComments, type MarkPlace } from '../composer/comments/commentThreads.ts';
import { useFilm } from '../studio/FilmContext.ts';
import { ThreadCard } from './ThreadCard.tsx';

type Pin = ComponentProps<typeof CommentPin>;

interface MarkGroupProps extends Pick<Pin, 'shape' | 'style' | 'className' | 'tabIndex'> {
  /** More than one: they would lie on one another. */
  marks: readonly CommentMark[];
  place: MarkPlace;
  side?: 'top' | 'bottom';
  align?: 'start' | 'center' | 'end';
}

const stay = (event: SyntheticEvent) => event.stopPropagation();

/** The number of a comment at one of its places, and of others beside it. A press goes there and opens its card. */
export function MarkGroup({ marks, place, side = 'top', align, ...pin }: MarkGroupProps) {
  const film = useFilm();
  // A comment can have pins in several places. Only the group whose place the store names takes
  // the open key, or the same card would come up at each of them.
  const open = useComments((comments) => (comments.openAt === place ? comments.open : null));
  const hovered = useComments((comments) => comments.hovered);
  const [listed, setListed] = useState(false);
  const button = useRef<HTMLButtonElement>(null);
  const point = usePointing();
  // `marks` must hold at least one: the first gives the pin its number.
  const [first] = marks;
  const shown = marks.find(({ key }) => key === open);
  const isAlone = marks.length === 1;
  const isOpen = listed || shown !== undefined;

  function show(mark: CommentMark) {
    setListed(false);
    // The list entry under the pointer goes away with the list and would send no leave event, so
    // its light is put out here, before the comment is opened.
    point();
    openComment(film, mark, place);
  }
  function change(next: boolean) {
    // A group of one has no list to show.
    if (next && isAlone) return show(first!);
    setListed(next);
    // The card also comes this way when it is done, so the store is cleared along with the list;
    // otherwise `shown` would keep the popover open.
    if (!next) useComments.setState({ open: null, hovered: null });
  }

  /** The list and its pin are one round for the Tab key. */
  function keepTab(event: KeyboardEvent<HTMLElement>) {
    const end = event.shiftKey ? event.currentTarget.firstElementChild : event.currentTarget.lastElementChild;
    // Only Tab on the last entry, or Shift+Tab on the first, is turned back to the pin. Between
    // entries the browser moves the focus itself.
    if (event.key !== 'Tab' || !end!.contains(event.target as Node)) return;
    event.preventDefault();
    button.current!.focus();
  }

  const numbers = marks.map(({ number }) => number).join(', ');
  // Marks 3, 4 and 7 give a pin that reads "3 +2" and is announced as "3 comments here: 3, 4, 7".
  // A fold shows `in_progress` if one of its marks is, else `open`, whatever the others are. It
  // leaves only when all its marks do.
  return (
    <Popover
      open={isOpen}
      onOpenChange={change}
      side={side}
      align={align}
      aria-label={shown ? `Comment ${shown.number}` : 'Comments here'}
      className="max-h-(--available-height) w-72 overflow-y-auto p-2!"
      trigger={
        <HintedPin
          {...pin}
          ref={button}
          hint={isOpen ? null : isAlone ? first!.words || 'A drawing' : `${marks.length} comments`}
          status={marks.find(({ status }) => status === 'in_progress')?.status ?? (isAlone ? first!.status : 'open')}
          lit={marks.some(({ key }) => key === hovered)}
          leaving={marks.every(({ leaving }) => leaving)}
          data-mark-place={place}
          data-marker-number={isAlone ? first!.number : undefined}
          data-thread-id={isAlone ? first!.threadId : undefined}
          data-mark-fold={isAlone ? undefined : marks.length}
          aria-label={isAlone ? `Comment ${numbers}: ${first!.words}` : `${marks.length} comments here: ${numbers}`}
          onPointerDown={(event) => event.stopPropagation()}
          onPointerEnter={() => isAlone && point(first!.key)}
          onPointerLeave={() => point()}
        >
          {isAlone ? first!.number : <span className="px-[3px]">{`${first!.number} +${marks.length - 1}`}</span>}
        </HintedPin>
      }
    >
      {/* Drawn elsewhere, it still belongs to the ruler or row: its presses are none of theirs. */}
      <div onPointerDown={stay} onDoubleClick={stay} onContextMenu={stay}>
        {shown ? (
          <ThreadCard key={shown.key} mark={shown} onDone={() => change(false)} />
        ) : (
          <ul onKeyDown={keepTab} className="flex flex-col">
            {marks.map((mark) => (
              <li key={mark.key}>
                <button
                  type="button"
                  data-mark-fold-item={mark.number}
                  onClick={() => show(mark)}
                  onPointerEnter={() => point(mark.key)}
                  onPointerLeave={() => point()}
                  className="flex h-row w-full items-center gap-2 rounded-control px-2 text-left transition-colors hover:bg-hover active:bg-press"
                >
                  <b className="figures flex-none">{mark.number}</b>
                  <span className="min-w-0 flex-1 truncate">{mark.words || 'A drawing'}</span>
                  <span className="figures flex-none text-ink-3">{filmTime(mark.at)}</span>
                </button>
              </li>
            ))}
          </ul>
        )}
      </div>
    </Popover>
  );
}

/** Lights a comment wherever else it stands, until the pointer leaves or what it was on is gone; none: no longer. */
function usePointing() {
  const pointed = useRef<string>(undefined);
  // Kept in state so that it stays the same function through every render; the cleanup below then
  // runs only when the pin goes. Without a key it clears `hovered` only if that is still the
  // comment this pin lit: having lit `a`, it leaves a `b` set from elsewhere alone.
  const [point] = useState(() => (key?: string) => {
    const left = pointed.current;
    pointed.current = key;
    // Its card may be under the pointer by now.
    useComments.setState(({ hovered }) => ({ hovered: key ?? (hovered === left ? null : hovered) }));
  });
  useEffect(() => () => point(), [point]);
  return point;
}

/** `hint`: what the comment says, while its card does not. */
function HintedPin({ hint, ...pin }: Pin & { hint: string | null }) {
  return (
    <Tooltip label={<span data-private>{hint}</span>} delay={150} lines={3} disabled={hint === null}>
      <CommentPin {...pin} />
    </Tooltip>
  );
}
