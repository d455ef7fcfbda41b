import type { ChildEnd } from '@vantora/system/process/startChild.ts';
import { listProcesses, treeOf } from '@vantora/system/process/processTable.ts';
import { randomUUID } from 'node:crypto';

import { fieldsOf, parseObject, textOf } from '../parsers/parser.ts';
import { appliedRequestId } from '../parsers/runFacts.ts';
import { type AgentTurn, type Hear, startAgent, stopOn, writeLine } from './agentTurn.ts';
import type { SpawnPlan } from './spawnPlan.ts';

/** Words, or parts such as words and pictures in the form of the model's own messages. */
export type Content = string | object[];

interface Turn {
  /** The id of its message; `started`: the agent has said that it works on that one now. */
  id: string;
  started: boolean;
  /** Ends the process. */
  end: () => Promise<void>;
  hear: Hear;
  finish: (end: ChildEnd) => void;
  /** The agent has taken the request up, or the turn is over: only then it is known whether it tells of its queue. */
  begun: Promise<void>;
  begin: () => void;
  /** Corrections that the agent has not taken up yet, by the id of their message. */
  steers: Map<string, (taken: boolean) => void>;
  /** It answered while a correction was still waiting: another answer follows. */
  answered: boolean;
  /** It has answered for good; only what it left behind is still being looked after. */
  over: boolean;
}

const endedWell: ChildEnd = { code: 0, signal: null };

function userMessage(said: Content, uuid: string): object {
  const content = typeof said === 'string' ? [{ type: 'text', text: said }] : said;
  return { type: 'user', message: { role: 'user', content }, parent_tool_use_id: null, uuid };
}

const controlRequest = (id: string, subtype: string) => ({
  type: 'control_request',
  request_id: id,
  request: { subtype },
});

/** What became of a message that was sent while the agent worked: "queued", "started", "cancelled" … */
function queueNews(line: string): { id: string; state: string } | undefined {
  if (!line.includes('command_lifecycle')) return undefined;
  const event = parseObject(line) ?? {};
  if (event.type !== 'command_lifecycle' && event.subtype !== 'command_lifecycle') return undefined;
  const facts = fieldsOf(event.command) ?? event;
  return { id: textOf(facts.command_uuid) || textOf(facts.uuid), state: textOf(facts.state) };
}

/**
 * Claude Code with its input left open: it takes one turn after another and keeps the conversation in memory, which
 * saves the seconds of a new start. It outlives a stop only where it ends the turn when asked, and leaves nothing running.
 */
export function startChatProcess(plan: SpawnPlan) {
  let current: Turn | undefined;
  let [dead, ending] = [false, false];
  let tellsQueue = false;
  /** Helpers that live as long as the agent, such as the person's own tool servers. */
  let lasting: Promise<Set<number>> | undefined;

  const child = startAgent(plan, {
    line(line) {
      const news = queueNews(line);
      if (news) return hearQueue(news);
      // The rest of something earlier.
      if (tellsQueue && !current?.started && !line.includes('"control_')) return;
      if (!tellsQueue && /"type":\s*"(?:assistant|stream_event|result)"/.test(line)) current?.begin();
      current?.hear.line(line);
      lasting ??= startedBy();
      if (/"type":\s*"result"/.test(line) && parseObject(line)?.type === 'result') answer();
    },
    stderr: (text) => current?.hear.stderr(text),
  });
  // From the first step of its end on it takes no turn.
  const endTree = child.end;
  child.end = (graceMs) => {
    ending = true;
    return endTree(graceMs);
  };
  const ended = child.cleared.then((end) => {
    dead = true;
    finish(current?.over ? endedWell : end);
    return end;
  });

  async function startedBy(): Promise<Set<number>> {
    const root = child.pid();
    const rows = root === undefined ? [] : treeOf(root, await listProcesses().catch(() => []));
    return new Set(rows.map(({ pid }) => pid));
  }

  function hearQueue({ id, state }: { id: string; state: string }) {
    tellsQueue = true;
    current?.begin();
    if (current?.id === id && state === 'started') current.started = true;
    const settle = current?.steers.get(id);
    if (!settle || state === 'queued') return;
    current!.steers.delete(id);
    settle(state !== 'cancelled');
    if (state === 'cancelled' && current!.answered && !current!.steers.size) void leave();
  }

  function answer() {
    if (current?.steers.size) current.answered = true;
    else void leave();
  }

  /** The turn is over once nothing works on in its name: a command in the background ends with the process. */
  async function leave() {
    const turn = current;
    if (!turn || turn.over) return;
    turn.over = true;
    const before = await lasting;
    const left = [...(await startedBy())].filter((pid) => !before?.has(pid));
    if (left.length) await turn.end();
    if (current === turn) finish(endedWell);
  }

  function finish(end: ChildEnd) {
    const turn = current;
    current = undefined;
    turn?.begin();
    for (const settle of turn?.steers.values() ?? []) settle(false);
    turn?.finish(end);
  }

  return {
    get usable() {
      return !ending && !current && child.stdin.writable;
    },
    ended,
    end: async () => {
      await child.end();
      await ended;
    },
    turn(content: Content, hear: Hear, signal: AbortSignal): AgentTurn {
      let [begin, finishTurn] = [() => {}, (_end: ChildEnd) => {}];
      const begun = new Promise<void>((settle) => (begin = settle));
      const over = new Promise<ChildEnd>((settle) => (finishTurn = settle));
      const state = { id: randomUUID(), started: false, steers: new Map(), answered: false, over: false };
      const turn: Turn = { ...state, hear, finish: finishTurn, begun, begin, end: () => stop.end() };
      current = turn;
      if (dead) void ended.then(finish);
      // A correction that still waits would begin a turn of its own after the interrupted one.
      const stop = stopOn(signal, child, () => {
        const listens = turn.started && !turn.over && !turn.steers.size && process.platform !== 'win32';
        return listens && writeLine(child, controlRequest(randomUUID(), 'interrupt'));
      });
      if (!signal.aborted && writeLine(child, userMessage(content, turn.id))) {
        writeLine(child, controlRequest(appliedRequestId, 'get_settings'));
      }
      return {
        pid: child.pid,
        write: (message) => current === turn && writeLine(child, message),
        async steer(words) {
          if (!tellsQueue) await turn.begun;
          if (current !== turn || turn.over || !tellsQueue) return false;
          const id = randomUUID();
          const taken = new Promise<boolean>((settle) => turn.steers.set(id, settle));
          return writeLine(child, userMessage(words, id)) ? taken : false;
        },
        ended: over.finally(stop.forget),
      };
    },
  };
}

export type ChatProcess = ReturnType<typeof startChatProcess>;
