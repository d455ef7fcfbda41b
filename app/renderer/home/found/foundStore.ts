import type { FoundProjects } from '@vantora/studio-contracts/projects/projectRecords.ts';
import type { Folder } from '@vantora/studio-contracts/units.ts';
import { create } from 'zustand';

export type FoundProject = FoundProjects['projects'][number];

interface Found {
  /** Null: nobody has looked yet. */
  search: FoundProjects | null;
  failed: boolean;
  /** All that this page has heard of, also what was imported since. */
  seen: ReadonlyMap<Folder, FoundProject>;
  /** On their way into the list. */
  landing: readonly Folder[];
  /** Why a folder could not be imported. */
  refused: Readonly<Record<Folder, string>>;
  /** The dialog that lists them. */
  isOpen: boolean;
}

export const useFound = create<Found>(() => ({
  search: null,
  failed: false,
  seen: new Map(),
  landing: [],
  refused: {},
  isOpen: false,
}));
