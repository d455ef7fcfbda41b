/*
 * Collects addresses and a role, then invites, with an update of the project first where an editor
 * needs it. A submit moves the typed text to the waiting addresses and takes one of two ways:
 * `people.invite` alone, or `people.inviteEach` as a step inside `updater.update`. Saved addresses
 * leave the waiting list one by one, so an empty list is what closes the form, and those left over
 * can be tried again.
 */
import { Button } from '@vantora/kit/controls/Button.tsx';
import type { ReviewStatus } from '@vantora/studio-contracts/sharing/reviewRecords.ts';
import { useStore } from 'zustand';
import { failureSentence, track } from '../../frame/reports.ts';
import { editOffer, roleRecords, roles } from '../accessWords.ts';
import { RoleMenu } from '../RoleMenu.tsx';
import { useShare, useSharing, useUpdater } from '../SharingContext.ts';
import type { People } from './createPeople.ts';
import { EmailChips } from './EmailChips.tsx';
import { queueEmails } from './queuedEmails.ts';

interface InviteFormProps {
  people: People;
  status: ReviewStatus;
  onClose: () => void;
}

export function InviteForm({ onClose, people, status }: InviteFormProps) {
  const { share, sharesFiles, sync, updater } = useSharing();
  const isBusy = useStore(people.store, (state) => state.isBusy);
  const role = useShare(({ inviteRole }) => inviteRole);
  const isUpdating = useUpdater().step !== null;
  const offer = editOffer(sharesFiles, status.entitlements);
  // Whoever may edit opens the project itself, which has to be there as it is now.
  const view = role === 'editor' ? sync?.view : undefined;
  // An editor invitation with `toSend` at 2 updates first; with 0, or for another role, it goes
  // out directly.
  const updatesFirst = view?.at === 'changes' && view.toSend > 0;
  // A conflict between the two sides bars the submit button, which also keeps Enter in the field
  // from submitting.
  const isHeld = view?.at === 'both';

  async function invite() {
    const queued = queueEmails(share);
    // One invalid address holds back the whole invitation, including those already waiting.
    if ('invalid' in queued) return people.fail(queued.invalid);
    if (queued.emails.length === 0) return;
    if (offer !== 'hidden') track(`share_role_set:${roleRecords[role]}:invite`);
    if (updatesFirst) {
      let refused: string | undefined;
      const outcome = await updater.update(async (signal) => {
        // `people.invite` would catch the failure itself, so `inviteEach` is called bare, and the
        // lock and the failure are handled here.
        const invited = share.lock.mutate(() => people.inviteEach(() => !signal.aborted));
        // The page itself is up to date.
        await invited.catch((failure: unknown) => (refused = failureSentence(failure)));
      });
      // This reads the list again and clears the failure in the store, so the refusal has to be
      // set after it.
      if (outcome === 'done') await people.run();
      if (refused) people.fail(refused, true);
    } else await people.invite();
    // Read afresh, since `queued` still holds the addresses from before the invitations.
    if (share.now().pendingEmails.length === 0) onClose();
  }

  return (
    <form
      className="grid gap-2 pt-1"
      onSubmit={(event) => {
        event.preventDefault();
        void invite();
      }}
      onKeyDown={(event) => {
        if (event.key !== 'Escape') return;
        // Keeps Escape from the handlers further up, so that it closes the form alone.
        event.stopPropagation();
        onClose();
      }}
    >
      <EmailChips disabled={isBusy} autoFocus />
      <span className="-ml-2 flex items-center gap-2">
        <RoleMenu
          label="Invitation role"
          align="start"
          role={role}
          offered={roles.filter((one) => one !== 'editor' || offer !== 'disabled')}
          disabled={isBusy}
          onPick={(picked) => share.set({ inviteRole: picked })}
        />
        <Button type="button" className="ml-auto" onClick={onClose}>
          Cancel
        </Button>
        <Button type="submit" kind="go" disabled={isBusy || isUpdating || isHeld}>
          {updatesFirst || isHeld ? 'Update & invite' : 'Invite'}
        </Button>
      </span>
      <p className="text-tool text-ink-3">
        They sign in with that email to open the link. No email is sent, so copy the link to them.
      </p>
    </form>
  );
}
