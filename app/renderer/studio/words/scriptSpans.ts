import type { Span } from '@vantora/studio-contracts/units.ts';
import { create } from 'zustand';

/** The words that are chosen in the Script, as stretches of the film, by the key of the clip that plays them. */
export const useScriptSpans = create<{ spans: readonly (Span & { clip: string })[]; words: number }>(() => ({
  spans: [],
  words: 0,
}));
