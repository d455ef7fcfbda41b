/*
 * Draws the undo and redo buttons from one table. Whether a step is possible and what it concerns
 * come from the film's store, and a press goes to the film's history.
 */
import { IconButton } from '@vantora/kit/controls/IconButton.tsx';
import { Icon } from '@vantora/kit/icons/Icon.tsx';
import { showCombo } from '@vantora/kit/keys/showCombo.ts';
import type { ComponentProps } from 'react';
import { useFilm, useFilmState } from './FilmContext.ts';

/**
 * `way` is the key, the index into `can` and `did`, the argument of `history.step` and the icon's
 * name, so it must fit all four.
 */
const steps = [
  { way: 'undo', name: 'Undo', keys: 'mod+z' },
  { way: 'redo', name: 'Redo', keys: 'mod+shift+z' },
] as const;

/** The film's steps back and forward, for a bar of tools. Each says what it would take back or bring back. */
export function HistoryButtons(look: Pick<ComponentProps<typeof IconButton>, 'size' | 'blocked'>) {
  const { history } = useFilm();
  // The hooks stand here in a fixed order, and each picks a single value, so no selector builds a
  // new object.
  const can = { undo: useFilmState(({ canUndo }) => canUndo), redo: useFilmState(({ canRedo }) => canRedo) };
  const did = { undo: useFilmState(({ undoLabel }) => undoLabel), redo: useFilmState(({ redoLabel }) => redoLabel) };
  return steps.map(({ keys, name, way }) => (
    <IconButton
      key={way}
      {...look}
      label={name}
      hint={did[way] ? `${name}: ${did[way]}` : undefined}
      shortcut={showCombo(keys)}
      disabled={!can[way]}
      onClick={() => history.step(way)}
    >
      <Icon name={way} {...(look.size === 'tool' && { size: 15 })} />
    </IconButton>
  ));
}
