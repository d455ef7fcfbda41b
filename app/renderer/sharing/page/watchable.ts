import type { ReviewStatus } from '@vantora/studio-contracts/sharing/reviewRecords.ts';

/** Why there is nothing to see behind the link yet; null once there is. */
export function whyNotWatchable({ storyboard, takedown, version }: ReviewStatus): string | null {
  if (takedown || storyboard || version?.last) return null;
  return version?.exporting
    ? 'People can watch once the video has arrived.'
    : 'There is no video on this page yet. Add one first.';
}
