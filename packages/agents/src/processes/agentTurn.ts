import { readLines } from '@vantora/system/process/readLines.ts';
import { type Child, type ChildEnd, startChild } from '@vantora/system/process/startChild.ts';
import { noteError } from '@vantora/system/reports/noteError.ts';

import type { SpawnPlan } from './spawnPlan.ts';
import { createStderrReader } from './stderrText.ts';

/** A stopped agent may take this long to put its things in order. */
const stopGraceMs = 2000;

export interface Hear {
  line: (line: string) => void;
  stderr: (text: string) => void;
}

/** One turn of an agent at work. */
export interface AgentTurn {
  pid: Child['pid'];
  /** A line for the agent's input; false when it takes none any more. */
  write(message: object): boolean;
  /** Answers whether the agent took the correction; absent where it cannot be given one. */
  steer?: (text: string) => Promise<boolean>;
  /** Settles when the turn is over and nothing that it started is left. */
  ended: Promise<ChildEnd>;
}

export function startAgent(plan: SpawnPlan, hear: Hear): Child & { cleared: Promise<ChildEnd> } {
  const { program, args, cwd, env, release } = plan;
  let child: Child;
  try {
    child = startChild(program, args, { cwd, env, graceMs: stopGraceMs });
  } catch (failure) {
    void release();
    throw failure; // arguments that the system does not take
  }
  readLines(child.stdout, (line) => {
    if (line.trim()) hear.line(line);
  });
  const toText = createStderrReader();
  child.stderr?.on('data', (chunk: Buffer) => hear.stderr(toText(chunk)));
  const cleared = child.ended.then(async (end) => {
    // What the agent left running would go on changing the project. The turn waits for this, so it never fails.
    await child.end().catch((failure: unknown) => noteError(failure, 'agentEnd'));
    await release().catch((failure: unknown) => noteError(failure, 'agentRelease'));
    return end;
  });
  return Object.assign(child, { cleared });
}

/**
 * Ends an agent at the signal. One that `interrupt` reaches may end its turn by itself first; either way nothing of it
 * has more than the one grace.
 */
export function stopOn(signal: AbortSignal, child: Pick<Child, 'end'>, interrupt?: () => boolean) {
  let deadline: number | undefined;
  let timer: NodeJS.Timeout | undefined;
  const end = () => child.end(deadline === undefined ? stopGraceMs : Math.max(0, deadline - performance.now()));
  const stop = () => {
    deadline = performance.now() + stopGraceMs;
    if (interrupt?.()) timer = setTimeout(() => void end(), stopGraceMs);
    else void end();
  };
  if (signal.aborted) stop();
  else signal.addEventListener('abort', stop, { once: true });
  return {
    end,
    forget() {
      clearTimeout(timer);
      signal.removeEventListener('abort', stop);
    },
  };
}

export function writeLine({ stdin }: Pick<Child, 'stdin'>, message: object): boolean {
  if (!stdin.writable) return false;
  stdin.write(`${JSON.stringify(message)}\n`);
  return true;
}

/** An agent that is started for one turn, is given its whole input and ends by itself. */
export function startSingleTurn(plan: SpawnPlan, hear: Hear, signal: AbortSignal): AgentTurn {
  const child = startAgent(plan, hear);
  const stop = stopOn(signal, child);
  child.stdin.end(signal.aborted ? '' : plan.input);
  return { pid: child.pid, write: () => false, ended: child.cleared.finally(stop.forget) };
}
