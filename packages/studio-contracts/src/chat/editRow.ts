import type { RequestTarget } from '../stage/requestTarget.ts';
import type { Shown } from '../stage/shown.ts';
import type { ProjectPath, Seconds } from '../units.ts';

/** One row above the chat's text box: something the person wants changed, shown or handed over with the request. */
export interface EditRow extends Shown {
  id: string;
  label: string;
  instruction: string;
  target: RequestTarget | null;
  wordless?: true;
  stroke?: { points: { t: Seconds; y: number }[]; rows: Record<string, unknown>[] };
  steer?: string;
  number?: number;
  note?: string;
  frame?: { doc: ProjectPath; number: number; title: string };
  file?: { path: ProjectPath; name: string; kind: string; durationSeconds?: Seconds; entries?: number };
  comment?: { threadId: string; number?: number; end?: Seconds; edited?: boolean };
  review?: { commentId: string; revision?: number; statusRevision?: number; framePath?: ProjectPath };
  words?: { action: 'cut' | 'restore' | 'fix' | 'add'; replacement?: string; layer?: string; footage?: string };
  suggested?: { why: string };
  /** Sent, and its job not yet known. */
  flight?: Record<string, unknown>;
}

export type SentRow = Omit<EditRow, 'id' | 'flight' | 'suggested'>;
