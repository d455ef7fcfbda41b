import type {
  AccessMode,
  GrantOperation,
  ReviewDestination,
  ReviewRole,
  ReviewStatus,
} from '@vantora/studio-contracts/sharing/reviewRecords.ts';

export type RenderPlace = 'mac' | 'cloud';

/** What the panel of one project knows of its share page, and what the person has begun there. */
export interface ShareState {
  isOpen: boolean;
  /** Null while the project has no page, and before that is known. */
  status: ReviewStatus | null;
  /** Where a first link would go. */
  destination: ReviewDestination | null;
  /** Why the last call for the project failed, in a word of the service. */
  issue: { reason: string } | null;
  /** The page belongs to another account. */
  refusal: { owner: string | null } | null;
  failure: string | null;
  running: 'checking' | 'changing' | 'linking' | null;
  /** Where the page's next video is rendered. */
  renderPlace: RenderPlace;
  /** The address that was copied last. */
  copied: string | null;
  /** The address that was copied turned out to be another one. */
  copyWarning: string | null;

  // What the person has begun, kept while the project is open
  pendingEmails: string[];
  emailDraft: string;
  /** Null: the usual one. */
  initialAudience: AccessMode | null;
  inviteRole: ReviewRole;
}

/** By review project, address and role: a repeated invitation is sent as the same one. */
export type GrantOperations = Map<string, GrantOperation>;

export const REMOVED = 'review_project_removed';
