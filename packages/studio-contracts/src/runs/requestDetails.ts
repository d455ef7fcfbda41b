import type { Attachment } from '../chat/attachment.ts';
import type { SentRow } from '../chat/editRow.ts';
import type { RequestTarget } from '../stage/requestTarget.ts';
import type { Shown } from '../stage/shown.ts';
import type { ProjectPath, Seconds } from '../units.ts';

/** What a request carries beside its instruction: the same in the call, on the page's pending card and in the job. */
export interface RequestDetails extends Shown {
  /** The person's own words where the instruction was rewritten from them; may be empty. */
  ask?: string;
  attachments?: Attachment[];
  model?: string;
  effort?: string;
  fast?: true;
  scene?: string;
  playhead?: Seconds;
  /** Two or more; a single gesture lies in the request itself. */
  gestures?: (Shown & { label: string; target: RequestTarget | null; number?: number })[];
  sent?: { rows: SentRow[]; words: string };
  /** Comments of the project that it is about: each follows what becomes of the request. */
  threadIds?: string[];
  /** Corrections sent while the job waited or ran, oldest first. */
  steers?: string[];
  /** Null: the person chose to use no kit. */
  brandKit?: string | null;
  abilities?: string[];
  formatSkill?: string;
  plugin?: string;
  noGeneration?: true;
  shownOn?: 'card';
  fresh?: true;
  signInRetried?: true;

  /** Ids of other jobs. */
  behind?: string;
  takesPlaceOf?: string;
  retryOf?: string;
  motionFrom?: string;
  recipeOf?: string;
  approves?: string;
  replaces?: string[];

  /** The page's id of the request, by which its pending card meets the job. */
  clientId?: string;
  zibboRequestId?: string;
  inspirationCount?: number;
  transitionAsk?: true;
  cutsCount?: number;
  cutsSlots?: string;
  momentIds?: string[];
  pillKinds?: string[];
  sentFrom?: string;
  commentRetry?: Record<string, unknown>;
  reviewFrame?: ProjectPath;
  /** The reviewers' comments that it settles, each as it stood when the request was sent. */
  reviewCompletion?: { projectId: string; comments: Record<string, { statusRevision: number; revision: number }> };
}
