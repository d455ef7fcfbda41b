/*
 * Wraps the given trigger in a popover with the words bar, and sends what is asked for to the very
 * start of the film through makeInSlot.
 */
import { useState, type ReactElement } from 'react';
import { useStore } from 'zustand';
import { useFilm } from '../studio/FilmContext.ts';
import { makeInSlot } from './landings.ts';
import { lengthIn, wordsDraft } from './wordsDraft.ts';
import { WordsPopover } from './WordsPopover.tsx';

/** The first clip of an empty film, made from words: `trigger` asks for them. */
export function FirstMedia({ trigger }: { trigger: ReactElement }) {
  const film = useFilm();
  const [open, setOpen] = useState(false);
  // Subscribing through the store keeps the length in step with the draft, so onMake below passes
  // the value that belongs to the current words.
  const seconds = useStore(wordsDraft(film.path).store, (draft) => lengthIn(draft, Infinity));
  return (
    <WordsPopover
      open={open}
      onOpenChange={setOpen}
      side="top"
      aria-label="Generate media"
      width="w-[480px]"
      trigger={trigger}
      bar={{
        project: film,
        label: 'Add to the film',
        onMake: (ask, id) => makeInSlot(film.path, ask, { start: 0, track: 0, insertRow: 0, seconds, id }),
        onClose: () => setOpen(false),
      }}
    />
  );
}
