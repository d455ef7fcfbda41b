/*
 * Turns a version's summary into words about who sent it and when. `senderOf` sorts a version into
 * one of three kinds of sender by comparing its maker with the signed-in id, and `senderWords`
 * gives each kind a full set of phrases for different places in a sentence. `versionLine` joins
 * the sender and the relative time into one line. The id is passed in as `me`, so these functions
 * read no account state themselves.
 */
import type { AccountState } from '@vantora/studio-contracts/account/accountState.ts';
import type { VersionSender } from '@vantora/studio-contracts/sync/projectSync.ts';
import type { SnapshotSummary } from '@vantora/studio-contracts/sync/syncStatus.ts';
import { useAccount } from '../account/accountStore.ts';
import { relativeTime } from '../frame/relativeTime.ts';

/** The signed-in person, as versions name who made them. */
const idOf = ({ account }: { account: AccountState | null }) =>
  account?.state === 'signed-in' ? account.id : undefined;
export const useMe = (): string | undefined => useAccount(idOf);
/**
 * For code outside a component: the same id read once, with no subscription.
 */
export const meNow = (): string | undefined => idOf(useAccount.getState());

export function senderOf({ createdBy, createdByName }: SnapshotSummary, me: string | undefined): VersionSender {
  // Tested before the name, so a person's own version says "you" even though it carries their
  // name.
  if (createdBy === me) return { at: 'you' };
  // A missing or empty name makes the sender `someone`.
  return createdByName ? { at: 'named', name: createdByName } : { at: 'someone' };
}

/**
 * A final s in either case takes the bare apostrophe: "Ingrid" gives "Ingrid’s", "Jonas" gives
 * "Jonas’".
 */
export const possessive = (name: string): string => `${name}${/s$/i.test(name) ? '’' : '’s'}`;

interface SenderWords {
  /**
   * Undefined for `someone`, so a caller needs its own wording for that case, as `versionLine`
   * has.
   */
  who: string | undefined;
  /** Whose copy it is, on a card of its own. */
  copy: string;
  /** Inside a sentence. */
  version: string;
  newVersion: string;
  theirs: string;
  update: string;
}

export function senderWords(sender: VersionSender): SenderWords {
  if (sender.at === 'named') {
    const whose = possessive(sender.name);
    return {
      who: sender.name,
      copy: whose,
      version: `${whose} version`,
      newVersion: `${whose} new version`,
      theirs: whose,
      update: `${whose} update`,
    };
  }
  if (sender.at === 'you')
    return {
      who: 'You, on another computer',
      copy: 'Your other computer',
      version: 'the version from your other computer',
      newVersion: 'Your new version from another computer',
      theirs: 'the other computer’s',
      update: 'your update from another computer',
    };
  return {
    who: undefined,
    copy: 'In Zentrik',
    version: 'the version in Zentrik',
    newVersion: 'The new version in Zentrik',
    theirs: 'theirs',
    update: 'the update',
  };
}

/** When a version was sent: "12 min ago". Empty where its time cannot be read. */
export function sentAgo({ createdAt }: Pick<SnapshotSummary, 'createdAt'>): string {
  // `Date.parse` gives NaN for text that it cannot read; it does not throw.
  const time = Date.parse(createdAt);
  return Number.isNaN(time) ? '' : relativeTime(time);
}

/** "From Ingrid Holt, 12 min ago". */
export function versionLine(version: SnapshotSummary, me: string | undefined): string {
  const sender = senderOf(version, me);
  const from = { you: 'your other computer', someone: 'someone in this workspace', named: undefined }[sender.at];
  // Only a named sender has no `from` and falls back to `who`, the name itself. An empty time is
  // filtered out, so no comma is left hanging.
  return [`From ${from ?? senderWords(sender).who}`, sentAgo(version)].filter(Boolean).join(', ');
}
