import type { Folder } from '../../units.ts';
import { call, event } from '../entry.ts';

export const reviewFeedBridge = {
  'reviewFeed:decide': call<
    (project: Folder, commentId: string, choice: 'dismiss' | 'reopen', expectedRevision: unknown) => unknown
  >({ tab: true }),
  'reviewFeed:frame': call<(project: Folder, framePath: string) => unknown>({ tab: true }),
  'reviewFeed:changed': event<unknown>({ tab: true }),
  'reviewFeed:read': call<
    (project: Folder) => {
      state: unknown;
      comments: unknown;
      latestVersionId: string;
      reviewUrl: unknown;
      syncedAt: unknown;
      canComment: unknown;
      boardChangedSince: unknown;
    }
  >({ tab: true }),
  'reviewFeed:refresh': call<(project: Folder) => void>({ tab: true }),
  'reviewFeed:reply': call<(project: Folder, commentId: string, text: string, operationId: string) => unknown>({
    tab: true,
  }),
};
