/*
 * Turns a failure on the way to a shared project into a reason word, a sentence for the person and
 * an offer of what to do next. Failures of the review service are sorted by status and reason,
 * others by their class; for work on the owner's project, the cloud's own cause is asked first.
 * The word then picks its entry from one table, and the last steps swap in a more fitting sentence
 * where there is one.
 */
import { Offline, SignedOut } from '@vantora/account/signedInRequest.ts';
import type { ShareOpening } from '@vantora/studio-contracts/bridge/areas/shareOpen.ts';
import { Refusal } from '@vantora/studio-contracts/refusal.ts';
import type { SyncRefusal } from '@vantora/sync/api/syncApiError.ts';
import { isAccessChanged } from '@vantora/sync/status/composeStatus.ts';
import { SyncTransferError } from '@vantora/sync/transfers/syncTransferError.ts';
import { ReviewFailed } from '../client/reviewFailed.ts';

type Offer = Extract<ShareOpening, { at: 'failed' }>['offers'];

const offline = "You're offline. Try again when you're back online.";
/**
 * Each word the functions below can return needs an entry, since the lookup assumes one exists. An
 * entry without a second item offers 'none'.
 */
const words: Record<string, [sentence: string, offers?: Offer]> = {
  update_required: ['This project needs a newer Vantora. Update Vantora, then open the link again.', 'update'],
  offline: [offline, 'try_again'],
  signed_out: ["You're signed out. Sign in, then open this project.", 'sign_in'],
  rate_limited: ['Zentrik is busy right now. Try again in a moment.', 'try_again'],
  members_only: ['Only members of its workspace can open this project. Ask its owner to invite you.'],
  not_editor: ['You can watch this project, but not copy it. Ask its owner to let you edit.'],
  feature_off: ["This workspace doesn't share the files of its projects yet."],
  not_allowed: ["This project isn't shared with you. Ask its owner to invite you."],
  version_gone: ['This version was removed. Ask for a new link.'],
  no_files: ['This version was shared without its files, so there is nothing to copy.'],
  gone: ['This link no longer leads anywhere. Ask for a new one.'],
  download: ['The download broke off. Try again.', 'try_again'],
  error: ["Couldn't open this project. Try again.", 'try_again'],
};

/** One word for why the service would not hand out a shared project. */
function reasonOf({ reason, status }: ReviewFailed): string {
  // The three named reasons pass through as their own words; any other 403 becomes 'not_allowed'.
  if (status === 403) return ['members_only', 'not_editor', 'feature_off'].includes(reason) ? reason : 'not_allowed';
  const known: Record<string, string> = {
    '426 desktop_update_required': 'update_required',
    '404 version_not_found': 'version_gone',
    '409 files_unavailable': 'no_files',
    0: 'offline',
    401: 'signed_out',
    429: 'rate_limited',
  };
  // The pair of status and reason is tried before the status alone. 426 with another reason
  // matches neither and ends as 'error', while 401 with 'cursor_expired' stops here as
  // 'signed_out'.
  const word = known[`${status} ${reason}`] ?? known[status];
  if (word) return word;
  // Comes before the status check below, so a 404 with 'cursor_expired' is a broken download that
  // can be tried again, not a dead link.
  if (reason === 'invalid_cursor' || reason === 'cursor_expired') return 'download';
  return status === 404 || status === 410 ? 'gone' : 'error';
}

function wordOf(failure: unknown): string {
  if (failure instanceof ReviewFailed) return reasonOf(failure);
  if (failure instanceof SignedOut) return 'signed_out';
  if (failure instanceof Offline) return 'offline';
  return failure instanceof SyncTransferError ? 'download' : 'error';
}

/** What comes from the cloud fails with a sentence for the person; the cause says why. */
function cloudWordOf(failure: unknown): string | undefined {
  // The kind is read from the cause when there is one, as with a Refusal wrapped around a cloud
  // error, and otherwise from the failure itself. Without a known kind the result is undefined and
  // `wordOf` decides.
  const { kind } = ((failure as Error).cause ?? failure) as { kind?: SyncRefusal | 'transient' };
  if (kind === 'offline' || kind === 'transient') return 'offline';
  if (kind === 'signed-out') return 'signed_out';
  return kind && isAccessChanged(kind as SyncRefusal) ? 'not_allowed' : undefined;
}

/** Of failures of the link, of a copy, and of working on the owner's project itself. */
export function explainOpening(failure: unknown, doing: 'read' | 'work' | 'copy', owner?: string | null) {
  // The cloud's kinds count only for 'work'; reading and copying go straight to `wordOf`.
  const reason = (doing === 'work' && cloudWordOf(failure)) || wordOf(failure);
  const [sentence, offers = 'none'] = words[reason]!;
  // For someone working on the project these four all mean that access was lost, so they share one
  // reason and one sentence, and offer another try even where the table offers nothing.
  if (doing === 'work' && ['gone', 'not_allowed', 'not_editor', 'members_only'].includes(reason)) {
    const whose = owner ? `${owner}'s project` : 'This project';
    const lost = `${whose} isn't shared with you for editing any more. The link may be off, or your access changed.`;
    return { reason: 'not_allowed', sentence: lost, offers: 'try_again' as const };
  }
  // A Refusal brings its own sentence, which replaces the table's only for these two general
  // words. An offline Refusal keeps the table's sentence, and lost access has returned above.
  if (failure instanceof Refusal && ['error', 'signed_out'].includes(reason))
    return { reason, sentence: failure.message, offers };
  // Only a plain 'error' while working names the owner, and only if the owner is known.
  const isOwners = doing === 'work' && reason === 'error' && owner;
  return { reason, sentence: isOwners ? `Couldn't open ${owner}'s project. Try again.` : sentence, offers };
}
