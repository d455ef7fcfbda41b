import { selectionStretch } from '@vantora/core/words/script/selectionStretch.ts';
import { Button } from '@vantora/kit/controls/Button.tsx';
import { IconButton } from '@vantora/kit/controls/IconButton.tsx';
import { Icon } from '@vantora/kit/icons/Icon.tsx';
import type { ScriptWord } from '@vantora/studio-contracts/words/transcript.ts';
import { useLayoutEffect, useRef, useState, type RefObject } from 'react';
import { commentOnStretch } from '../comments/pointAt.ts';
import { useFilm, useFilmState } from '../studio/FilmContext.ts';

interface SelectionBarProps {
  body: RefObject<HTMLDivElement | null>;
  first: number;
  last: number;
  chosen: readonly ScriptWord[];
  fixing: boolean;
  onFixing: (on: boolean) => void;
  onChange: (isMuting: boolean) => void;
  onDone: () => void;
}

/** Words that can be spoken anew at once. */
const MOST_FIXED = 30;

/** Under the chosen words: what can be done with them. */
export function SelectionBar({ body, first, last, chosen, fixing, onFixing, onChange, onDone }: SelectionBarProps) {
  const film = useFilm();
  const refused = useFilmState((state) => state.locks.refused);
  const bar = useRef<HTMLDivElement>(null);
  const [place, setPlace] = useState<{ left: number; top: number }>();
  const planned = selectionStretch(chosen, false);
  const canMute = selectionStretch(chosen, true) !== null;

  useLayoutEffect(() => {
    const view = body.current!;
    const boxes = [first, last].map((at) => (view.querySelector(`[data-w="${at}"]`) ?? view).getBoundingClientRect());
    const [box, own] = [view.getBoundingClientRect(), bar.current!.getBoundingClientRect()];
    const below = boxes[1]!.bottom + 6;
    // What is chosen stays in sight: above it where there is no room below.
    const top = below + own.height > box.bottom ? boxes[0]!.top - own.height - 6 : below;
    setPlace({
      left: Math.min(Math.max(14, boxes[1]!.left - box.left - own.width / 2), Math.max(14, box.width - own.width - 10)),
      top: top - box.top + view.scrollTop,
    });
    return () => onFixing(false);
  }, [body, first, last, onFixing]);

  if (!planned) return null;
  const isBack = planned.kind === 'restore';
  return (
    <div
      ref={bar}
      role="toolbar"
      aria-label="Selected words"
      data-script-bar
      className="absolute z-3 flex animate-late items-center gap-px rounded-pill bg-raised p-1 text-tool shadow-pop"
      style={{ ...place, ...(!place && { visibility: 'hidden' }) }}
      onPointerDown={(event) => event.stopPropagation()}
    >
      {fixing ? (
        <input
          autoFocus
          aria-label="Correct these words"
          title="Enter to save, Esc to cancel"
          defaultValue={planned.stretch.text}
          className="h-control w-60 rounded-pill bg-field px-3 text-ink outline-none"
          onKeyDown={(event) => {
            event.stopPropagation();
            if (event.key !== 'Enter' && event.key !== 'Escape') return;
            const text = event.currentTarget.value.trim();
            onFixing(false);
            if (event.key === 'Escape' || !text || text === planned.stretch.text) return;
            onDone();
            void film.edits.words.fix(planned.stretch, text);
          }}
        />
      ) : (
        <>
          <Button
            kind="plain"
            size="control"
            icon={<Icon name={isBack ? 'undo' : 'scissors'} size={14} />}
            blocked={refused}
            title={
              isBack
                ? 'Puts these words back in the video (⌫)'
                : 'Leaves these words out of the video; they stay here, struck (⌫)'
            }
            onClick={() => onChange(false)}
          >
            {isBack ? 'Put back' : 'Cut'}
          </Button>
          {canMute && (
            <Button
              kind="plain"
              size="control"
              icon={<Icon name="volumeMuted" size={14} />}
              blocked={refused}
              onClick={() => onChange(true)}
            >
              Mute
            </Button>
          )}
          {!isBack && planned.count <= MOST_FIXED && (
            <IconButton label="Fix these words" shortcut="F" blocked={refused} onClick={() => onFixing(true)}>
              <Icon name="edit" size={14} />
            </IconButton>
          )}
          <IconButton
            label="Comment"
            onClick={() => {
              commentOnStretch(film, { start: chosen[0]!.start, end: chosen.at(-1)!.end });
              onDone();
            }}
          >
            <Icon name="chat" size={14} />
          </IconButton>
        </>
      )}
    </div>
  );
}
