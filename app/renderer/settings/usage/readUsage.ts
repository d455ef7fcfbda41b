/*
 * Reads charges from the bridge in two ways. `useChargePages` keeps the charges themselves in a
 * store by listing and reads a further page only when asked. `useUsageSums` reads a whole period
 * without stopping, keeps only what it comes to, and then tries the period before it. Both hand
 * the first page's `as_of` back with each later cursor, so that charges made in the meantime do
 * not shift the pages.
 */
import { noBillingCycle, usageOff, type UsagePage } from '@vantora/studio-contracts/account/usage.ts';
import type { UsageQuery } from '@vantora/studio-contracts/bridge/areas/billing.ts';
import { useEffect, useState } from 'react';
import { create } from 'zustand';
import { failureSentence } from '../../frame/reports.ts';
import { type ChargePages, firstPages, nextPages, type PagesEvent, type UsageHead } from './chargePages.ts';
import { addCharges, emptySums, type UsageSums } from './usageSums.ts';

/** What one listing is about; its pages differ in the rest. */
export type Listing = Pick<UsageQuery, 'period' | 'tz' | 'day'>;

export const isUsageOff = (sentence: string): boolean => sentence.includes(usageOff);
export const hasNoCycle = (sentence: string): boolean => sentence.includes(noBillingCycle);

const readPage = (listing: Listing, asOf: string | undefined, cursor: string | undefined): Promise<UsagePage> =>
  desktop.billing.usage({
    ...listing,
    ...(asOf !== undefined && { as_of: asOf }),
    ...(cursor !== undefined && { cursor }),
  });

/** For as long as the settings are open: whoever comes back to a period finds it read. */
const useCache = create<Record<string, ChargePages>>(() => ({}));
/**
 * `true` replaces the whole store; without it the empty object would be merged in and every
 * listing would stay.
 */
export const forgetCharges = (): void => useCache.setState({}, true);

export function useChargePages(listing: Listing) {
  // As text, an equal listing gives an equal key on each render, so a caller may pass a new object
  // every time without starting another read.
  const key = JSON.stringify(listing);
  const pages = useCache((all) => all[key] ?? firstPages);

  useEffect(() => {
    if (pages.at !== 'reading') return;
    let isLatest = true;
    // Only this key is merged in, so other listings keep their pages. An empty page with a cursor
    // gives a new reading state, which runs this effect again with that cursor.
    const tell = (event: PagesEvent) => isLatest && useCache.setState({ [key]: nextPages(pages, event) });
    readPage(JSON.parse(key) as Listing, pages.head?.as_of, pages.cursor).then(
      (page) => tell({ type: 'page', page }),
      (failure: unknown) => tell({ type: 'failed', message: failureSentence(failure) }),
    );
    // An answer that comes after the listing has changed or the reader has left is dropped. The
    // stored state is then still reading, so the next visit asks for the same page again.
    return () => void (isLatest = false);
  }, [key, pages]);

  const send = (event: PagesEvent) => useCache.setState({ [key]: nextPages(pages, event) });
  return { pages, more: () => send({ type: 'more' }), retry: () => send({ type: 'retry' }) };
}

/** The period before the one that is shown. */
export interface Before {
  sums: UsageSums;
  /** ISO times. */
  start: string;
  end: string;
}

interface SumsSoFar {
  sums: UsageSums;
  head?: UsageHead;
  cursor?: string | undefined;
}

export type SumsState = SumsSoFar &
  ({ at: 'loading' } | { at: 'loaded'; loadedAt: number; before?: Before | undefined } | { at: 'failed'; why: string });

const mostAttempts = 3;
const pauseMs = 1_000;

/** All that was spent in a period, read piece by piece. For another period, mount it anew. */
export function useUsageSums({ period, tz }: Listing) {
  const [state, setState] = useState<SumsState>({ at: 'loading', sums: emptySums() });
  // Where reading begins. Setting a new object here is what starts the effect again after a
  // failure.
  const [from, setFrom] = useState<SumsSoFar>({ sums: emptySums() });

  useEffect(() => {
    const stop = new AbortController();
    void readSums({ period, tz }, from, (now) => !stop.signal.aborted && setState(now), stop.signal);
    return () => stop.abort();
  }, [from, period, tz]);

  /** Goes on where it failed. */
  const again = () => setFrom({ sums: state.sums, ...(state.head && { head: state.head }), cursor: state.cursor });
  return { state, again };
}

/**
 * Each page has three attempts: after the first failure it waits one second, after the second two,
 * and the third ends in 'failed'. Usage that is off or a missing billing cycle ends it at once, as
 * waiting would not help.
 */
async function readSums(listing: Listing, from: SumsSoFar, tell: (state: SumsState) => void, signal: AbortSignal) {
  let now = from;
  for (let attempt = 1; !signal.aborted;) {
    tell({ at: 'loading', ...now });
    try {
      const { items, next_cursor: next, ...head } = await readPage(listing, now.head?.as_of, now.cursor);
      // Replaced only once a page has been added whole, so sums and cursor belong together and a
      // repeated read counts no charge twice.
      now = { head: now.head ?? head, sums: addCharges(now.sums, items, listing.tz), cursor: next ?? undefined };
      attempt = 1;
      if (next === null) {
        const loaded = { at: 'loaded', ...now, loadedAt: Date.now() } as const;
        tell(loaded);
        // The loaded sums are told before this, so they need not wait for the comparison. If it
        // fails, that is only logged and they stay without `before`.
        const before = await readBefore(listing, now.head!.window.start, signal).catch(console.warn);
        return before && tell({ ...loaded, before });
      }
    } catch (failure) {
      const why = failureSentence(failure);
      if (attempt === mostAttempts || isUsageOff(why) || hasNoCycle(why)) return tell({ at: 'failed', ...now, why });
      await new Promise((resolve) => setTimeout(resolve, pauseMs * attempt));
      attempt += 1;
    }
  }
}

/** A listing can show an earlier moment, with the period in which that lies; nothing where the service does not go back. */
async function readBefore(listing: Listing, start: string, signal: AbortSignal): Promise<Before | undefined> {
  // One millisecond before the shown period: a start of 10:00:00.000 gives 09:59:59.999, which
  // lies in the period before.
  const end = new Date(Date.parse(start) - 1).toISOString();
  let sums = emptySums();
  for (let cursor: string | undefined; !signal.aborted;) {
    const { items, next_cursor: next, window } = await readPage(listing, end, cursor);
    // A window that starts no earlier is not the period before, and comparing with it would set a
    // period against itself.
    if (Date.parse(window.start) >= Date.parse(start)) return undefined;
    sums = addCharges(sums, items, listing.tz);
    if (next === null) return { sums, start: window.start, end };
    cursor = next;
  }
  return undefined;
}
