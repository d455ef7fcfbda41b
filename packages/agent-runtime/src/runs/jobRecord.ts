import type { AgentJob } from '@vantora/studio-contracts/jobs/agentJob.ts';
import type { Ask } from '@vantora/studio-contracts/questions/question.ts';
import type { RunFailure } from '@vantora/studio-contracts/runs/runFailure.ts';
import type { CustomEngine } from '../agents/customEngine.ts';
import type { Epoch, Folder, Seconds } from '@vantora/studio-contracts/units.ts';

/** A turn of the conversation, handed as text to an agent that did not hear it. */
export interface EarlierTurn {
  engine: string;
  role: 'user' | 'assistant';
  text: string;
  time: Epoch;
}

/** The turn of an agent that runs now: a process of its own, or a turn of the project's chat process. */
interface LiveTurn {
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
  /** What the stop tells the person. */
  _stopFailure?: RunFailure;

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
  /** How many corrections the agent was offered: each reaches it once. */
  _steersOffered?: number;
  _steerPlayheads?: (Seconds | undefined)[];

  // Conversation
  _resumeFrom?: string;
  /** The agent's session holds the request: it has answered something. */
  _requestHeld?: boolean;

  // What the agent said
  /** The first is shown; further ones wait until it is answered. */
  _asks?: Ask[];
  _prose?: { kind: 'text' | 'thinking'; at: Epoch; raw: string };

  // Restored from the project's log
  /** The project's folder at that time: some agents find a conversation by it. */
  _ranIn?: Folder;
  /** Its id there, when another project's job already had it. */
  _logId?: string;
}

/** What pages and outside programs may see: a copy that later changes of the job leave alone. */
export function publicJob(job: JobRecord, queuePlace?: number): AgentJob {
  const shown = Object.fromEntries(
    Object.entries(job).filter(([name]) => !name.startsWith('_')),
  ) as unknown as AgentJob;
  shown.log = [...job.log];
  if (queuePlace) shown.queuePlace = queuePlace;
  const [ask] = job._asks ?? [];
  if (ask) shown.question = { id: String(ask.requestId), items: ask.items };
  return shown;
}
