/*
 * Lists the looks of a chosen presenter, those that fit the film's shape first, and writes their
 * number back into the setup. The promise is handed to expectArrival, so that a start can wait for
 * the number.
 */
import { useEffect, useState } from 'react';
import { failureSentence } from '../../frame/reports.ts';
import type { Shape } from './recreate.ts';
import type { ChosenPresenter } from './setup.ts';
import { expectArrival, setupActions, useSetup } from './setupStore.ts';

interface Look {
  id: string;
  name: string;
  orientation: string;
}

/** How somebody can look. Who has several is not chosen before one of them is. */
export function useLooks({ id }: ChosenPresenter, shape: Shape) {
  // Each retry raises turn, and found carries the turn it answers. It begins at -1, so reading is
  // true until the first answer.
  const [turn, setTurn] = useState(0);
  const [found, setFound] = useState<{ turn: number; looks: Look[]; refusal?: string }>({ turn: -1, looks: [] });
  useEffect(() => {
    let isOver = false;
    const answered = desktop.avatarLooks
      .list(id)
      .catch((failure: unknown) => ({ at: 'refused' as const, message: failureSentence(failure) }))
      .then((answer) => {
        const looks = answer.at === 'refused' ? [] : answer.value;
        // Read when the answer comes, as another presenter may have been chosen by then. A refusal
        // leaves the number alone instead of setting it to 0. This write does not ask isOver, so
        // it also counts once the list is gone from view.
        const { presenter } = useSetup.getState();
        if (answer.at !== 'refused' && presenter?.id === id && presenter.looks !== looks.length)
          setupActions.change({ presenter: { ...presenter, looks: looks.length } });
        if (!isOver) setFound({ turn, looks, ...(answer.at === 'refused' && { refusal: answer.message }) });
      });
    // Whoever has just one look needs no further press.
    void expectArrival(answered);
    return () => void (isOver = true);
  }, [id, turn]);
  const looks = found.looks.map((look) => ({ ...look, fits: look.orientation === shape }));
  return {
    looks: [...looks.filter(({ fits }) => fits), ...looks.filter(({ fits }) => !fits)],
    refusal: found.refusal,
    reading: found.turn !== turn,
    retry: () => setTurn((before) => before + 1),
  };
}
