import type { Epoch, Folder } from '../../units.ts';
import { call } from '../entry.ts';

/** What somebody has begun to write and not sent. Null: it was sent, or taken away. */
export interface KeptDraft {
  text: string | null;
  at: Epoch;
}

/** A browser writes its own storage down only some seconds later. */
export const draftsBridge = {
  /** `project`: null for what belongs to none, as on Home. */
  'drafts:keep': call<(name: string, project: Folder | null, draft: KeptDraft) => void>({ tab: true }),
  'drafts:read': call<(name: string, project: Folder | null) => KeptDraft | null>({ tab: true }),
};
