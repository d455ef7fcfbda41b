import { Refusal } from '@vantora/studio-contracts/refusal.ts';
import type { Folder, ProjectPath } from '@vantora/studio-contracts/units.ts';
import { appendInside, insideProject, readInside, writeInside } from '@vantora/system/files/insideProject.ts';
import { unlessMissing } from '@vantora/system/files/retryWhileBusy.ts';
import { withFileLock } from '@vantora/system/locks/withFileLock.ts';
import { folderIdentity } from '@vantora/system/files/findMovedFolder.ts';
import { pathKey } from '@vantora/system/paths/pathKey.ts';
import { type Fields, parseObject } from '@vantora/agents/parsers/parser.ts';
import { proofOf } from '@vantora/runs/ownProof.ts';
import { randomUUID } from 'node:crypto';
import { stat } from 'node:fs/promises';
import { join } from 'node:path';

import {
  applyCommentEvent,
  commentEvent,
  type CommentEvent,
  type NewCommentEvent,
  type Threads,
} from './commentEvents.ts';

const eventsFile = '.vantora/comments/events.jsonl';
const rejectedFile = '.vantora/comments/unreadable.jsonl';

interface LogParts {
  onChanged: (project: Folder) => void;
  /** What this computer proves its own lines with. */
  secret: () => Promise<string>;
  /** The file came from somebody else: what this computer has not written into it since is theirs. */
  isReceived: (project: Folder, file: ProjectPath) => Promise<boolean>;
}

interface Store {
  threads: Threads;
  /** What a new file would hold: the events, and in their places the lines that a later version has written. */
  lines: string[];
  /** They go aside with the next write. */
  rejected: string[];
  notices: string[];
  /** How large the file was when it was read, or when this copy of the app had written to it. */
  size: number;
  /** A line can be added as it is. */
  isWhole: boolean;
}

/** Reads line by line: a damaged one costs itself alone. */
function parseComments(text: string, size: number, isForeign: (line: Fields) => boolean): Store {
  const threads: Threads = new Map();
  const lines: string[] = [];
  const rejected: string[] = [];
  let later = 0;
  for (const line of text.split('\n').filter((one) => one.trim())) {
    const fields = parseObject(line) ?? {};
    const event = commentEvent.safeParse(isForeign(fields) ? { ...fields, received: true } : fields).data;
    const isLater = Number(fields.v) > 1;
    if (isLater) later++;
    if (isLater || (event && applyCommentEvent(threads, event))) lines.push(line);
    else rejected.push(line);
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
export function createCommentLog({ onChanged, secret, isReceived }: LogParts) {
  const stores = new Map<string, Store>();
  const inTurn = <Answer>(project: Folder, work: () => Promise<Answer>) =>
    withFileLock(join(project, eventsFile), work);

  /** What other programs have added to the file counts, what they took out of it does not: comments only grow. */
  async function load(project: Folder): Promise<Store> {
    const facts = await unlessMissing(insideProject(project, eventsFile).then(stat)).catch(refuseUnread);
    // Another project may come to lie where this one was.
    const place = (await folderIdentity(project)) ?? pathKey(project);
    const known = stores.get(place);
    if (known?.size === (facts?.size ?? 0)) return known;
    const bytes = facts ? await readInside(project, eventsFile).catch(refuseUnread) : Buffer.alloc(0);
    const key = facts && (await isReceived(project, eventsFile)) ? await secret() : undefined;
    const text = String(bytes);
    const whole = known ? withLost(known, text) : text;
    const isForeign = (line: Fields) => key !== undefined && line.proof !== proofOf(line, key);
    const store = parseComments(whole, bytes.length, isForeign);
    if (whole !== text) store.isWhole = false; // the next write puts back what is lost
    stores.set(place, store);
    return store;
  }

  async function write(project: Folder, store: Store, event: CommentEvent): Promise<void> {
    const line = JSON.stringify({ ...event, proof: proofOf(event, await secret()) });
    if (store.isWhole && store.size > 0) {
      await appendInside(project, eventsFile, `${line}\n`);
      store.size += Buffer.byteLength(`${line}\n`);
    } else {
      await setAside(project, store.rejected);
      store.rejected = [];
      const whole = [...store.lines, line, ''].join('\n');
      await writeInside(project, eventsFile, whole);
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
  };
}

function withLost({ lines, rejected }: Store, text: string): string {
  const there = new Set(text.split('\n'));
  if ([...lines, ...rejected].every((line) => there.has(line))) return text;
  const own = new Set([...lines, ...rejected]);
  return [...own, ...text.split('\n').filter((line) => !own.has(line))].join('\n');
}

function refuseUnread(cause: Error): never {
  throw new Refusal(`Comments could not be read: ${cause.message}`, { cause });
}

async function setAside(project: Folder, lines: readonly string[]): Promise<void> {
  if (!lines.length) return;
  const before = (await unlessMissing(readInside(project, rejectedFile))) ?? '';
  await writeInside(project, rejectedFile, `${String(before)}${lines.join('\n')}\n`);
}

export type CommentLog = ReturnType<typeof createCommentLog>;

export const nextNumber = (threads: Threads): number =>
  1 + Math.max(0, ...[...threads.values()].map(({ number = 0 }) => number));
