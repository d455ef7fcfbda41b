import type { Folder } from '@vantora/studio-contracts/units.ts';
import { readLines } from '@vantora/system/process/readLines.ts';
import type { Child } from '@vantora/system/process/startChild.ts';

import { appliedRequestId } from '@vantora/agents/parsers/runFacts.ts';
import { createStreamHider, secretsOf } from './secrets.ts';
import { openTrace } from './traceWriter.ts';

/** The answer to the app's own question about Claude Code's settings holds all of the person's settings. */
export const isAppliedSettings = (line: string) =>
  line.includes(appliedRequestId) && /"type":\s*"control_response"/.test(line);

interface TracedChild {
  project: Folder;
  id: string;
  engine: string;
  bin: string;
  args: readonly string[];
  env: NodeJS.ProcessEnv;
}

/** For an agent that is asked one thing outside a run. Settles when it has ended and its trace is whole. */
export async function traceChild(child: Child, { project, env, ...start }: TracedChild): Promise<void> {
  const secrets = secretsOf(env);
  const hide = createStreamHider(() => secrets);
  const opening = openTrace(project, start.id, { secrets: () => secrets });
  const envKeys = Object.keys(env).toSorted();
  void opening.then((trace) => trace?.write({ k: 'start', at: Date.now(), ...start, cwd: project, envKeys }));
  const hear = (s: 'out' | 'err') => (text: string) => {
    if (!isAppliedSettings(text)) void opening.then((trace) => trace?.writeText({ k: 'line', s, text: hide(text) }));
  };
  readLines(child.stdout, hear('out'));
  if (child.stderr) readLines(child.stderr, hear('err'));
  const { code, signal } = await child.ended;
  await (await opening)?.close({ code, signal });
}
