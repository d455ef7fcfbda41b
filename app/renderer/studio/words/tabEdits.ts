import type { PlannedCut } from '@vantora/studio-contracts/words/script.ts';
import { create } from 'zustand';

interface TabEdits {
  /** The next cut first. */
  queue: readonly PlannedCut[];
  /** How many the person has decided on. */
  done: number;
  accept: () => void;
  keep: () => void;
}

/** Cuts that are offered one at a time, while the Script is open. */
export const useTabEdits = create<TabEdits>(() => ({ queue: [], done: 0, accept() {}, keep() {} }));

export const cutLabel = ({ pause, stretch }: PlannedCut): string => {
  if (pause !== undefined) return `${pause.toFixed(1)} s pause`;
  const text = stretch.text.replace(/[,.;:]$/, '');
  return text.length > 24 ? `${text.slice(0, 23).trimEnd()}…` : text;
};
