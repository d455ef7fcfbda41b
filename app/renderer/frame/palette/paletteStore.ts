import { create } from 'zustand';

export const usePalette = create<{ open: boolean; cameFrom?: HTMLElement }>(() => ({ open: false }));

export function togglePalette(): void {
  // Its field takes the focus at once, so that no letter is lost, and before the dialog could note who had it.
  const cameFrom = document.activeElement as HTMLElement;
  usePalette.setState(({ open }) => (open ? { open: false } : { open: true, cameFrom }));
}
