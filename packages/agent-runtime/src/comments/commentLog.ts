import { Refusal } from '@vantora/studio-contracts/refusal.ts';
import type { Folder } from '@vantora/studio-contracts/units.ts';
import { appendJsonLines } from '@vantora/system/files/jsonFile.ts';
import { unlessMissing } from '@vantora/system/files/retryWhileBusy.ts';
import { writeWhole } from '@vantora/system/files/writeWhole.ts';
import { pathKey } from '@vantora/system/paths/pathKey.ts';
import { randomUUID } from 'node:crypto';
import { appendFile, readFile, stat } from 'node:fs/promises';
import { join } from 'node:path';

import { parseObject } from '../agents/parsers/parser.ts';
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
  /** What a new file would hold: the events, and in their places the lines that a later version has written. */
  lines: string[];
  /** They go aside with the next write. */
  rejected: string[];
  notices: string[];
  /** Of the file as it was read, or as this copy of the app left it. */
  size: number;
  /** A line can be added as it is. */
  isWhole: boolean;
}

/** Reads line by line: a damaged one costs itself alone. */
function parseComments(text: string, size: number): Store {
  const [threads, lines, rejected]: [Threads, string[], string[]] = [new Map(), [], []];
  let later = 0;
  for (const line of text.split('\n').filter((one) => one.trim())) {
    const fields = parseObject(line);
    const [event, isLater] = [commentEvent.safeParse(fields).data, Number(fields?.v) > 1];
    later += Number(isLater);
    (isLater || (event && applyCommentEvent(threads, event)) ? lines : rejected).push(line);
  }
  if (!lines.length && rejected.length) throw new Refusal('The comments file in this project is unreadable.');
  const isTorn = text !== '' && !text.endsWith('\n');
  const notices = [
    rejected.length && `skipped-lines:${rejected.length}`,
    isTorn && 'torn-last-line',
    later && `kept-lines:${later}`,
  ];
  return {
    threads,
    lines,
    rejected,
    notices: notices.filter((one) => typeof one === 'string'),
    size,
    isWhole: !rejected.length && !isTorn,
  };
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
    const refuse = (cause: Error) => {
      throw new Refusal(`Comments could not be read: ${cause.message}`, { cause });
    };
    const size = (await unlessMissing(stat(file)).catch(refuse))?.size ?? 0;
    const known = stores.get(pathKey(project));
    if (known?.size === size) return known;
    const store = parseComments((await unlessMissing(readFile(file, 'utf8')).catch(refuse)) ?? '', size);
    stores.set(pathKey(project), store);
    return store;
  }

  async function write(project: Folder, store: Store, event: CommentEvent): Promise<void> {
    const [file, line] = [fileOf(project, 'events.jsonl'), JSON.stringify(event)];
    if (store.isWhole) {
      await appendJsonLines(file, [event]);
      store.size += Buffer.byteLength(`${line}\n`);
    } else {
      if (store.rejected.length)
        await appendFile(fileOf(project, 'unreadable.jsonl'), `${store.rejected.join('\n')}\n`);
      store.rejected = [];
      const whole = [...store.lines, line, ''].join('\n');
      await writeWhole(file, whole);
      Object.assign(store, { size: Buffer.byteLength(whole), isWhole: true });
    }
    store.lines.push(line);
  }

  return {
    threads: (project: Folder): Promise<Threads> => inTurn(project, async () => new Map((await load(project)).threads)),
    /** What was odd about the file when it was read. */
    notices: (project: Folder) => inTurn(project, async () => (await load(project)).notices),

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
