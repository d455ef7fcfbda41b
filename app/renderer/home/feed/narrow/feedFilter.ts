import { create } from 'zustand';
import type { Picks } from './wallView.ts';

export interface WallFilter {
  query: string;
  picks: Picks;
}

const nothing: WallFilter = { query: '', picks: {} };

/** What Home's feed is narrowed to. Closing the filter shows everything again. */
export const useFeedFilter = create<WallFilter & { isOpen: boolean }>(() => ({ isOpen: false, ...nothing }));

export const toggleFeedFilter = () => useFeedFilter.setState(({ isOpen }) => ({ isOpen: !isOpen, ...nothing }));
/** Opens the filter at one kind of idea, or at one part of a film. */
export const showOnly = (picks: Picks) => useFeedFilter.setState({ ...nothing, isOpen: true, picks });
