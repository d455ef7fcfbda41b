import type { Moment } from '@vantora/studio-contracts/bridge/areas/moments.ts';
import type { Epoch } from '@vantora/studio-contracts/units.ts';
import { create } from 'zustand';
import { useLibrary } from './momentsStore.ts';

const place = 'vna-ideas-seen';

/** When the latest moment came that the person has seen. */
const useSeen = create<{ until: Epoch }>(() => ({ until: Number(localStorage.getItem(place) ?? 0) }));

function seeUntil(until: Epoch) {
  useSeen.setState({ until });
  localStorage.setItem(place, String(until));
}

const newestOf = (moments: readonly Moment[]) => moments.reduce((latest, { added = 0 }) => Math.max(latest, added), 0);

// Whoever gets the library for the first time has missed nothing.
useLibrary.subscribe(({ moments }) => {
  if (useSeen.getState().until === 0 && moments.length > 0) seeUntil(newestOf(moments));
});

/** What has come since the person last looked. */
export function useUnseen() {
  const moments = useLibrary((library) => library.moments);
  const { until } = useSeen();
  const count = until === 0 ? 0 : moments.filter(({ added = 0 }) => added > until).length;
  return { count, markSeen: () => seeUntil(newestOf(moments)) };
}
