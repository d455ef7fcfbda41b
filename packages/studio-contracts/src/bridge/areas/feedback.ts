/*
 * Types a piece of feedback and the messages that open, draft and send it.
 */
import type { Folder } from '../../units.ts';
import { call, event } from '../entry.ts';

export interface Feedback {
  text: string;
  /** -1: bad, 1: good. */
  sentiment?: number;
  sync_context?: string;
  project: Folder | null;
  /** Send the project's run traces along. */
  attach?: boolean;
  files?: string[];
  entry_point?: string;
  zibbo_ask?: { moment: string; reason?: string };
}

/**
 * Sending reports its outcome in `sent`, so an answer alone does not mean that the feedback went
 * out; `reason` and `leftOut` may be missing.
 */
export const feedbackBridge = {
  /** From the menu. */
  'feedback:open': event<void>(),
  'feedback:draft': call<(about: { text: string; screen: string }) => string | null>({ tab: true }),
  'feedback:send': call<(feedback: Feedback) => { sent: boolean; id?: string; leftOut?: string[]; reason?: string }>({
    tab: true,
  }),
};
