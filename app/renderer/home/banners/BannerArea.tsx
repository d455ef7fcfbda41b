import type { LaunchBanner } from '@vantora/studio-contracts/flags/flagAnswer.ts';
import { flagOn } from '@vantora/studio-contracts/flags/flags.ts';
import { useCallback, useMemo, type ComponentProps } from 'react';
import { useFlagAnswer } from '../../frame/flags.ts';
import { track } from '../../frame/reports.ts';
import type { HomeFeed } from '../../frame/screens/appParts.ts';
import { useStart } from '../start/startStore.ts';
import { BannerCarousel } from './BannerCarousel.tsx';

/** What the maker tells of on Home. Without the maker there is nothing here. */
export function BannerArea({ live, prompt }: ComponentProps<HomeFeed['Banners']>) {
  const { flags, launchBanners } = useFlagAnswer();
  const isDragging = useStart((start) => start.dragging);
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
  const act = useCallback(
    ({ featureFlag, prefill }: LaunchBanner, action: string, slot: number) => {
      track(`launch_banner_clicked:${featureFlag}:${action}:${slot}:${banners.length}`);
      if (prefill) prompt.prefillBanner(prefill);
    },
    [banners, prompt],
  );
  if (banners.length === 0) return null;
  return (
    <div data-riff-banners className="mb-4 flex-none">
      <BannerCarousel banners={banners} covered={isDragging || !live} onAction={act} />
    </div>
  );
}
