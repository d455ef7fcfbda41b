import { ScrubPin } from '@vantora/kit/pieces/ScrubPin.tsx';
import { Popover } from '@vantora/kit/popups/Popover.tsx';
import { filmTime } from '@vantora/kit/marks/filmTime.ts';
import { useRef, useState, type KeyboardEvent } from 'react';
import { useStore } from 'zustand';
import { useFilm, useFilmState, usePlayer } from '../studio/FilmContext.ts';
import { useStudio } from '../studio/store/studioStore.ts';
import { commentDraftOf } from '../composer/comments/commentDraft.ts';
import { foldMarks, type CommentMark } from '../composer/comments/commentMarks.ts';
import { openComment, useComments } from '../composer/comments/commentThreads.ts';
import { StretchEnd } from './StretchEnd.tsx';
import { ThreadCard } from './ThreadCard.tsx';
import { useCommentMarks } from './useCommentMarks.ts';

/** Screen pixels: the width of a pin and a little air. */
const PIN = 18;

/** The comments along the film's length. A press on a number goes there and opens it. */
export function BarPins({ width }: { width: number }) {
  const { path } = useFilm();
  const marks = useCommentMarks();
  const duration = usePlayer((player) => player.duration);
  const inScene = useFilmState(({ scene }) => scene !== null);
  const draft = useStore(commentDraftOf(path), (state) => state.draft);
  const drawn = useStudio(({ previewTool, rangeSelection }) => (previewTool === 'comment' ? rangeSelection : null));
  // A scene alone has a clock of its own.
  if (!(duration > 0) || width === 0) return null;
  const groups = inScene ? [] : foldMarks(marks, (PIN / width) * duration);
  const stretches = [...(inScene ? [] : marks), ...(draft ? [{ ...draft, key: draft.id, at: draft.time }] : [])];
  return (
    <div data-comment-bar className="pointer-events-none absolute inset-0 z-3">
      {stretches.map(
        ({ at, end, key }) =>
          end !== undefined && (
            <i
              key={key}
              data-scrubber-band
              className="absolute top-[7px] h-1 rounded-[2px] bg-accent/45"
              style={{ left: `${(at / duration) * 100}%`, width: `${((end - at) / duration) * 100}%` }}
            />
          ),
      )}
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
      {draft && draft.end === undefined && (
        <i
          data-scrubber-draft
          className="absolute top-0.5 h-3.5 w-[3px] -translate-x-1/2 rounded-full bg-accent"
          style={{ left: `${(draft.time / duration) * 100}%` }}
        />
      )}
      {draft?.end !== undefined && (
        <>
          <StretchEnd draft={draft} which="start" />
          <StretchEnd draft={draft} which="end" />
        </>
      )}
      {groups.map((group) => (
        <Group key={group[0]!.key} marks={group} at={Math.min(1, group[0]!.at / duration)} />
      ))}
    </div>
  );
}

function Group({ at, marks }: { at: number; marks: CommentMark[] }) {
  const film = useFilm();
  const open = useComments((comments) => comments.open);
  const [listed, setListed] = useState(false);
  const pin = useRef<HTMLButtonElement>(null);
  const [first] = marks;
  const shown = marks.find(({ key }) => key === open);
  const isAlone = marks.length === 1;

  function show(mark: CommentMark) {
    setListed(false);
    useComments.setState({ hovered: null });
    openComment(film, mark);
  }
  function change(next: boolean) {
    if (next && isAlone) return show(first!);
    setListed(next);
    if (!next) useComments.setState({ open: null, hovered: null });
  }

  /** The list and its pin are one round for the Tab key. */
  function keepTab(event: KeyboardEvent<HTMLElement>) {
    const end = event.shiftKey ? event.currentTarget.firstElementChild : event.currentTarget.lastElementChild;
    if (event.key !== 'Tab' || !end!.contains(event.target as Node)) return;
    event.preventDefault();
    pin.current!.focus();
  }

  const numbers = marks.map(({ number }) => number).join(', ');
  return (
    <Popover
      open={listed || shown !== undefined}
      onOpenChange={change}
      side="top"
      align={at > 0.5 ? 'end' : 'start'}
      aria-label={shown ? `Comment ${shown.number}` : 'Comments here'}
      className="max-h-(--available-height) w-72 overflow-y-auto p-2!"
      trigger={
        <ScrubPin
          ref={pin}
          at={at}
          live={marks.some(({ live }) => live)}
          data-scrubber-marker={isAlone ? first!.number : undefined}
          data-thread-id={isAlone ? first!.threadId : undefined}
          data-fold-host={isAlone ? undefined : first!.number}
          data-scrubber-fold={isAlone ? undefined : marks.length}
          aria-label={isAlone ? `Comment ${numbers}: ${first!.words}` : `${marks.length} comments here: ${numbers}`}
          className={`pointer-events-auto -translate-x-px ${isAlone ? '' : 'w-auto min-w-4 px-[3px]'}`}
        >
          {isAlone ? first!.number : `${first!.number} +${marks.length - 1}`}
        </ScrubPin>
      }
    >
      {shown ? (
        <ThreadCard key={shown.key} mark={shown} onDone={() => change(false)} />
      ) : (
        <ul onKeyDown={keepTab} className="flex flex-col">
          {marks.map((mark) => (
            <li key={mark.key}>
              <button
                type="button"
                data-scrubber-fold-item={mark.number}
                onClick={() => show(mark)}
                onPointerEnter={() => useComments.setState({ hovered: mark.key })}
                onPointerLeave={() => useComments.setState({ hovered: null })}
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
    </Popover>
  );
}
