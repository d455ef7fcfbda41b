import type { Attachment } from '../chat/attachment.ts';
import type { QuestionItem } from './question.ts';
import type { RunFailure } from './runFailure.ts';
import type { RequestTarget } from '../stage/requestTarget.ts';
import type { Epoch, Folder, ProjectPath, Seconds } from '../units.ts';
import type { LogEntry } from './logEntry.ts';
import type { MotionCard } from './motionCard.ts';
import type { RequestDetails } from './requestDetails.ts';

/** Read it through `jobState` alone. */
export type JobStatus = 'waiting' | 'queued' | 'running' | 'awaiting-permission' | 'done' | 'failed' | 'cancelled';

/** What everybody may know of a request that was handed to an agent. */
export interface JobFacts extends RequestDetails {
  id: string;
  kind: 'run' | 'comment' | 'mcp' | 'onboarding';
  status: JobStatus;
  projectPath: Folder;
  engine: string;
  instruction: string;
  target: RequestTarget | null;
  /** One job of a lane runs at a time. */
  lane: string;
  /** From 1, while queued. */
  queuePlace?: number;
  /** The outside program that asked. */
  from?: string;
  trigger?: 'notice';
  /** From 1, in its project's chat. */
  number?: number;

  /** Absent: the project's first chat. */
  chatStart?: { id: string; at: Epoch; forkOf?: string | null };
  chatTurn?: boolean;
  /** The job this one carries on. */
  continues?: string;
  /** What sending it again names as `retryOf`. */
  resend?: string;

  /** When it was made, first run, last heard of, and ended. */
  startedAt: Epoch;
  ranAt?: Epoch;
  heardAt?: Epoch;
  endedAt?: Epoch;
  /** Milliseconds the computer slept during the run. */
  asleepMs?: number;
  firstFrameAt?: Epoch;
  runId?: string;

  /** One line of what the agent does now, at most 80 characters; may be empty. */
  activity: string;
  message?: string;
  failure?: RunFailure;
  /** A usage limit holds the request back: it goes again by itself at this time. */
  heldUntil?: Epoch;
  /** Another program has the project open, and the run waits for it. `closable`: a preview that the app can close. */
  heldBy?: { name: string; closable: boolean };
  /** Its writes cannot be heard, so it counts as writing. */
  holdsTimeline?: true;
  notice?: string;
  accessNote?: string;
  closingNote?: string;
  log: LogEntry[];
  steps: Record<string, unknown>[];
  context?: { tokens?: number; window?: number };
  sessionId?: string;
  /** A digest of the standing instructions that its conversation holds. */
  rules?: string;
  /** The project in which it was asked for, where its agent has opened another one and gone on there. */
  movedFrom?: Folder;
  /** How many of `steers` the agent has been given. */
  steersDelivered?: number;
  /** For each of those, how long the log was when the agent read it; nothing for one that went with the request. */
  steerPlaces?: Record<number, number>;
  /** The job that took the corrections over. */
  steersCarriedBy?: string;

  question?: { id: string; items: QuestionItem[] };
  /** `parts`: the answer in its parts, which jobs of earlier versions lack. `after`: how many messages the agent had sent. */
  asked?: { label: string; answer: string; parts?: string[]; after: number }[];
  expiredQuestion?: { items: QuestionItem[] };
  asyncQuestion?: { items: QuestionItem[] };
  permission?: { tool: string };

  messages?: { text?: string; attachments?: Attachment[] }[];
  motion?: MotionCard;
  plan?: JobPlan;
  chatOffer?: { title: string; brief: string; opened?: { chatId: string }; ran?: boolean };

  access?: 'auto' | 'full';
  /** What the engine was really started with. */
  resolvedChoice?: { model?: string; effort?: string };
  computerRefusals?: number;
  retried?: boolean;
  refusedPick?: string;
  fastRefused?: boolean;

  /** Absent: the run cannot tell. */
  changedFiles?: ProjectPath[];
  historyFiles?: ProjectPath[];
  unpinned?: ProjectPath[];
  lineCounts?: Record<ProjectPath, LineCount>;
  fileEdits?: Record<ProjectPath, FileEdit[]>;
  referenceChanges?: { dir: Folder; entryId: string; files: string[]; undone?: boolean }[];
  historyEntryId?: string;
  /** Other jobs in the same history entry. */
  historyPeers?: string[];
  undoEntryId?: string;
  partlyUndone?: boolean;

  check?: JobCheck;
  /** The run made the project's video. */
  video?: boolean;
  picks?: { id: string; took: string }[];
  pluginOffer?: { id: string; triedBy?: string };
  pluginOpened?: Record<string, unknown>;
  pluginKept?: boolean;
  reviewResults?: Record<string, Record<string, unknown>>;
  reviewCompletions?: Record<string, 'resolved' | 'superseded'>;

  dismissed?: boolean;
  /** Ran on another computer: never undone, resumed or sent again here. */
  shipped?: boolean;
  /** The app quit while it ran. */
  cutOff?: boolean;
}

/** The public form of a job. Pages and outside programs see this and nothing else. */
export interface AgentJob extends JobFacts {
  /** Under this name the main process keeps what is its own alone: its records are no `AgentJob`. */
  own?: never;
}

/** The whole job with every change. Pages replace theirs by `id`, the pending card by `clientId`. */
export interface JobEvent {
  type: 'job';
  job: AgentJob;
}

export interface JobPlan {
  title: string;
  projects: { name: string; brief: string }[];
  /** Each begins as a copy of the project in which it was proposed. */
  copy?: true;
  started?: { name: string; projectPath: Folder; jobId: string }[];
}

export interface LineCount {
  added?: number;
  removed?: number;
  peek?: { sign: string; text: string }[];
}

export interface FileEdit {
  kind: string;
  props?: string[];
  name: { id?: string; vna?: string };
  from?: unknown;
  to?: unknown;
}

export interface JobCheck {
  state: 'checking' | 'unchecked' | 'checked';
  why?: 'blocked' | 'timed-out';
  cause?: string;
  problems?: { message: string; where?: string; at?: Seconds }[];
}
