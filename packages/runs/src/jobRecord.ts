import type { AgentJob } from '@vantora/studio-contracts/runs/agentJob.ts';
import type { Ask } from '@vantora/studio-contracts/runs/question.ts';
import type { RunFacts } from '@vantora/agents/parsers/runFacts.ts';
import type { CustomEngine } from '@vantora/agents/customEngine.ts';
import type { Epoch, Folder, Seconds } from '@vantora/studio-contracts/units.ts';
import type { StartWaits } from './usage/startClock.ts';

/** A turn of the conversation, handed as text to an agent that did not hear it. */
export interface EarlierTurn {
  engine: string;
  role: 'user' | 'assistant';
  text: string;
  time: Epoch;
}

/** By their places. `offered`: on the agent's input, and it has not said yet whether it takes it. */
export type Telling = Record<'steer' | 'note', ('offered' | 'told' | undefined)[]>;

/** The turn of an agent that runs now: a process of its own, or a turn of the project's chat process. */
interface LiveTurn {
  pid?: () => number | undefined;
  /** A line for the agent's input; false when it takes none any more. */
  write(message: object): boolean;
  /** Hands over a correction while the agent works. Answers whether the agent took it. */
  steer?: (text: string) => Promise<boolean>;
}

/**
 * A job as the main process keeps it. Fields that begin with "_" never leave it; each is written by one module alone.
 */
export interface JobRecord extends AgentJob {
  /** Aborted by a stop; its reason says whose. Everything that the run waits for hears it. */
  _stop: AbortController;
  _stoppedBy?: string;
  /** When the stop was asked for, and how long it took until nothing of the agent was left. */
  _stopAt?: Epoch;
  _stopMs?: number;
  /** The agent did not end when it was asked to. */
  _forced?: boolean;
  /** The app quit while it worked: it goes on when its project is opened again. */
  _cutOff?: boolean;
  /** The app's own request, which nobody is shown. */
  _hidden?: true;
  /** For a follow-up that the app has queued: whether it still applies when its turn has come. */
  _noticeCurrent?: () => boolean | Promise<boolean>;
  /** Commands that the person has allowed, one by one, to an agent that stops at each. */
  _approved?: string[];

  // Runner
  _turn?: LiveTurn;
  /** By which the app's tools know the agent that works on it. */
  _toolsKey?: string;
  /** The prompt of a turn that carries on; the instruction's own otherwise. */
  _prompt?: string;
  _editPaths?: string[];
  /** The program of an agent that the person has added. */
  _program?: CustomEngine;
  /** Its last turn is over; only its changes are still being noted. It takes no more corrections. */
  _answered?: boolean;
  _steerPlayheads?: (Seconds | undefined)[];
  /** News of the app for the agent. */
  _notes?: string[];
  /** What has become of each correction and each note. */
  _telling?: Telling;
  /** What the agent has said of itself. */
  _said?: RunFacts;
  /** What the launcher of a harness was told to switch on. */
  _features?: string[];
  _apart?: true;
  _work?: (job: JobRecord) => Promise<void>;
  /** The model that was asked for and could not be used. */
  _refusal?: { asked: string; why: 'account' | 'old-cli' | 'other' };
  /** When its first line came. */
  _firstLineAt?: Epoch;
  /** When its agent first asked for the app's tools. */
  _toolsListedAt?: Epoch;
  /** What the app or the model's gateway does for it now, each with the time until which that may take. */
  _servedUntil?: Set<{ until: Epoch }>;
  /** Why its agent may not use the computer. */
  _computerOff?: string;
  /** That its agent has not taken up the app's tools. */
  _toolsOff?: string;
  /** Characters of its command line: systems refuse one that is too long. */
  _commandSize?: number;
  /** Lets the turn that works now go on in another project. */
  _moveTo?: (project: Folder, chatStart: AgentJob['chatStart']) => Promise<void>;

  // Conversation
  _resumeFrom?: string;
  /** The agent's session holds the request: it has answered something. */
  _requestHeld?: boolean;
  /** How far a conversation in a terminal was handed over with this request. */
  _handoffRead?: { sessionId: string; until: Epoch; file?: { mtimeMs: number; size: number } };
  /** Skills that the person has named in it. */
  _skillsUsed?: string[];

  // For its figures
  /** When the page sent it. */
  _sentAt?: Epoch;
  _startWaits?: StartWaits;

  // What the agent said
  /** The first is shown; further ones wait until it is answered. */
  _asks?: Ask[];
  /** `shown`: how much of `raw` the log holds. */
  _prose?: { kind: 'text' | 'thinking'; at: Epoch; raw: string; shown: number };

  // Restored from the project's log
  /** The project's folder at that time: some agents find a conversation by it. */
  _ranIn?: Folder;
  /** Its id there, when another project's job already had it. */
  _logId?: string;
}

const isAppFile = (path: unknown) => /^\.(?:vantora|claude)\//.test(String(path));

/** What pages and outside programs may see: a copy that later changes of the job leave alone. */
export function publicJob(job: JobRecord, queuePlace?: number): AgentJob {
  const shown = Object.fromEntries(
    Object.entries(job).filter(([name]) => !name.startsWith('_')),
  ) as unknown as AgentJob;
  shown.log = job.log.filter((entry) => entry.kind !== 'write' || !isAppFile(entry.path));
  if (job.changedFiles) shown.changedFiles = job.changedFiles.filter((path) => !isAppFile(path));
  if (job.historyFiles) shown.historyFiles = job.historyFiles.filter((path) => !isAppFile(path));
  const notices = [job._computerOff, job._toolsOff, job.notice].filter(Boolean);
  if (notices.length) shown.notice = notices.join(' · ');
  if (queuePlace) shown.queuePlace = queuePlace;
  const [ask] = job._asks ?? [];
  if (ask) shown.question = { id: String(ask.requestId), items: ask.items };
  return shown;
}
