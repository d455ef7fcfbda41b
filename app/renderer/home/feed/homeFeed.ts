import type { HomeFeed } from '../../frame/screens/appParts.ts';
import { BannerArea } from '../banners/BannerArea.tsx';
import { FilterButton } from './FilterBar.tsx';
import { MomentsFeed } from './MomentsFeed.tsx';
import { useLibrary } from './momentsStore.ts';
import { useUnseen } from './unseen.ts';

/** What the maker's library brings to Home. */
export const homeFeed: HomeFeed = {
  useIsThere: () =>
    useLibrary(({ moments, state, templates }) => moments.length + templates.length > 0 || state.at === 'failed'),
  useUnseen,
  Feed: MomentsFeed,
  Banners: BannerArea,
  Tools: FilterButton,
};
