/*
 * Settles which agent runs a request, with which model and effort and in which chat. It opens the
 * project first, then weighs what was asked against the project's pick, its last run and the
 * general choice.
 */
import type { NewJob } from '@vantora/runs/jobTable.ts';
import { readRequestDetails } from '@vantora/runs/readRequest.ts';
import type { Folder } from '@vantora/studio-contracts/units.ts';
import type { AgentRuns } from '@vantora/runs/agentRuns.ts';
import type { ChatStore } from '@vantora/runs/chats.ts';
import type { AgentService } from '../agents/agentService.ts';

type Run = Pick<NewJob, 'engine' | 'chatStart' | 'program' | 'model' | 'effort' | 'fast'>;

export type RunRequest = Partial<Record<'engine' | 'model' | 'effort', string>>;

interface ResolveParts extends Pick<AgentService, 'choice' | 'engines'>, Pick<AgentRuns, 'open' | 'table'> {
  chatStore: ChatStore;
}

/** The agent of a request, with its settings and its chat: the asked one, else the project's own, else the usual. */
export async function resolveRun(
  { chatStore, choice, engines, open, table }: ResolveParts,
  project: Folder,
  { engine, ...asked }: RunRequest = {},
): Promise<Run> {
  await open(project);
  // Only the person's own runs count here. Other kinds of jobs, and those that came with the
  // project, do not sway the choice.
  const last = table.all().findLast((job) => job.projectPath === project && job.kind === 'run' && !job.shipped)?.engine;
  const [own, chosen, chatStart] = await Promise.all([
    choice.pickIn(project),
    choice.read(),
    chatStore.current(project),
  ]);
  // The fallbacks are in order of preference, and each may be undefined.
  const picked = await engines.pick(engine || undefined, [own, last, chosen.engine]);
  const program = chosen.own.find(({ id }) => id === picked);
  // Asked settings and stored ones are not mixed: asking for an effort alone also sets aside the
  // stored model of that engine.
  const details = readRequestDetails(asked.model || asked.effort ? asked : (chosen.picks[picked] ?? {}));
  // The chat and the person's own program are added only if there is one, so the keys are
  // otherwise absent.
  return { ...details, engine: picked, ...(chatStart && { chatStart }), ...(program && { program }) };
}
