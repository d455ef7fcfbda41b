import { create } from 'zustand';
import type { WallFilter } from '../feed/narrow/feedFilter.ts';

export type InspirationsTab = 'library' | 'saved';

interface InspirationsView extends WallFilter {
  tab: InspirationsTab;
  /** The open folder of the saved ones; null: all of them, "": those in none. */
  folder: string | null;
  /** One that is shown large as soon as it is there, by its id. */
  expanded: string | null;
  panelOpen: boolean;
}

/** Where the person is on the page with their inspirations; kept while they are elsewhere. */
export const useInspirationsView = create<InspirationsView>(() => ({
  tab: 'library',
  folder: null,
  expanded: null,
  panelOpen: false,
  query: '',
  picks: {},
}));

export const openFolder = (folder: string | null) => useInspirationsView.setState({ tab: 'saved', folder });
