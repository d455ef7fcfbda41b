import type { CaptionLook } from '@vantora/studio-contracts/bridge/areas/captions.ts';
import { create } from 'zustand';
import { useEffect } from 'react';

type Colours = Pick<CaptionLook['own'], 'text' | 'highlight'>;

/** Whoever waits longer sees the plain colours. Milliseconds. */
const LONGEST_WAIT = 5_000;

const useLooks = create<{ looks: Readonly<Record<string, Colours>>; at: 'none' | 'loading' | 'there' }>(() => ({
  looks: {},
  at: 'none',
}));

async function load(): Promise<void> {
  if (useLooks.getState().at !== 'none') return;
  useLooks.setState({ at: 'loading' });
  // A later opening tries again, whatever becomes of this answer.
  const timer = setTimeout(() => useLooks.setState({ at: 'none' }), LONGEST_WAIT);
  try {
    const { entries } = await desktop.captions.library();
    useLooks.setState({ looks: Object.fromEntries(entries.map(({ id, own }) => [id, own])), at: 'there' });
  } catch (failure) {
    console.warn('[podcast] no caption looks:', failure);
    useLooks.setState({ at: 'none' });
  } finally {
    clearTimeout(timer);
  }
}

/** The colours of all caption looks, by their names; none before the library has answered. */
export function useCaptionLooks(): Readonly<Record<string, Colours>> {
  useEffect(() => void load(), []);
  return useLooks(({ looks }) => looks);
}
