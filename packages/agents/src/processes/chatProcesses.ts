import type { AgentTurn, Hear } from './agentTurn.ts';
import { type ChatProcess, startChatProcess } from './chatProcess.ts';
import type { SpawnPlan } from './spawnPlan.ts';

/** A process together with what it was started for. */
interface Chat {
  process: ChatProcess;
  /** Everything it was started with but the conversation; a difference needs a new process. */
  terms: string;
  plan: SpawnPlan;
  /** The conversation it holds; none before its first turn. */
  session?: string;
}

export interface ChatTurn {
  project: string;
  /** Equal for two turns that the same process can serve. */
  terms: string;
  /** The conversation to go on with. */
  session?: string;
  plan: () => Promise<SpawnPlan>;
}

/** One process for the chat of each project that is on the screen. Others end with their turn. */
export function createChatProcesses() {
  const chats = new Map<string, Chat>();
  const shown = new Set<string>();
  const ending = new Set<Promise<unknown>>();
  /** The app quits: nothing is started ahead any more. */
  let isClosed = false;

  function end({ process }: Chat): Promise<void> {
    const gone = process.end();
    ending.add(gone);
    return gone.finally(() => ending.delete(gone));
  }

  async function closeIdle(project: string) {
    const chat = chats.get(project);
    if (!chat?.process.usable) return;
    chats.delete(project);
    await end(chat);
  }

  async function start({ project, terms, session, plan }: ChatTurn): Promise<Chat> {
    const spawn = await plan();
    const process = startChatProcess(spawn);
    const chat: Chat = { process, terms, plan: spawn, ...(session && { session }) };
    void chat.process.ended.then(() => {
      if (chats.get(project) === chat) chats.delete(project);
    });
    return chat;
  }

  function canServe({ process, ...chat }: Chat, { terms, session }: ChatTurn): boolean {
    return process.usable && chat.terms === terms && chat.session === session;
  }

  /** A turn beside one that still runs gets a process of its own, which ends with it. */
  async function seat(asked: ChatTurn): Promise<Chat> {
    const { project } = asked;
    const before = chats.get(project);
    if (before && canServe(before, asked)) return before;
    await closeIdle(project);
    const chat = await start(asked);
    if (!chats.has(project)) chats.set(project, chat);
    return chat;
  }

  return {
    /** Starts the process before there is anything to ask, so that the first words find it ready. */
    async warm(asked: ChatTurn): Promise<void> {
      const { project } = asked;
      if (isClosed) return;
      shown.add(project);
      const before = chats.get(project);
      if (before && (!before.process.usable || canServe(before, asked))) return;
      await closeIdle(project);
      const chat = await start(asked);
      if (shown.has(project) && !chats.has(project)) chats.set(project, chat);
      else await end(chat);
    },
    show: (project: string) => void shown.add(project),
    /** The next turn gets a new process: it belongs to another chat, or the program has changed. */
    async renew(project?: string) {
      await Promise.all((project ? [project] : [...chats.keys()]).map(closeIdle));
    },
    async turn(
      asked: ChatTurn,
      text: string,
      hear: Hear,
      signal: AbortSignal,
    ): Promise<AgentTurn & { plan: SpawnPlan }> {
      const { project } = asked;
      const chat = await seat(asked);
      const line = (words: string) => {
        chat.session = /"session_id":"([^"]+)"/.exec(words)?.[1] ?? chat.session;
        hear.line(words);
      };
      const turn = chat.process.turn(text, { ...hear, line }, signal);
      const ended = turn.ended.then(async (how) => {
        if (!chat.process.usable || chats.get(project) !== chat) await chat.process.end();
        else if (!shown.has(project)) await closeIdle(project);
        return how;
      });
      return { ...turn, ended, plan: chat.plan };
    },
    /** Ends the idle process of a project, or of all; one at work ends with its turn. */
    async close(project?: string): Promise<void> {
      const projects = project === undefined ? [...chats.keys()] : [project];
      for (const each of projects) shown.delete(each);
      if (project === undefined) shown.clear();
      isClosed ||= project === undefined;
      await Promise.all(projects.map(closeIdle));
      await Promise.all(ending);
    },
  };
}

export type ChatProcesses = ReturnType<typeof createChatProcesses>;
