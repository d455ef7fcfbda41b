/*
 * Warns about an old link that is still on, a page on hold and a page that was taken down. A stuck
 * old link gets a retry through the share's own press, while one still being turned off gets a
 * status line. A takedown hides the hold notice, as the page can no longer be opened anyway.
 */
import { TextButton } from '@vantora/kit/controls/TextButton.tsx';
import type { ReviewStatus } from '@vantora/studio-contracts/sharing/reviewRecords.ts';
import { Note } from '../Note.tsx';
import { useBusy, useSharing } from '../SharingContext.ts';

/** What the owner must know before they pass the link on. */
export function PageNotices({ status: { held, oldLink, takedown } }: { status: ReviewStatus }) {
  const { share, sharesFiles } = useSharing();
  const isBusy = useBusy();
  // Without this return an empty box would still take up its bottom margin.
  if (!oldLink && !held && !takedown) return null;
  return (
    <div className="mb-3 grid gap-2">
      {oldLink?.stuck && (
        <Note tone="waiting">
          {sharesFiles
            ? 'Couldn’t move the link. Your current link still works.'
            : `The old link to ${oldLink.space} is still on. Try again.`}{' '}
          <TextButton disabled={isBusy} onClick={() => void share.press()}>
            Try again
          </TextButton>
        </Note>
      )}
      {oldLink && !oldLink.stuck && (
        <p role="status" className="text-ink-3">
          Turning off the old link…
        </p>
      )}
      {takedown ? (
        <Note tone="failed">This page was taken down. Nobody can open its link any more.</Note>
      ) : (
        held && <Note tone="waiting">This page is paused while Vantora looks into a report about it.</Note>
      )}
    </div>
  );
}
