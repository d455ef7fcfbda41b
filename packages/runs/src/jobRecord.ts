import type { AgentJob, JobFacts } from '@vantora/studio-contracts/runs/agentJob.ts';
import type { Ask } from '@vantora/studio-contracts/runs/question.ts';
import type { RunFacts } from '@vantora/agents/parsers/runFacts.ts';
import type { CustomEngine } from '@vantora/agents/customEngine.ts';
import { engineLabel } from '@vantora/agents/engines.ts';
import type { Epoch, Folder, Seconds } from '@vantora/studio-contracts/units.ts';
import type { StartWaits } from './usage/startClock.ts';

/** A turn of the conversation, handed as text to an agent that did not hear it. */
export interface EarlierTurn {
  engine: string;
  role: 'user' | 'assistant';
  text: string;
  time: Epoch;
  /** It came with the project: these words may be anybody's. */
  shipped?: true;
  /** The agent never took it up. */
  unheard?: true;
}

/** `offered`: on the agent's input, and it has not said yet whether it takes it. */
export type Told = 'offered' | 'told' | undefined;

/** The turn of an agent that runs now: a process of its own, or a turn of the project's chat process. */
interface LiveTurn {
  pid?: () => number | undefined;
  /** A line for the agent's input; false when it takes none any more. */
  write(message: object): boolean;
  /** Hands over a correction while the agent works. Answers whether the agent took it. */
  steer?: (text: string) => Promise<boolean>;
}

/** What a request brings along that no page is told. */
export interface InnerRequest {
  /** The app's own request, which nobody is shown. */
  hidden?: true;
  /** It waits for no other job, and belongs to no conversation. */
  apart?: true;
  /** In place of an agent. */
  work?: (job: JobRecord) => Promise<void>;
  /** The program of an agent that the person has added. */
  program?: CustomEngine;
  /** The prompt of a turn that carries on; the instruction's own otherwise. */
  prompt?: string;
  /** The agent's conversation in which it goes on. */
  resumeFrom?: string;
  editPaths?: string[];
  /** Commands that the person has allowed, one by one, to an agent that stops at each. */
  approved?: string[];
  /** For a follow-up that the app has queued: whether it still applies when its turn has come. */
  isCurrent?: () => boolean | Promise<boolean>;
  /** Where the playhead was at each correction. */
  steerPlayheads?: (Seconds | undefined)[];
  /** When the page sent it. */
  sentAt?: Epoch;
  /** Paragraphs that the app's concerns have for the agent, such as its brand kit. */
  notes?: readonly string[];
}

/** The agent at work, and what its process and its launcher have told. */
interface JobAgent {
  turn?: LiveTurn;
  /** Its last turn is over; only its changes are still being noted. It takes no more corrections. */
  isDone?: true;
  /** Tells the app's tools which run calls them. */
  toolsKey?: string;
  /** When it first asked for them. */
  toolsListedAt?: Epoch;
  /** When its first line came. */
  firstLineAt?: Epoch;
  /** What it has said of itself. */
  said?: RunFacts;
  /** What the launcher of a harness was told to switch on. */
  features?: string[];
  /** Why it may not use the computer. */
  computerOff?: string;
  /** A sentence, where the agent has not taken up the app's tools. */
  toolsOff?: string;
  /** Characters of its command line: systems refuse one that is too long. */
  commandSize?: number;
  /** The model that was asked for and could not be used. */
  refusal?: { asked: string; why: 'account' | 'old-cli' | 'other' };
}

/** What the main process keeps of a job for itself: a member for each concern, written by that concern alone. */
export interface OwnJob {
  request: InnerRequest;
  /** Aborted by a stop; its reason says whose. Everything that the run waits for hears it. */
  stopping: AbortController;
  /** Who asked for the stop, and how long it took until nothing of the agent was left. */
  stopped?: { by: string; at: Epoch; tookMs?: number; isForced?: boolean };
  agent: JobAgent;
  conversation: {
    /** The agent's session holds the request: it has answered something. */
    isHeld?: boolean;
    /** How far a conversation in a terminal was handed over with this request. */
    handoffRead?: { sessionId: string; until: Epoch; file?: { mtimeMs: number; size: number } };
    /** Skills that the person has named in it. */
    skillsNamed?: string[];
  };
  /** News of the app for the agent; and, by their places, what has become of these and of the public `steers`. */
  telling: { notes: string[]; steer: Told[]; note: Told[] };
  /** The first is shown; further ones wait until it is answered. */
  asks: Ask[];
  /** The piece of prose that the agent is at. `shown`: how much of `raw` the log holds. */
  prose?: { kind: 'text' | 'thinking'; at: Epoch; raw: string; shown: number };
  /** What the app or the model's gateway does for it now, each with the time until which that may take. */
  serving: Set<{ until: Epoch }>;
  startWaits: StartWaits;
  /** For each folder that it may change, the turn in that folder's history to which its steps belong. */
  turns: Map<Folder, string>;
  /** Lets the turn that works now go on in another project. */
  moveTo?: (project: Folder, chatStart: AgentJob['chatStart']) => Promise<void>;
  logged: {
    /** Its id in the project's log, when another project's job already had it. */
    id?: string;
    /** The project's folder at that time: some agents find a conversation by it. */
    ranIn?: Folder;
    /** The project's folder when the log was written last. The log of a copy names the original's. */
    writtenIn?: Folder;
    /** The app quit while it worked: it goes on when its project is opened again. */
    reopens?: boolean;
  };
}

/**
 * A job as the main process keeps it. Whatever is not public lies in `own`, and an `AgentJob` can have no such member:
 * a record that is sent to a page as it stands does not compile.
 */
export type JobRecord = JobFacts & { own: OwnJob };

export function newOwn(request: InnerRequest = {}): OwnJob {
  return {
    request,
    stopping: new AbortController(),
    agent: {},
    conversation: {},
    telling: { steer: [], note: [], notes: [] },
    asks: [],
    serving: new Set(),
    startWaits: {},
    turns: new Map(),
    logged: {},
  };
}

/** As the person calls the agent. */
export const agentName = ({ engine, own }: Pick<JobRecord, 'engine' | 'own'>): string =>
  own.request.program?.label ?? engineLabel(engine);

const isAppFile = (path: unknown) => /^\.(?:vantora|claude)\//.test(String(path));

/** What pages and outside programs may see: a copy that later changes of the job leave alone. */
export function publicJob({ own, ...job }: JobRecord, queuePlace?: number): AgentJob {
  const shown: AgentJob = { ...job, log: job.log.filter((entry) => entry.kind !== 'write' || !isAppFile(entry.path)) };
  if (job.changedFiles) shown.changedFiles = job.changedFiles.filter((path) => !isAppFile(path));
  if (job.historyFiles) shown.historyFiles = job.historyFiles.filter((path) => !isAppFile(path));
  const notices = [own.agent.computerOff, own.agent.toolsOff, job.notice].filter(Boolean);
  if (notices.length) shown.notice = notices.join(' · ');
  if (queuePlace) shown.queuePlace = queuePlace;
  const [ask] = own.asks;
  if (ask) shown.question = { id: String(ask.requestId), items: ask.items };
  return shown;
}
