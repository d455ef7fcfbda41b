import type { DomEditSelection } from '@vantora/studio-contracts/edits/selection.ts';
import type { TimelineElement } from '@vantora/studio-contracts/timeline/timelineElement.ts';
import { createContext, use } from 'react';
import type { LayerAnimation } from '../studio/animation/layerAnimations.ts';

/** What the inspector is about. */
export interface Chosen {
  selection: DomEditSelection;
  /** Those that were chosen together with it. */
  others: readonly DomEditSelection[];
  /** The clip that it is; undefined for a thing that only lies in one. */
  clip: TimelineElement | undefined;
  animations: readonly LayerAnimation[];
  /** Why nothing of it can be changed now, as a sentence. Its controls are disabled then. */
  refused: string | null;
}

export const ChosenContext = createContext<Chosen | null>(null);

export function useChosen(): Chosen {
  const chosen = use(ChosenContext);
  if (!chosen) throw new Error('useChosen is only for the sections of the inspector.');
  return chosen;
}
