import type { Folder } from '@vantora/studio-contracts/units.ts';
import { create } from 'zustand';
import { showChat } from '../../studio/layout/layout.ts';
import { goneModel, useAgentChoice } from './agentChoice.ts';

/** Set while a request waits for the person to choose a model: the picker stands open, and says why. */
export const useModelAsk = create<{ note: string | null }>(() => ({ note: null }));

/** Answers whether the request can go: at once, or once the model that is gone has been replaced. */
export function modelForSend(project: Folder | null): Promise<boolean> {
  const gone = () => goneModel(useAgentChoice.getState(), project);
  if (gone() === undefined) return Promise.resolve(true);
  if (project !== null) showChat();
  useModelAsk.setState({ note: `“${gone()}” is no longer offered. Choose a model, and your message goes.` });
  return new Promise((resolve) => {
    const stop = useModelAsk.subscribe(({ note }) => {
      if (note !== null) return;
      stop();
      // The picker closes in the same press that chooses.
      queueMicrotask(() => resolve(gone() === undefined));
    });
  });
}
