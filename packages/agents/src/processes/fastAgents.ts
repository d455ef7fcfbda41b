import { homedir } from 'node:os';

import { shortTaskArgs } from '../commandLines/claude.ts';
import { programOf } from '../engines.ts';
import { parseObject, textOf } from '../parsers/parser.ts';
import { type ChatProcess, type Content, startChatProcess } from './chatProcess.ts';
import { createWarmPool } from './warmPool.ts';

export type FastTask = Parameters<typeof shortTaskArgs>[0];

interface FastParts {
  /** What Claude Code is started with: the account in use, and the key of whoever pays. */
  env: () => Promise<NodeJS.ProcessEnv>;
  /** Waits until its program is not being updated, and keeps updates away until the answer is called. */
  use?: (engine: string) => Promise<() => void>;
}

export interface FastAgent {
  /** Nothing: it is closed, is at another turn, or gave no answer. It remembers its earlier turns while it lives. */
  turn: (content: Content, signal?: AbortSignal) => Promise<string | undefined>;
  close: () => Promise<void>;
}

/** Claude Code for the app's own short questions. It is started when it is asked for, ahead of the first of them. */
export function createFastAgents({ env, use }: FastParts) {
  const resting = new Set<() => Promise<void>>();
  let open = true;

  function start(task: FastTask): FastAgent {
    let [busy, closed] = [false, false];
    let starting: Promise<ChatProcess | undefined> | undefined = launch();

    async function launch() {
      const release = await use?.('claude');
      const variables = await env().finally(release);
      if (closed || !open) return undefined;
      const plan = {
        program: programOf('claude', variables),
        args: shortTaskArgs(task),
        cwd: homedir(),
        env: variables,
      };
      return startChatProcess({ ...plan, release: async () => {} });
    }
    starting.catch(() => {}); // its first turn tells

    async function rest() {
      if (busy && open && !closed) return;
      const before = starting;
      starting = undefined;
      await (await before?.catch(() => undefined))?.end();
    }
    resting.add(rest);

    async function answer(content: Content, signal: AbortSignal) {
      let agent = await starting?.catch(() => undefined);
      if (!agent?.usable) agent = await (starting = launch());
      let reply: string | undefined;
      const line = (text: string) => {
        const { is_error: failed, result, type } = parseObject(text) ?? {};
        if (type === 'result' && !failed) reply = textOf(result);
      };
      await agent?.turn(content, { line, stderr: () => {} }, signal).ended;
      return signal.aborted ? undefined : reply;
    }

    return {
      async turn(content, signal = new AbortController().signal) {
        if (busy || closed) return undefined;
        const release = await use?.('claude');
        if (busy) {
          release?.();
          return undefined;
        }
        busy = true;
        return answer(content, signal).finally(() => {
          busy = false;
          release?.();
        });
      },
      close() {
        closed = true;
        resting.delete(rest);
        return rest();
      },
    };
  }

  async function endIdle() {
    await Promise.all([...resting].map((rest) => rest()));
  }

  return {
    start,
    /** Keeps one started, for work that comes again and again. */
    pool(task: FastTask): { take: () => FastAgent } {
      const ready = createWarmPool(
        1,
        async () => start(task),
        () => open,
      );
      void ready.fill();
      return { take: () => ready.take() ?? start(task) };
    },
    /** Before an update: each starts anew with its next turn. */
    endIdle,
    close() {
      open = false;
      return endIdle();
    },
  };
}
