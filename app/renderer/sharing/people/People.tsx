/*
 * Lists the invited people, opens the invite form below them and shows the last failure with a way
 * to try again. Rows and form get the same `people` object, so they share one busy flag and one
 * failure. The parent learns of the loaded grants and of the open form through callbacks.
 */
import { Button } from '@vantora/kit/controls/Button.tsx';
import { Icon } from '@vantora/kit/icons/Icon.tsx';
import type { ReviewGrant, ReviewStatus } from '@vantora/studio-contracts/sharing/reviewRecords.ts';
import { useEffect, useState } from 'react';
import { useStore } from 'zustand';
import { Note } from '../Note.tsx';
import { useShare, useSharing } from '../SharingContext.ts';
import { createPeople } from './createPeople.ts';
import { GrantRow } from './GrantRow.tsx';
import { InviteForm } from './InviteForm.tsx';

interface PeopleProps {
  status: ReviewStatus;
  /** Who can open the page by their address. */
  onLoaded: (invited: readonly ReviewGrant[]) => void;
  onInviting: (isInviting: boolean) => void;
}

/** Who was invited by their address, and the way to invite more. */
export function People({ onInviting, onLoaded, status }: PeopleProps) {
  const { share } = useSharing();
  // Made once per mount, so another project needs a fresh mount to get its own list.
  const [people] = useState(() => createPeople(share, status.projectId));
  // `follow` starts the first read and returns the abort, so what a `run` brings after unmounting
  // is dropped.
  useEffect(() => people.follow(), [people]);
  const { failure, grants, isBusy } = useStore(people.store);
  const isWaiting = useShare(({ pendingEmails }) => pendingEmails.length > 0);
  // Addresses left waiting from earlier open the form at once; this start value is not followed
  // later.
  const [isOpen, setOpen] = useState(isWaiting);
  useEffect(() => {
    // Nothing is reported before the first read. Revoked people stay in the list but are not
    // passed on.
    if (grants) onLoaded(grants.filter(({ revoked_at }) => !revoked_at));
  }, [grants, onLoaded]);
  useEffect(() => onInviting(isOpen), [isOpen, onInviting]);

  async function again(invites: boolean) {
    // Only a failed invitation is taken up again, with the addresses that still wait. After
    // another failure the list is read, but the change is not repeated.
    if (!invites) return people.run();
    await people.invite();
    if (share.now().pendingEmails.length === 0) setOpen(false);
  }

  return (
    <section aria-label="People" className="pt-1.5">
      {grants && grants.length > 0 && (
        <ul className="-mr-2 max-h-44 overflow-y-auto">
          {grants.map((grant) => (
            <GrantRow key={grant.id} grant={grant} people={people} status={status} />
          ))}
        </ul>
      )}
      {isOpen ? (
        <InviteForm people={people} status={status} onClose={() => setOpen(false)} />
      ) : (
        <Button icon={<Icon name="plus" size={15} />} onClick={() => setOpen(true)} className="-ml-2 text-ink-2">
          Invite by email
        </Button>
      )}
      {failure && (
        <div className="mt-2 grid gap-2">
          <Note tone="failed">
            <b className="font-strong">Couldn’t update access.</b> {failure.sentence}
          </Note>
          <div>
            <Button kind="line" size="tool" disabled={isBusy} onClick={() => void again(failure.invites)}>
              Try again
            </Button>
          </div>
        </div>
      )}
    </section>
  );
}
