import type { Folder } from '@vantora/studio-contracts/units.ts';
import { create } from 'zustand';

type Press = (origin: 'export') => void;

const useOffer = create<{ offer: { project: Folder; press: Press } | null }>(() => ({ offer: null }));

/** How other parts of the page lead to sharing a project; nothing while it cannot be shared. */
export function useShareOffer(project: Folder): Press | undefined {
  return useOffer(({ offer }) => (offer?.project === project ? offer.press : undefined));
}

/** Answers the stop. */
export function offerShare(project: Folder, press: Press): () => void {
  const offer = { project, press };
  useOffer.setState({ offer });
  return () => useOffer.setState((now) => (now.offer === offer ? { offer: null } : now));
}
