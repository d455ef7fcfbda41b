import type { Epoch } from '../units.ts';

/** The chats of one project. The first one has no start. */
export interface ChatState {
  starts: { id: string; at: Epoch; forkOf?: string | null; title?: string }[];
  /** Null: the first chat. */
  current: string | null;
}
