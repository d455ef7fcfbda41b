/*
 * Picks the launch banners that Home shows, hands them to a carousel that is imported separately,
 * and carries out what is pressed in them. The list is filtered first, and without a banner left
 * the carousel is not drawn at all. While something is dragged and the podcast flag is on, the
 * banners turn invisible but keep their room, and the drop area appears in the same place.
 */
import { classNames } from '@vantora/kit/classNames.ts';
import type { LaunchBanner } from '@vantora/studio-contracts/flags/flagAnswer.ts';
import { flagOn } from '@vantora/studio-contracts/flags/flags.ts';
import { useCallback, useMemo, type ComponentProps } from 'react';
import { neighbour } from '../../composer/neighbours.ts';
import { useFlag, useFlagAnswer } from '../../frame/flags.ts';
import { track } from '../../frame/reports.ts';
import type { HomeFeed } from '../../frame/screens/appParts.ts';
import { later } from '../../frame/screens/later.tsx';
import { useLibrary } from '../feed/momentsStore.ts';
import { useStepByStep } from '../feed/StepByStep.tsx';
import { useStart } from '../start/startStore.ts';
import { followBanner } from './bannerActions.ts';
import { PodcastDrop } from './PodcastDrop.tsx';
import type { BannerAction } from './readMessage.ts';

const BannerCarousel = later(async () => (await import('./BannerCarousel.tsx')).BannerCarousel);

/** What the maker tells of on Home. Without the maker there is only the place for a recording session, while one is dragged. */
export function BannerArea({ live, peek = false, prompt }: ComponentProps<HomeFeed['Banners']> & { peek?: boolean }) {
  const { flags, launchBanners } = useFlagAnswer();
  const takesSessions = useFlag('desktop-podcast');
  // The hook stands to the left of `&&` so that it runs on every render, whatever the flag says.
  const isCovered = useStart((start) => start.dragging) && takesSessions;
  const catalogReady = useLibrary(({ templates }) => templates.length > 0);
  // Stays the same object until the catalog's readiness changes. The frames depend on its
  // identity: a new one on each render would have them build their document and set up the view
  // count again.
  const offers = useMemo(
    () => ({ catalogReady, referenceReady: neighbour('referenceVideos') !== undefined }),
    [catalogReady],
  );
  // A flag that comes twice keeps its first place: with flags a, b, a the third finds index 0
  // instead of 2 and drops out. The carousel uses the flag as a key, and views are counted by it.
  const banners = useMemo(
    () =>
      launchBanners.filter(
        ({ featureFlag, tab }, place) =>
          tab === undefined &&
          flagOn(featureFlag, flags) &&
          launchBanners.findIndex((one) => one.featureFlag === featureFlag) === place,
      ),
    [flags, launchBanners],
  );
  const openLessons = useStepByStep();
  const act = useCallback(
    (banner: LaunchBanner, action: BannerAction, slot: number) => {
      // The slot counts from 0 within the filtered list, whose length follows it.
      track(`launch_banner_clicked:${banner.featureFlag}:${action.action}:${slot}:${banners.length}`);
      if (action.action === 'step-by-step') openLessons?.('banner');
      else void followBanner(banner, action, prompt);
    },
    [banners, openLessons, prompt],
  );
  return (
    <div data-riff-banners className="relative flex-none">
      {banners.length > 0 && (
        <div className={classNames('mb-4 min-h-42', isCovered && 'invisible')}>
          <BannerCarousel banners={banners} covered={isCovered || !live} peek={peek} offers={offers} onAction={act} />
        </div>
      )}
      {takesSessions && <PodcastDrop shown={isCovered} />}
    </div>
  );
}
