/*
 * Settles which engine, settings and chat a request in a project runs with. The project is opened
 * first, then its own pick, the saved choices and the current chat are read together, and
 * `engines.pick` decides among the candidates. The settings depend on that result, so they are
 * looked up last.
 */
import type { NewJob } from './jobTable.ts';
import { readRequestDetails } from './readRequest.ts';
import type { Folder } from '@vantora/studio-contracts/units.ts';
import type { AgentRuns } from './agentRuns.ts';
import type { ChatStore } from './chats.ts';
import type { AgentChoices } from '@vantora/agents/agentChoice.ts';
import type { EngineList } from '@vantora/agents/checks/engineList.ts';

type Run = Pick<NewJob, 'engine' | 'chatStart' | 'inner' | 'model' | 'effort' | 'fast'>;

type RunRequest = Partial<Record<'engine' | 'model' | 'effort', string>>;

interface ResolveParts extends Pick<AgentRuns, 'open' | 'table'> {
  chatStore: Pick<ChatStore, 'current'>;
  choice: Pick<AgentChoices, 'pickIn' | 'read'>;
  engines: Pick<EngineList, 'pick'>;
}

/** The agent of a request, with its settings and its chat: the asked one, else the project's own, else the usual. */
export async function resolveRun(
  { chatStore, choice, engines, open, table }: ResolveParts,
  project: Folder,
  { engine, ...asked }: RunRequest = {},
): Promise<Run> {
  await open(project);
  // Shipped jobs are passed over, so a run that came with the project does not influence which
  // engine is used.
  const last = table.all().findLast((job) => job.projectPath === project && job.kind === 'run' && !job.shipped)?.engine;
  const [own, chosen, chatStart] = await Promise.all([
    choice.pickIn(project),
    choice.read(),
    chatStore.current(project),
  ]);
  // An empty string counts as no request. The fallbacks are listed by precedence.
  const picked = await engines.pick(engine || undefined, [own, last, chosen.engine]);
  const program = chosen.own.find(({ id }) => id === picked);
  // Asked settings replace the saved ones as a whole: asking for an effort alone does not bring in
  // the saved model.
  const details = readRequestDetails(asked.model || asked.effort ? asked : (chosen.picks[picked] ?? {}));
  return { ...details, engine: picked, ...(chatStart && { chatStart }), ...(program && { inner: { program } }) };
}

export type ResolveRun = (project: Folder, asked?: RunRequest) => Promise<Run>;
