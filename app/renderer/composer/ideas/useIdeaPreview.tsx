import { useState, type ReactNode } from 'react';
import type { Idea } from '../../frame/hosts/hosts.ts';
import { track } from '../../frame/reports.ts';
import { IdeaPreview } from './IdeaPreview.tsx';

interface IdeaPreviewOptions {
  /** What can be done with an idea; none: it is only looked at. */
  actionOf?: (idea: Idea) => { label?: string; run: () => void } | undefined;
  /** Of an action without its own. */
  label?: string;
}

/** Shows the ideas of a list large, one at a time. `layer` stands anywhere on the page. */
export function useIdeaPreview(ideas: readonly Idea[], { actionOf, label = 'Use' }: IdeaPreviewOptions = {}) {
  const [openKey, setOpenKey] = useState<string>();
  const index = ideas.findIndex(({ key }) => key === openKey);
  const action = ideas[index] && actionOf?.(ideas[index]);
  const layer: ReactNode = index >= 0 && (
    <IdeaPreview
      ideas={ideas}
      index={index}
      onStep={(to) => setOpenKey(ideas[to]!.key)}
      onClose={() => setOpenKey(undefined)}
      action={action && { label, ...action }}
    />
  );
  return {
    layer,
    open(key: string) {
      track(`card_expanded:${key.startsWith('template:') ? 'template' : 'moment'}`);
      setOpenKey(key);
    },
  };
}
