import { eventsFileOf, type StepAnswer, toolContextVariable } from '@vantora/studio-contracts/runs/stepFiles.ts';
import { unlessMissing } from '@vantora/system/files/retryWhileBusy.ts';
import { mkdtemp, readFile, rm, stat } from 'node:fs/promises';
import { tmpdir } from 'node:os';
import { join } from 'node:path';

const mostBytes = 16 << 20;

/**
 * An agent may ask the tool to note what it does in a file. The app never writes where an agent says: the tool gets a file
 * of the app's, and the agent's own command brings the events where they were asked for.
 */
export async function withToolEvents(
  context: string | undefined,
  signal: AbortSignal,
  run: (env: NodeJS.ProcessEnv) => Promise<StepAnswer>,
): Promise<StepAnswer> {
  signal.throwIfAborted();
  if (!eventsFileOf(context)) return run({ [toolContextVariable]: '' });
  const folder = await mkdtemp(join(tmpdir(), 'step-events-'));
  try {
    const path = join(folder, 'events.ndjson');
    const own = { version: 1, capabilities: { events: { transport: { type: 'ndjson-file', path } } } };
    const answer = await run({ [toolContextVariable]: JSON.stringify(own) });
    const size = (await unlessMissing(stat(path)))?.size;
    if (size === undefined) return answer;
    if (size <= mostBytes) return { ...answer, toolEvents: await readFile(path, 'utf8') };
    return {
      ...answer,
      stderr: `${answer.stderr.trimEnd()}\nTool events exceeded 16 MiB and were not returned.\n`.trimStart(),
    };
  } finally {
    await rm(folder, { recursive: true, force: true });
  }
}
