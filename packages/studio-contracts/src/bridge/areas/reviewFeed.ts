import type { ReviewFeed, ThreadResult } from '../../sharing/reviewFeed.ts';
import type { Folder, ProjectPath } from '../../units.ts';
import { call, event } from '../entry.ts';

export const reviewFeedBridge = {
  'reviewFeed:read': call<(project: Folder) => ReviewFeed>({ tab: true }),
  /** What reviewers say of the project that is shown. */
  'reviewFeed:changed': event<ReviewFeed>({ tab: true }),
  'reviewFeed:refresh': call<(project: Folder) => void>({ tab: true }),
  /** Answers a data address. */
  'reviewFeed:frame': call<(project: Folder, frame: ProjectPath) => string | null>({ tab: true }),
  'reviewFeed:decide': call<
    (project: Folder, commentId: string, as: 'dismiss' | 'reopen', expectedRevision: number) => ThreadResult
  >({ tab: true }),
  /** The same operation id is one reply, however often it is sent. */
  'reviewFeed:reply': call<(project: Folder, commentId: string, text: string, operationId: string) => ThreadResult>({
    tab: true,
  }),
};
