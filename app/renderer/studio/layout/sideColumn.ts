import { useState } from 'react';
import { create } from 'zustand';
import { track } from '../../frame/reports.ts';
import { useFilmState } from '../FilmContext.ts';

/** The panel that the person has chosen for the media's place beside the film; null: the media themselves. */
export const useSideColumn = create<{ open: string | null }>(() => ({ open: null }));

export const closeSideColumn = () => useSideColumn.setState({ open: null });

let openedAt = 0;
useSideColumn.subscribe(({ open }, before) => {
  if (open === before.open) return;
  const seconds = Math.round((performance.now() - openedAt) / 1000);
  if (before.open === 'script') track(`script_closed:${open ? 'panel' : 'close'}:${seconds}`);
  openedAt = performance.now();
  if (open) track(open === 'publish' ? 'publish_opened:header' : `panel_${open}`);
});

/** A chosen panel gives way to the media while nothing may be written, and is back afterwards. */
export function useShownColumn(): string | null {
  const chosen = useSideColumn(({ open }) => open);
  return useFilmState(({ locks }) => locks.writeLocked) ? null : chosen;
}

/**
 * Whether the panel that is being drawn was opened by the keyboard. It then takes the focus: with Tab, the whole chat and the
 * stage would lie on the way to it.
 */
export const useOpenedByKey = (name: string): boolean =>
  useState(() => document.querySelector(`[data-folds="${name}"]:focus-visible`) !== null)[0];

/** For the button of a panel. `blocked`: why it cannot be opened or closed now. */
export function useColumnButton(name: string) {
  const isOpen = useShownColumn() === name;
  const blocked = useFilmState(({ locks }) => (locks.writeLocked ? locks.refused : null));
  return { isOpen, blocked, toggle: () => useSideColumn.setState({ open: isOpen ? null : name }) };
}
