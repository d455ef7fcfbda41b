import type { ChatState } from '@vantora/studio-contracts/chat/chatState.ts';
import type { AgentJob } from '@vantora/studio-contracts/runs/agentJob.ts';

export interface ChatEntry {
  id: string;
  title: string;
  /** 0 for those that are no fork of another listed chat. */
  depth: number;
  isFork: boolean;
}

/** For chats that have no start of their own: the project's first one. */
const first = '';

interface Inputs extends ChatState {
  runs: Iterable<AgentJob>;
  /** What was asked for in a run. */
  wordsOf: (run: AgentJob) => string;
}

/** A project's chats after the first one, each fork below the chat it left. An empty one is listed only while it is open. */
export function chatTree({ current, runs, starts, wordsOf }: Inputs): { first: string; chats: ChatEntry[] } {
  const byAge = [...runs].sort((one, other) => other.startedAt - one.startedAt);
  const asked = new Map(byAge.map((run) => [run.chatStart?.id ?? first, wordsOf(run).trim().split('\n')[0]!.trim()]));
  const forksOf = (chat: string) => starts.filter(({ forkOf }) => forkOf === chat);
  const isFork = (start: ChatState['starts'][number]) => start.forkOf !== undefined;
  const isListed = (start: ChatState['starts'][number]): boolean =>
    isFork(start) ||
    Boolean(start.title || asked.get(start.id)) ||
    start.id === current ||
    forksOf(start.id).some(isListed);

  const below = (siblings: ChatState['starts'], parent: string, depth: number): ChatEntry[] =>
    siblings.filter(isListed).flatMap((start) => {
      const own = start.title || asked.get(start.id);
      const title = own || (isFork(start) ? `Fork of ${parent}` : 'New chat');
      return [{ id: start.id, title, depth, isFork: isFork(start) }, ...below(forksOf(start.id), title, depth + 1)];
    });
  const firstTitle = asked.get(first);
  const chats = below(
    starts.filter(({ forkOf }) => !forkOf),
    firstTitle || 'the first chat',
    0,
  );
  return { first: firstTitle || 'The first chat', chats };
}
