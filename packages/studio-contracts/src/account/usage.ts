/** One thing that was paid from the plan. */
export interface UsageCharge {
  id: string;
  /** ISO time. */
  created_at: string;
  credits: number;
  /** The kind of work; "agent" for runs of agents. */
  family: string;
  model?: string | null;
  /** For a charge over several. */
  models?: string[];
  /** Of an agent's run. */
  requests?: number | null;
  /** Of the media that was made. */
  duration_s?: number | null;
  actor?: { id: string; display_name: string } | null;
}

export interface UsagePage {
  /** The moment that the whole listing shows; sent back with every further page. */
  as_of: string;
  /** ISO times; no end: until now. */
  window: { start: string; end: string | null };
  /** "workspace": what all its members have spent. */
  scope: string;
  /** Newest first. */
  items: UsageCharge[];
  /** Null on the last page. */
  next_cursor: string | null;
}

/** What the answer to a question about usage can fail with, word for word. */
export const usageOff = 'Usage history is off for this workspace.';
export const noBillingCycle = 'This workspace has no billing period.';
