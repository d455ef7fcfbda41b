import { create } from 'zustand';
import { everything, type FeedPick } from '../feedSections.ts';
import type { PosterColour } from './posterColours.data.ts';

export interface FeedFilter extends FeedPick {
  colour: PosterColour | undefined;
  words: string;
}

const nothing: FeedFilter = { ...everything, shape: undefined, colour: undefined, words: '' };

/** What Home's feed is narrowed to. Closing the filter shows everything again. */
export const useFeedFilter = create<FeedFilter & { isOpen: boolean }>(() => ({ isOpen: false, ...nothing }));

export const toggleFeedFilter = () => useFeedFilter.setState(({ isOpen }) => ({ isOpen: !isOpen, ...nothing }));
export const clearFeedFilter = () => useFeedFilter.setState(nothing);
/** Opens the filter at one kind of idea, or at one part of a film. */
export const showOnly = (kind: FeedPick['kind'], part?: string) =>
  useFeedFilter.setState({ ...nothing, isOpen: true, kind, part });
