import { timeLimit } from '@vantora/studio-contracts/timeLimit.ts';
import { basename } from 'node:path';
import { UpdateFailure } from '../updateFailure.ts';

/** A tool of the system, asked during an install. Its answer is what it printed; nothing when it had none. */
export type RunTool = (file: string, args: readonly string[], signal: AbortSignal) => Promise<string | undefined>;

const answersWithinMs = 60_000;
/** For one question; each has its own. */
const toolLimit = () => timeLimit(answersWithinMs);

const known = ['codesign', 'gatekeeper'];

export class ToolSilent extends UpdateFailure {
  constructor(tool: string) {
    const detail = `silent_${known.find((name) => name === tool.toLowerCase()) ?? 'tool'}`;
    super('other', `refused: ${tool} did not answer in time; the installed app was not touched`, { detail });
  }
}

/** The tool's answer; nothing when the limit ends first, whatever the tool then does. */
async function within(run: RunTool, file: string, args: readonly string[], limit: AbortSignal) {
  if (limit.aborted) return undefined;
  const over = new Promise<undefined>((settle) =>
    limit.addEventListener('abort', () => settle(undefined), { once: true }),
  );
  return Promise.race([over, run(file, args, limit)]).catch((failure: unknown) => {
    if (limit.aborted) return undefined;
    throw failure;
  });
}

/** Asks once. An empty answer is one. */
export const timedRun =
  (run: RunTool, limit = toolLimit) =>
  async (file: string, args: readonly string[]): Promise<string> => {
    const answer = await within(run, file, args, limit());
    if (answer === undefined) throw new ToolSilent(basename(file));
    return answer;
  };

export interface TwiceParts {
  /** As people call it. */
  tool: string;
  run: RunTool;
  log: (line: string) => void;
  limit?: () => AbortSignal;
}

/** Some tools are busy with the first question for long, and then know the answer. */
export async function askTwice(
  { tool, run, log, limit = toolLimit }: TwiceParts,
  file: string,
  args: readonly string[],
): Promise<string> {
  for (const next of ['; asking again', '']) {
    const began = performance.now();
    const answer = await within(run, file, args, limit());
    if (answer) return answer;
    log(`install: ${tool} did not answer in ${((performance.now() - began) / 1000).toFixed(1)} s${next}`);
  }
  throw new ToolSilent(tool);
}
