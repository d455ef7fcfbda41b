import type { CatalogItem } from '@vantora/studio-contracts/bridge/areas/catalog.ts';
import { create } from 'zustand';
import type { BlockPlace } from '../edits/blockPlace.ts';

interface LookedAt {
  piece: CatalogItem | null;
  place: BlockPlace | null;
  /** There is nothing of it to see. */
  hasFailed: boolean;
}

/** The piece of the catalogue that the pointer rests on: it plays where the film was, and shows where it would land. */
export const useLookedAt = create<LookedAt>(() => ({ piece: null, place: null, hasFailed: false }));
