import { Button } from '@vantora/kit/controls/Button.tsx';
import { Icon } from '@vantora/kit/icons/Icon.tsx';
import { useState } from 'react';
import { useStore } from 'zustand';
import { useCreationKinds } from '../../making/creationHistory.ts';
import { makeInSlot } from '../../making/landings.ts';
import { lengthIn, wordsDraft } from '../../making/wordsDraft.ts';
import { WordsPopover } from '../../making/WordsPopover.tsx';
import { useFilm, useFilmState } from '../../studio/FilmContext.ts';
import { placeOf } from './slotAt.ts';

/** The first clip of an empty film, made from words. Not there where nothing can be made. */
export function GenerateMedia() {
  const film = useFilm();
  const refused = useFilmState(({ locks }) => locks.refused);
  const [open, setOpen] = useState(false);
  const seconds = useStore(wordsDraft(film.path).store, (draft) => lengthIn(draft, Infinity));
  if (useCreationKinds().length === 0) return null;
  return (
    <WordsPopover
      open={open}
      onOpenChange={setOpen}
      side="top"
      aria-label="Generate media"
      width="w-[480px]"
      trigger={
        <Button kind="line" blocked={refused}>
          <Icon name="image" />
          Generate media
        </Button>
      }
      bar={{
        project: film,
        label: 'Add to the film',
        onMake: (ask, id) =>
          makeInSlot(film.path, ask, { ...placeOf({ row: null, start: 0 }, ask.kind, []), seconds, id }),
        onClose: () => setOpen(false),
      }}
    />
  );
}
