import type { ChatState } from '@vantora/studio-contracts/chat/chatState.ts';
import type { AgentJob } from '@vantora/studio-contracts/runs/agentJob.ts';
import { runKey } from '../../runs/runList.ts';

const shownKinds = new Set<AgentJob['kind']>(['run', 'comment', 'mcp']);

/** Keys of the runs that a chat shows, in the order in which they were sent. */
export function cardKeys(runs: Iterable<AgentJob>, chats: ChatState): string[] {
  const all = [...runs];
  const replaced = new Set(all.flatMap(({ replaces = [] }) => replaces));
  return all
    .filter((job) => hasCard(job) && !replaced.has(job.id) && isInChat(job, chats))
    .sort((one, other) => one.startedAt - other.startedAt)
    .map(runKey);
}

/** The writing of a recipe shows in the card of the run that is kept. */
export const hasCard = ({ dismissed, kind, recipeOf }: AgentJob) => shownKinds.has(kind) && !dismissed && !recipeOf;

/** Corrections of the job that this one carries on stand in that one's card. */
export function steersShownBefore({ continues }: AgentJob, runs: Iterable<AgentJob>): number {
  const earlier = continues === undefined ? undefined : [...runs].find(({ id }) => id === continues);
  return earlier ? steersShownUntil(earlier) : 0;
}

/** Those that the agent never read went on to the job that took them over. */
export const steersShownUntil = ({ steers = [], steersCarriedBy, steersDelivered }: AgentJob): number =>
  steersCarriedBy === undefined ? steers.length : (steersDelivered ?? steers.length);

/** A fork begins with what was said in its root until then. */
function isInChat({ chatStart, id, clientId, startedAt }: AgentJob, { current, starts }: ChatState): boolean {
  // The page's own record of a request belongs to the chat in which it was written.
  if (id === clientId) return true;
  const own = chatStart?.id ?? null;
  let chat = current;
  let until = Infinity;
  for (let depth = 0; depth <= starts.length; depth += 1) {
    if (own === chat) return startedAt <= until;
    const start = starts.find((one) => one.id === chat);
    if (!start || start.forkOf === undefined) return false;
    until = Math.min(until, start.at);
    chat = start.forkOf;
  }
  return false;
}
