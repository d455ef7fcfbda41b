import type { Moment } from '@vantora/studio-contracts/bridge/areas/moments.ts';
import type { Epoch } from '@vantora/studio-contracts/units.ts';
import { create } from 'zustand';
import { useLibrary } from './momentsStore.ts';

const place = 'vna-ideas-seen';

interface Seen {
  /** When the latest moment came that was there as the person said that they have seen them all. */
  until: Epoch;
  /** Ids of those that came later and were on the screen. */
  since: readonly string[];
}

const useSeen = create<Seen>(read);

function read(): Seen {
  try {
    const { since, until } = JSON.parse(localStorage.getItem(place) ?? '{}') as Partial<Seen>;
    if (typeof until === 'number' && Array.isArray(since)) return { until, since };
  } catch (failure) {
    console.warn('[ideas] what was seen could not be read; starting fresh', failure);
  }
  return { until: 0, since: [] };
}

function keep(seen: Seen) {
  useSeen.setState(seen);
  localStorage.setItem(place, JSON.stringify(seen));
}

const seeAll = (moments: readonly Moment[]) =>
  keep({ until: moments.reduce((latest, { added = 0 }) => Math.max(latest, added), 0), since: [] });

const unseenOf = (moments: readonly Moment[], { since, until }: Seen) =>
  until === 0 ? [] : moments.filter(({ added = 0, id }) => added > until && !since.includes(id));

// Whoever gets the library for the first time has missed nothing.
useLibrary.subscribe(({ moments }) => {
  if (useSeen.getState().until === 0 && moments.length > 0) seeAll(moments);
});

/** These moments were on the screen. */
export function noteSeen(ids: readonly string[]): void {
  const seen = useSeen.getState();
  const { moments } = useLibrary.getState();
  const news = unseenOf(
    moments.filter(({ id }) => ids.includes(id)),
    seen,
  );
  if (news.length > 0) keep({ ...seen, since: [...seen.since, ...news.map(({ id }) => id)] });
}

/** What has come since the person last looked. */
export function useUnseen() {
  const moments = useLibrary((library) => library.moments);
  const seen = useSeen();
  return { count: unseenOf(moments, seen).length, markSeen: () => seeAll(moments) };
}
