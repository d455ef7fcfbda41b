import type { Attachment } from '../../chat/attachment.ts';
import type { CommentAnchor, CommentStatus, CommentThread } from '../../comments/commentThread.ts';
import type { RequestDetails } from '../../runs/requestDetails.ts';
import type { Folder, ProjectPath } from '../../units.ts';
import { call, event } from '../entry.ts';

export interface NewComment {
  /** The new thread's, where the page names it: posted a second time, it is still one comment. */
  id?: string;
  anchor: CommentAnchor;
  body: string;
  images?: ProjectPath[];
  elementText?: string | null;
  tools?: string[];
  /** Kept until the person sends it. */
  staged?: boolean;
  /** A thread's id. */
  replyTo?: string;
  engine?: string;
  model?: string;
  effort?: string;
}

export interface SentComments extends Pick<
  RequestDetails,
  'model' | 'effort' | 'behind' | 'brandKit' | 'abilities' | 'sent' | 'takesPlaceOf'
> {
  threadIds: string[];
  instruction: string;
  notes?: Record<string, string>;
  attachments?: Attachment[];
  engine?: string;
  /** Some of their pictures have drawings on them. */
  drawn?: boolean;
  /** Names a send that was not taken, to send it once more. */
  batch?: string;
}

export const commentsBridge = {
  'comments:list': call<
    (project: Folder) => { ok: boolean; threads: CommentThread[]; notices: string[]; unsent: string[] }
  >({ tab: true }),
  'comments:changed': event<{ projectPath: Folder }>({ tab: true }),
  'comments:number': call<(project: Folder) => number>({ tab: true }),
  'comments:post': call<
    (project: Folder, comment: NewComment) => { threadId: string; number?: number; jobId?: string }
  >({ tab: true }),
  'comments:send': call<(project: Folder, comments: SentComments) => { jobId: string }>({ tab: true }),
  'comments:edit': call<(project: Folder, threadId: string, body: string, tools?: string[]) => CommentThread>({
    tab: true,
  }),
  'comments:setStatus': call<(project: Folder, threadId: string, status: CommentStatus) => CommentThread>({
    tab: true,
  }),
  'comments:reopen': call<(project: Folder, threadId: string, options?: { staged?: boolean }) => boolean>({
    tab: true,
  }),
};
