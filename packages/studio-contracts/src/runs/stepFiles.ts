import type { Folder } from '../units.ts';

/**
 * How the `vantora` command of an agent's shell asks the app to work for it. They talk by files in a folder of the run,
 * since a sandboxed shell may have no network and may start no browser. Every file of a request bears its id.
 */
export const stepFiles = {
  /** `StepRequest`. Written by the command, taken by the app. */
  request: '.request.json',
  /** `StepAnswer`. Written whole by the app. */
  answer: '.answer.json',
  /** `StepQueue`, while the request waits. */
  queue: '.queue.json',
  /** What the work has printed so far. */
  progress: '.progress',
  /** Touched by the command as long as somebody waits for the answer. */
  alive: '.alive',
  /** Left in place of a request for which the disk had no room; the step's name stands before it. */
  noSpace: '.no-space',
} as const;

export const stepFolderVariable = 'VNA_STEP_FOLDER';
export const stepTokenVariable = 'VNA_STEP_TOKEN';

/** JSON by which a caller asks the command to note what it does. */
export const toolContextVariable = 'VNA_TOOL_CONTEXT';

/** The file that a tool context asks for events in; nothing for any other text. */
export function eventsFileOf(context = ''): string | undefined {
  try {
    const { version, capabilities } = JSON.parse(context) as {
      version: unknown;
      capabilities: { events: { transport: Record<string, unknown> } };
    };
    const { type, path } = capabilities.events.transport;
    return version === 1 && type === 'ndjson-file' && typeof path === 'string' && /^(\/|[a-z]:[\\/])/i.test(path)
      ? path
      : undefined;
  } catch {
    return undefined;
  }
}

/** What the app does for the command. All else the command does by itself. */
export const appSteps = [
  'check',
  'lint',
  'snapshot',
  'render',
  'capture',
  'history',
  'open',
  'transcribe',
  'media-tools',
  'moment-bundle',
  'gate',
  'media-treatment',
] as const;
export type AppStep = (typeof appSteps)[number];

export interface StepRequest {
  token: string;
  step: AppStep;
  /** As typed behind the step's name. */
  args: string[];
  cwd: Folder;
  /** The value of `toolContextVariable` in the agent's shell. */
  toolContext?: string;
}

export interface StepAnswer {
  stdout: string;
  stderr: string;
  /** The exit code; 1 where it is missing. */
  code: number;
  /** Lines for the file that `toolContext` names. */
  toolEvents?: string;
}

export interface StepQueue {
  behind: { step: string }[];
  /** Seconds after which the app gives up when nothing ahead begins. */
  start_wait_s?: number;
}

export const aliveEveryMs = 2000;
/** Without a sign for this long nobody waits any more. */
export const aliveForMs = 10_000;
