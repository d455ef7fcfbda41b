import { create } from 'zustand';

/** Why the person is asked for their own service key, and what follows once it is saved. */
export interface KeyFor {
  /** The place that asks: "reference", "chat", "row" … */
  from?: string;
  chat?: boolean;
  /** False: the interrupted action is not taken up again. */
  goOn?: boolean;
  then?: () => void;
  /** Goes on without a key, where that is possible. */
  skip?: () => void;
  /** Where the person goes on; without it, where they were. */
  focus?: () => HTMLElement | null;
}

const useAsk = create<{ keyFor: KeyFor | null }>(() => ({ keyFor: null }));

export function openKeyAsk(keyFor: KeyFor = {}): void {
  useAsk.setState({ keyFor });
}

export function closeKeyAsk(): void {
  useAsk.setState({ keyFor: null });
}

export const isKeyAsked = (): boolean => useAsk.getState().keyFor !== null;

export function useKeyFor(): KeyFor | null {
  return useAsk(({ keyFor }) => keyFor);
}
