import { create } from 'zustand';

export const usePalette = create<{ open: boolean }>(() => ({ open: false }));

export function togglePalette(): void {
  usePalette.setState(({ open }) => ({ open: !open }));
}
