/*
 * Turns failures of sharing, of adding a version and of moving a link into sentences for the user.
 * A refusal brings its own sentence, a failed request is judged by its reason and status, and
 * anything else gets the fallback of the caller. The wording for moves builds on the one for
 * sharing: it passes on failures that are no moves, and words the cause of a move that failed for
 * a reason it does not know.
 */
import { Refusal } from '@vantora/studio-contracts/refusal.ts';
import { ReviewFailed } from './reviewFailed.ts';

const unreachable = "Couldn't reach Zentrik. Check your connection and try again.";
/**
 * What follows the mark is a name to show: "other_backend:dev" gives "dev".
 */
const siteMark = 'other_backend:';
const accountMark = 'other_account:';

const shareReasons: Record<string, string> = {
  access_mode_not_allowed: "This workspace doesn't allow that kind of link. Choose another one.",
  editor_needs_team: 'Only people of the workspace can edit by a link. Invite others by email.',
  grant_not_found: 'This invitation is gone. The list shows who is invited now.',
  grant_revision_conflict: 'This invitation was changed elsewhere. Check the list, then try again.',
  malformed_review_page: "This review page has no address that Vantora can open. Open it from Zentrik's site.",
  no_access: "This account can't open this project's review. Switch to the account that shared it.",
  not_shared: "This project isn't shared for review. Create a link first.",
  review_entitlement_unavailable: "Couldn't check how this workspace shares. Try again.",
  review_project_changed: "This project's review link changed meanwhile. Open Share again.",
  review_project_removed: 'This review project was removed. Share again to make a new link.',
  review_public_consent_required: 'Links of this workspace open for anyone who has them. Choose that, then share.',
  storyboard_invalid: "The synced storyboard isn't complete. Sync the project, then share it again.",
  storyboard_workspace_mismatch: 'The storyboard is synced to another workspace. Share it there, or export an MP4.',
};

/**
 * An entry is a function where its sentence needs a figure from the failure's details: a `most` of
 * "4 hours" gives "This video is longer than 4 hours."
 */
const versionReasons: Record<string, string | ((failure: ReviewFailed) => string)> = {
  content_rejected: 'This video was not put on the page, because it goes against the content guidelines.',
  export_blocked: "New versions can't be added to this review page.",
  export_too_large: ({ details }) =>
    `This video is larger than ${String(details?.most)}. Export it smaller, then add it.`,
  export_too_long: ({ details }) =>
    `This video is longer than ${String(details?.most)}. Shorten it, then export it again.`,
  login_required: 'Your sign-in has expired. Sign in again, then add the version.',
  not_shared: 'Share the project first, then add a version.',
  processing_failed: "Vantora couldn't process this video. Export it again, then try again.",
  review_project_removed: 'This review project was removed. Share again to make a new link.',
  snapshot_mismatch: "The project's files changed while the version was made. Sync the project, then try again.",
  storage_refused: "The video couldn't be stored. Try again in a moment.",
  upload_expired: 'The upload took too long. Try again.',
};

/** Of a reason that names the account that the review belongs to. */
export const ownerIn = (reason: string): string | undefined =>
  reason.startsWith(accountMark) ? reason.slice(accountMark.length) : undefined;

export function shareFailureText(failure: unknown, fallback = "Couldn't share this project. Try again."): string {
  if (failure instanceof Refusal) return failure.message;
  if (!(failure instanceof ReviewFailed)) return fallback;
  const { reason, status } = failure;
  // Status 0 and 401 are settled before the reason is looked at, so a reason that comes with them
  // does not change the sentence.
  if (status === 0) return unreachable;
  if (status === 401) return 'Your sign-in has expired. Sign in again, then share.';
  if (reason.startsWith(siteMark)) {
    const site = reason.slice(siteMark.length);
    return `This review was shared on ${site}. Switch to ${site} to open it, or share again here.`;
  }
  const owner = ownerIn(reason);
  // A reason without the mark, or with nothing after it, goes on to the table.
  if (owner) return `This review belongs to ${owner}. Switch to that account to manage it.`;
  if (shareReasons[reason]) return shareReasons[reason];
  // Comes after the table, so that a 403 with a known reason keeps its more exact sentence.
  if (status === 403) return "This account can't share this project for review yet.";
  return status === 429 || status === 503 ? 'Sharing is busy right now. Try again in a moment.' : fallback;
}

export function versionFailureText(failure: unknown, fallback = "Couldn't add this version. Try again."): string {
  if (failure instanceof Refusal) return failure.message;
  if (!(failure instanceof ReviewFailed)) return fallback;
  // Here the reason goes before the status, the other way round than for sharing: a known reason
  // is told in its own words even with status 0 or 401.
  const own = versionReasons[failure.reason];
  if (own) return typeof own === 'string' ? own : own(failure);
  if (failure.status === 0) return unreachable;
  if (failure.status === 401) return 'Your sign-in has expired. Sign in again, then add the version.';
  // A failure with status 200 means that an answer came but could not be used, so trying the same
  // again is not what the user is told to do.
  return failure.status === 200 ? "Vantora couldn't process this video. Export it again, then try again." : fallback;
}

interface MoveFacts {
  /** The workspace that the link goes to, and the one it is in. */
  space?: string | undefined;
  from?: string | undefined;
  /** What went wrong with the upload. */
  sentence?: string | undefined;
}

/** A review link could not be taken to another workspace. The old one works as before. */
export class SpaceMoveFailed extends ReviewFailed {
  readonly move: MoveFacts;

  /**
   * The status is 409 for every failed move, so the reason tells them apart. The facts are copied
   * into the details and also kept in `move` with their types, and the cause stays at hand for the
   * wording.
   */
  constructor(reason: string, move: MoveFacts, cause?: unknown) {
    super(409, reason, { cause, details: { ...move } });
    this.move = move;
  }
}

const stillWorks = 'The old link still works.';

export function moveFailureText(failure: unknown, fallback?: string): string {
  if (!(failure instanceof SpaceMoveFailed)) return shareFailureText(failure, fallback);
  // The defaults keep a sentence whole when a name is not known: "You can't share to that space
  // with this account."
  const { from = 'its space', sentence, space = 'that space' } = failure.move;
  switch (failure.reason) {
    case 'space_forbidden':
      return `You can't share to ${space} with this account.`;
    case 'project_bound_to_other_owner':
      return `Someone else already shares this project in ${space}.`;
    case 'export_first':
      return `Export an MP4 of the project as it is now, then share it to ${space}.`;
    case 'old_link_on':
      return 'Couldn’t move the link. Your current link still works.';
    case 'same_project':
      return `Vantora kept this link in ${from} instead of moving it to ${space}. ${stillWorks}`;
    case 'version_running':
      return "A version is still going up. Change the space once it's on the page.";
    default:
      // The sentence about the upload comes first, else the cause is worded as a failure of
      // sharing. A cause with status 0 is told as the lost connection, followed by the assurance
      // about the old link; without a cause the fallback stands in its place.
      return `${sentence ?? shareFailureText(failure.cause, fallback)} ${stillWorks}`;
  }
}
