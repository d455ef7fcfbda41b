import type { ReviewStatus } from '@vantora/studio-contracts/sharing/reviewRecords.ts';
import type { UpdaterState } from '../createUpdater.ts';

/** The first video is still on its way: there is nothing to see behind the link yet. */
export function isFirstShare(status: ReviewStatus | null, { failed, step }: UpdaterState): boolean {
  if (!status) return step !== null;
  const { takedown, storyboard, url, version } = status;
  if (takedown || storyboard || version?.last) return false;
  return !url || step !== null || Boolean(version?.exporting && !failed);
}
