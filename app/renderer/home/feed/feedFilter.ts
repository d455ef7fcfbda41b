import { create } from 'zustand';
import { everything, type FeedPick } from './feedSections.ts';

interface FeedFilter extends FeedPick {
  isOpen: boolean;
  words: string;
}

const nothing = { ...everything, shape: undefined, words: '' };

/** What Home's feed is narrowed to. Closing the filter shows everything again. */
export const useFeedFilter = create<FeedFilter>(() => ({ isOpen: false, ...nothing }));

export const toggleFeedFilter = () => useFeedFilter.setState(({ isOpen }) => ({ isOpen: !isOpen, ...nothing }));
export const clearFeedFilter = () => useFeedFilter.setState(nothing);
