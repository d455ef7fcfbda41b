/** The system's watches, and the reading that follows their events: a burst of them never runs on the main thread. */
import { statSync } from 'node:fs';
import { join } from 'node:path';
import { setImmediate as nextTurn } from 'node:timers/promises';
import type { MessagePort } from 'node:worker_threads';

import { answerConnections } from '../../process/workerThread.ts';
import { codeOf } from '../retryWhileBusy.ts';
import { isTemporaryName } from '../writeWhole.ts';
import { factsOf, listContents } from './folderContents.ts';
import type { WatchNews, WatchRequest, WatchWord } from './watchMessages.ts';
import { isGone, watchTree } from './watchTree.ts';

answerConnections<WatchRequest>((request, line) => {
  serve(request, line).catch((failure: unknown) => {
    line.postMessage(newsOf('failed', failure));
    line.close();
  });
});

async function serve({ folder, quietMs, longestMs, leaveOut, keepsText }: WatchRequest, line: MessagePort) {
  const tell = (news: WatchNews) => line.postMessage(news);
  const trouble = (failure: unknown) => tell(newsOf('trouble', failure));
  const leftOut = new Set(leaveOut.map((name) => name.toLowerCase()));
  const counts = (name: string) => !leftOut.has(name.toLowerCase()) && !isTemporaryName(name);
  /** What was heard of and not yet looked at, each with the time of its last change. */
  let pending = new Map<string, number>();
  let pendingSince = 0;
  let timer: NodeJS.Timeout | undefined;
  let onHeard = () => {};
  let isOpen = true;

  function event(kind: 'rename' | 'change', path: string) {
    const facts = factsOf(join(folder, path));
    if (kind === 'change' && facts?.isDirectory()) return; // what changed in it has an event of its own
    contents.touched(path);
    if (!pending.size) pendingSince = performance.now();
    pending.set(path, changeTime(facts?.ctimeMs));
    clearTimeout(timer);
    timer = setTimeout(pass, Math.max(0, Math.min(quietMs, pendingSince + longestMs - performance.now())));
  }

  async function compare() {
    if (!isOpen || !pending.size) return;
    // A folder that went away as a whole has not lost its files.
    if (inodeOf(folder) !== inode) return tell({ news: 'gone' });
    const heard = pending;
    pending = new Map();
    clearTimeout(timer);
    const changes = await contents.compare(heard);
    if (!changes.length) return;
    tell({ news: 'changes', changes });
    await new Promise<void>((settle) => (onHeard = settle));
  }

  function pass() {
    passes = passes.then(compare).catch(trouble);
  }

  const inode = inodeOf(folder);
  const stop = watchTree(folder, { event, trouble, counts });
  const contents = listContents(folder, { counts, keepsText: (path) => keepsText?.test(path) ?? false });
  let passes = contents.read(() => isOpen).then(() => tell({ news: 'ready' }));

  async function flush() {
    // The word may have come after this turn has looked for events: only the next turn has all from before it.
    await nextTurn();
    await nextTurn();
    pass();
    await passes;
    tell({ news: 'flushed' });
  }
  line.on('message', (word: WatchWord) => (word === 'heard' ? onHeard() : void flush()));
  line.on('close', () => {
    isOpen = false;
    clearTimeout(timer);
    stop();
  });
  await passes;
}

function newsOf(news: 'failed' | 'trouble', failure: unknown): WatchNews {
  return { news, message: (failure as Error).message, code: codeOf(failure) };
}

function inodeOf(folder: string): number | undefined {
  try {
    return statSync(folder).ino;
  } catch (failure) {
    if (isGone(failure)) return undefined;
    throw failure;
  }
}

/** When the file was changed, if its disk keeps that finely enough; else when we heard of it. */
function changeTime(stated: number | undefined): number {
  const now = Date.now();
  const trusted = stated !== undefined && stated % 1000 !== 0 && Math.abs(now - stated) < 5000;
  return trusted ? Math.round(stated) : now;
}
