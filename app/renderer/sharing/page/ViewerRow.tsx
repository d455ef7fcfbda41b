/*
 * Draws a footer with a way to open the share page and the count of its notes. The status picks
 * between a plain link and a button: the button stands in when the page is opened as a guest
 * through the desktop bridge, or when there is nothing to watch yet and the press has to be
 * blocked with the reason.
 */
import { Button, buttonLook } from '@vantora/kit/controls/Button.tsx';
import { Icon } from '@vantora/kit/icons/Icon.tsx';
import type { ReviewStatus } from '@vantora/studio-contracts/sharing/reviewRecords.ts';
import { threadsOf, useReviews } from '../../chat/reviews/reviewFeed.ts';
import { noticeChannel } from '../../frame/notices/noticeStore.ts';
import { failureSentence } from '../../frame/reports.ts';
import { useSharing } from '../SharingContext.ts';
import { whyNotWatchable } from './watchable.ts';

/** Leads to the page, as the people see it who have the link. */
export function ViewerRow({ status }: { status: ReviewStatus }) {
  const { project } = useSharing();
  const notes = threadsOf(useReviews(({ feed }) => feed)).length;
  const { access, held, takedown } = status;
  // A takedown's own address goes first; the status's address serves when there is none.
  const address = takedown?.url ?? status.url;
  const blocked = whyNotWatchable(status);
  // The `in` test keeps the guest view from being offered where the desktop bridge lacks the
  // method.
  const isGuest = access === 'public' && !held && !takedown && 'viewAsGuest' in desktop.review;

  async function viewAsGuest() {
    try {
      await desktop.review.viewAsGuest(project.path);
    } catch (failure) {
      noticeChannel('share').showNotice(failureSentence(failure, 'Couldn’t open the page. Try again.'), 'error');
    }
  }

  // With notes but no address the footer still shows, with the count alone.
  if (!address && notes === 0) return null;
  return (
    <footer className="-mx-3.5 mt-2 flex items-center border-t border-line px-1.5 pt-2 text-tool">
      {address &&
        (isGuest || blocked ? (
          <Button icon={<Icon name="eye" size={15} />} blocked={blocked} onClick={() => void viewAsGuest()}>
            {isGuest ? 'View as reviewer' : 'Open in browser'}
          </Button>
        ) : (
          <a href={address} target="_blank" rel="noopener noreferrer" className={buttonLook('plain', 'control')}>
            <Icon name="externalLink" size={15} /> Open in browser
          </a>
        ))}
      {notes > 0 && (
        <span className="ml-auto flex items-center gap-1.5 px-3 text-ink-2">
          <Icon name="comment" size={15} />
          {notes === 1 ? '1 note' : `${notes} notes`}
        </span>
      )}
    </footer>
  );
}
