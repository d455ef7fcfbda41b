/*
 * Opens the project before anything is read from it, then puts a job's agent fields together from
 * what was asked, the first run in the project's list, the stored choice and the current chat.
 */
import { pickEngine } from '@vantora/agent-runtime/agents/checks/engineList.ts';
import type { NewJob } from '@vantora/agent-runtime/runs/jobTable.ts';
import { readRequestDetails } from '@vantora/agent-runtime/runs/readRequest.ts';
import type { Folder } from '@vantora/studio-contracts/units.ts';
import type { AgentService } from './agentService.ts';

type Run = Pick<NewJob, 'engine' | 'chatStart' | 'program' | 'model' | 'effort' | 'fast'>;

/** The agent of a request that another part of the app makes: the asked one, else the project's last, else the usual. */
export async function resolveRun(
  { chatStore, choice, engines, open, table }: AgentService,
  project: Folder,
  { engine, ...asked }: Partial<Record<'engine' | 'model' | 'effort', string>> = {},
): Promise<Run> {
  await open(project);
  const last = table.list(project).find(({ kind }) => kind === 'run')?.engine;
  const [rows, chosen, chatStart] = await Promise.all([engines.rows(), choice.read(), chatStore.current(project)]);
  const picked = pickEngine(rows, engine, [last, chosen.engine]);
  const program = chosen.own.find(({ id }) => id === picked);
  // Either a model or an effort sets the stored picks aside as a whole: with just an effort asked,
  // the model stored for this engine is not mixed in. An engine asked alone still gets its stored
  // picks.
  const details = readRequestDetails(asked.model || asked.effort ? asked : (chosen.picks[picked] ?? {}));
  return { ...details, engine: picked, ...(chatStart && { chatStart }), ...(program && { program }) };
}
