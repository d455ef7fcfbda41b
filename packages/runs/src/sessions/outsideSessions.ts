import type { Folder } from '@vantora/studio-contracts/units.ts';
import { isAlive } from '@vantora/system/process/isAlive.ts';
import { readJsonOr } from '@vantora/system/files/jsonFile.ts';
import { pathKey } from '@vantora/system/paths/pathKey.ts';
import { listProcesses } from '@vantora/system/process/processTable.ts';
import { watch, type FSWatcher } from 'node:fs';
import { open, readdir, realpath } from 'node:fs/promises';
import { join } from 'node:path';
import { z } from 'zod';

import { engineFacts } from '@vantora/agents/engineFacts.data.ts';
import { noteTerminalSession } from './handOver.ts';

interface OutsideSession {
  id: string;
  /** The agent's name, for the person. */
  name: string;
  pid: number;
  startedAt: number;
  /** The last things that it said, the oldest first. */
  messages: { text: string; at?: string }[];
}

export type OutsideState = { state: 'idle' } | { state: 'active' | 'ended'; session: OutsideSession };

export interface OutsideSessionParts {
  /**
   * The agent's own folder, as far as it is known by now: `sessions` has a file for each running program, `projects` what
   * was said.
   */
  agentFolder: () => Folder;
  log: (line: string) => void;
  everyMs?: number;
}

const oldestListingMs = 30_000;
const tailBytes = 128 * 1024;
const mostMessages = 5;

const running = z.object({
  pid: z.number().int().positive(),
  sessionId: z.string().regex(/^[\w-]+$/),
  cwd: z.string(),
  startedAt: z.number().catch(0),
});
const said = z.object({
  type: z.literal('assistant'),
  timestamp: z.string().optional(),
  message: z.object({ content: z.array(z.object({ text: z.string().optional() })) }),
});

/** The app's own agents are sessions too, also those that only wait for a first request. */
async function isOwnChild(pid: number): Promise<boolean> {
  const parents = new Map((await listProcesses()).map((one) => [one.pid, one.parent]));
  // It has just ended, and nobody knows any more whose it was.
  if (parents.size > 0 && !parents.has(pid)) return true;
  const above = new Set([pid]);
  for (const one of above) if (parents.has(one)) above.add(parents.get(one)!);
  return above.has(process.pid);
}

async function readMessages(file: string): Promise<OutsideSession['messages']> {
  const opened = await open(file).catch(() => undefined);
  if (!opened) return [];
  try {
    const from = Math.max(0, (await opened.stat()).size - tailBytes);
    const { buffer, bytesRead } = await opened.read(Buffer.alloc(tailBytes), 0, tailBytes, from);
    const lines = buffer.toString('utf8', 0, bytesRead).split('\n');
    return lines.flatMap(messageOf).slice(-mostMessages);
  } finally {
    await opened.close();
  }
}

function messageOf(line: string): OutsideSession['messages'] {
  try {
    const { message, timestamp: at } = said.parse(JSON.parse(line));
    const text = message.content.flatMap((part) => part.text ?? []).join('\n');
    return text.trim() ? [{ text: text.trim().slice(0, 2000), ...(at && { at }) }] : [];
  } catch {
    return [];
  }
}

/** Agents that the person has started in a terminal, in a project that the app shows. */
export function createOutsideSessions({ agentFolder, log, everyMs = 2000 }: OutsideSessionParts) {
  const trackers = new Map<string, ReturnType<typeof track>>();

  /** The newest first. */
  async function list(project: Folder) {
    const folder = join(agentFolder(), 'sessions');
    const found: z.infer<typeof running>[] = [];
    for (const name of await readdir(folder).catch(() => [])) {
      const session = running.safeParse(await readJsonOr(join(folder, name), null).catch(() => null)).data;
      const isHere = session && pathKey(await realpath(session.cwd).catch(() => session.cwd)) === pathKey(project);
      if (isHere && isAlive(session.pid) && !(await isOwnChild(session.pid))) found.push(session);
    }
    return found.toSorted((a, b) => b.startedAt - a.startedAt);
  }

  function track(project: Folder) {
    let state: OutsideState = { state: 'idle' };
    let listener: ((state: OutsideState) => void) | undefined;
    let listing: { at: number; sessions: Awaited<ReturnType<typeof list>> } | undefined;
    /** Also what changes while the list is being made: an agent writes its file in two steps. */
    let isChanged = true;
    let watcher: FSWatcher | undefined;
    let refreshing: Promise<OutsideState> | undefined;

    function watchSessions(): void {
      try {
        watcher = watch(join(agentFolder(), 'sessions'), { persistent: false }, () => (isChanged = true));
        watcher.on('error', () => {
          watcher?.close();
          watcher = undefined;
        });
      } catch {
        // No agent has ever run here; the folder is listed each time until one has.
      }
    }

    async function look(): Promise<OutsideState> {
      const isFresh = watcher && listing && !isChanged && Date.now() - listing.at < oldestListingMs;
      if (!watcher) watchSessions();
      isChanged = false;
      const { sessions } = isFresh ? listing! : (listing = { at: Date.now(), sessions: await list(project) });
      const newest = sessions.find(({ pid }) => isAlive(pid));
      let next = state;
      if (newest) {
        const { sessionId: id, pid, startedAt, cwd } = newest;
        const file = join(agentFolder(), 'projects', cwd.replaceAll(/[^a-z\d]/gi, '-'), `${id}.jsonl`);
        const isNew = state.state === 'idle' || state.session.id !== id;
        if (isNew) await noteTerminalSession(project, 'claude', id).catch(tell);
        const name = engineFacts.claude.label;
        next = { state: 'active', session: { id, name, pid, startedAt, messages: await readMessages(file) } };
      } else if (state.state === 'active' && !isAlive(state.session.pid)) next = { ...state, state: 'ended' };
      if (JSON.stringify(next) !== JSON.stringify(state)) listener?.(next);
      state = next;
      if (!listener && state.state !== 'active') stop();
      return state;
    }

    const refresh = () => (refreshing ??= look().finally(() => (refreshing = undefined)));
    const tell = (failure: Error) => log(`[external session] ${failure.message}`);
    const timer = setInterval(() => void refresh().catch(tell), everyMs).unref();
    function stop() {
      clearInterval(timer);
      watcher?.close();
      trackers.delete(pathKey(project));
    }

    return {
      stop,
      isActive: () => state.state === 'active',
      /** It goes on without a page for as long as a session works. */
      leave: () => void (listener = undefined),
      enter(hear: typeof listener): Promise<OutsideState> {
        listener = hear;
        isChanged = true;
        return refresh().catch((failure: Error) => (tell(failure), state));
      },
    };
  }

  return {
    /** One project is followed at a time. Answers how it stands now. */
    async enter(folder: Folder, hear: (state: OutsideState) => void): Promise<OutsideState> {
      const project = await realpath(folder).catch(() => folder);
      for (const other of trackers.values()) other.leave();
      const tracker = trackers.get(pathKey(project)) ?? track(project);
      trackers.set(pathKey(project), tracker);
      return tracker.enter(hear);
    },
    leave: () => trackers.forEach((tracker) => tracker.leave()),
    isActive: (project: Folder) => trackers.get(pathKey(project))?.isActive() ?? false,
    stop: () => trackers.forEach((tracker) => tracker.stop()),
  };
}

export type OutsideSessions = ReturnType<typeof createOutsideSessions>;
