import { Refusal } from '@vantora/studio-contracts/refusal.ts';
import type { Folder } from '@vantora/studio-contracts/units.ts';
import { appendJsonLines } from '@vantora/system/files/jsonFile.ts';
import { unlessMissing } from '@vantora/system/files/retryWhileBusy.ts';
import { writeWhole } from '@vantora/system/files/writeWhole.ts';
import { pathKey } from '@vantora/system/paths/pathKey.ts';
import { randomUUID } from 'node:crypto';
import { appendFile, readFile, stat } from 'node:fs/promises';
import { join } from 'node:path';

import {
  applyCommentEvent,
  commentEvent,
  type CommentEvent,
  type NewCommentEvent,
  type Threads,
} from './commentEvents.ts';

const fileOf = (project: Folder, name: string) => join(project, '.vantora', 'comments', name);

interface Store {
  threads: Threads;
  events: CommentEvent[];
  /** Of the file as this copy of the app left it; -1 where it must be written anew. */
  size: number;
}

/** Reads line by line: a damaged one costs itself alone. */
function parseComments(text: string): { threads: Threads; events: CommentEvent[]; rejected: string[] } {
  const threads: Threads = new Map();
  const events: CommentEvent[] = [];
  const rejected: string[] = [];
  for (const line of text.split('\n')) {
    if (!line.trim()) continue;
    const event = readEvent(line);
    if (event && applyCommentEvent(threads, event)) events.push(event);
    else rejected.push(line);
  }
  return { threads, events, rejected };
}

function readEvent(line: string): CommentEvent | undefined {
  try {
    return commentEvent.safeParse(JSON.parse(line)).data;
  } catch {
    return undefined;
  }
}

/** Every project's comments: a file that only grows, and the threads that follow from it. */
export function createCommentLog(onChanged: (project: Folder) => void) {
  const stores = new Map<string, Store>();
  const turns = new Map<string, Promise<unknown>>();

  function inTurn<Answer>(project: Folder, work: () => Promise<Answer>): Promise<Answer> {
    const key = pathKey(project);
    const done = (turns.get(key) ?? Promise.resolve()).then(work, work);
    turns.set(key, done);
    const over = () => turns.get(key) === done && turns.delete(key);
    done.then(over, over);
    return done;
  }

  /** As the file is now: other programs may add to it, and a project may come back from a backup. */
  async function load(project: Folder): Promise<Store> {
    const file = fileOf(project, 'events.jsonl');
    const size = (await unlessMissing(stat(file)))?.size ?? 0;
    const known = stores.get(pathKey(project));
    if (known?.size === size) return known;
    const text = (await unlessMissing(readFile(file, 'utf8'))) ?? '';
    const { events, rejected, threads } = parseComments(text);
    if (!events.length && rejected.length)
      throw new Refusal('The comments file in this project is unreadable. Bring back an earlier copy of it.');
    const isWhole = !rejected.length && (text === '' || text.endsWith('\n'));
    if (rejected.length) await appendFile(fileOf(project, 'unreadable.jsonl'), `${rejected.join('\n')}\n`);
    const store = { threads, events, size: isWhole ? size : -1 };
    stores.set(pathKey(project), store);
    return store;
  }

  async function write(project: Folder, store: Store, event: CommentEvent): Promise<void> {
    const file = fileOf(project, 'events.jsonl');
    const line = `${JSON.stringify(event)}\n`;
    if (store.size >= 0) {
      await appendJsonLines(file, [event]);
      store.size += Buffer.byteLength(line);
      return;
    }
    const whole = store.events.map((one) => `${JSON.stringify(one)}\n`).join('') + line;
    await writeWhole(file, whole);
    store.size = Buffer.byteLength(whole);
  }

  return {
    threads: (project: Folder): Promise<Threads> => inTurn(project, async () => new Map((await load(project)).threads)),

    /**
     * Keeps an event. `make` sees the threads as they are when its turn comes, so that two comments never share a
     * number. False: it does not fit what is there.
     */
    async append(
      project: Folder,
      make: (threads: Threads) => NewCommentEvent | undefined,
    ): Promise<CommentEvent | false> {
      const kept = await inTurn(project, async () => {
        const store = await load(project);
        const made = make(store.threads);
        const read = commentEvent.safeParse({ ...made, v: 1, id: randomUUID(), at: Date.now() });
        if (made && !read.success) throw new Refusal('Invalid comment event.');
        const after = new Map(store.threads);
        if (!read.success || !applyCommentEvent(after, read.data)) return false;
        await write(project, store, read.data);
        store.events.push(read.data);
        store.threads = after;
        return read.data;
      });
      if (kept) onChanged(project);
      return kept;
    },
    forget: (project: Folder) => void stores.delete(pathKey(project)),
  };
}

export type CommentLog = ReturnType<typeof createCommentLog>;

export const nextNumber = (threads: Threads): number =>
  1 + Math.max(0, ...[...threads.values()].map(({ number = 0 }) => number));
