import { useRecentProjects } from '../../frame/project/recentProjects.ts';
import type { HomeFeed } from '../../frame/screens/appParts.ts';
import { later } from '../../frame/screens/later.tsx';
import { BannerArea } from '../banners/BannerArea.tsx';
import { FeedTools } from './FeedHead.tsx';
import { useLibrary } from './momentsStore.ts';
import { useUnseen } from './unseen.ts';

/** What the maker's library brings to Home. */
export const homeFeed: HomeFeed = {
  useIsThere() {
    const isThere = useLibrary((library) => library.isThere);
    const hasIdeas = useLibrary(({ moments, templates }) => moments.length + templates.length > 0);
    const hasFailed = useLibrary(({ state }) => state.at === 'failed');
    const { projects } = useRecentProjects();
    // Whoever has no film yet gets the one that ships with the app, rather than a failure alone.
    return hasIdeas || (isThere && (projects.length > 0 || !hasFailed));
  },
  useUnseen,
  Feed: later(async () => (await import('./MomentsFeed.tsx')).MomentsFeed),
  Banners: BannerArea,
  Tools: FeedTools,
};
