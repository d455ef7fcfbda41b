import { readLines } from '@vantora/system/process/readLines.ts';
import { type Child, type ChildEnd, startChild } from '@vantora/system/process/startChild.ts';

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
  /** A line for the agent's input; false when it takes none any more. */
  write(message: object): boolean;
  /** Answers whether the agent took the correction; absent where it cannot be given one. */
  steer?: (text: string) => Promise<boolean>;
  toolsKey?: string;
  /** Settles when the turn is over and nothing that it started is left. */
  ended: Promise<ChildEnd>;
}

export function startAgent(plan: SpawnPlan, hear: Hear, signal?: AbortSignal): Child & { cleared: Promise<ChildEnd> } {
  const { program, args, cwd, env, release } = plan;
  let child: Child;
  try {
    child = startChild(program, args, { cwd, env, signal, graceMs: stopGraceMs });
  } catch (failure) {
    void release();
    throw failure; // stopped meanwhile
  }
  readLines(child.stdout, (line) => {
    if (line.trim()) hear.line(line);
  });
  const toText = createStderrReader();
  child.stderr?.on('data', (chunk: Buffer) => hear.stderr(toText(chunk)));
  const cleared = child.ended.then(async (end) => {
    await child.end(); // what the agent left running would go on changing the project
    await release();
    return end;
  });
  return Object.assign(child, { cleared });
}

export function writeLine({ stdin }: Pick<Child, 'stdin'>, message: object): boolean {
  if (!stdin.writable) return false;
  stdin.write(`${JSON.stringify(message)}\n`);
  return true;
}

/** An agent that is started for one turn, is given its whole input and ends by itself. */
export function startSingleTurn(plan: SpawnPlan, input: string, hear: Hear, signal: AbortSignal): AgentTurn {
  const child = startAgent(plan, hear, signal);
  child.stdin.end(input);
  return { write: () => false, ended: child.cleared, ...(plan.toolsKey && { toolsKey: plan.toolsKey }) };
}
