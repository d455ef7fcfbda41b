import type { BrandKit } from '@vantora/studio-contracts/brandKits/brandKit.ts';
import { useEffect } from 'react';
import { create } from 'zustand';

/** Every kit that this page has read, by its id. */
const useRecords = create<{ records: Readonly<Record<string, BrandKit>> }>(() => ({ records: {} }));
const reading = new Map<string, Promise<BrandKit>>();

export const subscribeRecords = useRecords.subscribe;

export const recordNow = (id: string): BrandKit | undefined => useRecords.getState().records[id];

/** An answer that was under way when a later one came does not take its place. */
export function keepRecord(kit: BrandKit): BrandKit {
  const known = recordNow(kit.brand_kit_id);
  if (known && (known.revision ?? 0) > (kit.revision ?? 0)) return known;
  useRecords.setState(({ records }) => ({ records: { ...records, [kit.brand_kit_id]: kit } }));
  return kit;
}

export function forgetRecords(): void {
  reading.clear();
  useRecords.setState({ records: {} });
}

/** From the service; who asks meanwhile gets the same answer. */
export function readRecord(id: string): Promise<BrandKit> {
  const under = reading.get(id);
  if (under) return under;
  const read: Promise<BrandKit> = desktop.brandKits
    .read(id)
    // Who has signed out meanwhile finds nothing of it here.
    .then((kit) => (reading.get(id) === read ? keepRecord(kit) : kit));
  reading.set(id, read);
  const forget = () => reading.get(id) === read && reading.delete(id);
  read.then(forget, forget);
  return read;
}

/** Read once it is `wanted`; nothing until it is there, and where it cannot be had. */
export function useRecord(id: string | null | undefined, wanted = true): BrandKit | undefined {
  const kit = useRecords(({ records }) => (id ? records[id] : undefined));
  const isMissing = Boolean(id) && wanted && !kit;
  useEffect(() => {
    if (isMissing) readRecord(id!).catch(() => undefined);
  }, [id, isMissing]);
  return kit;
}
