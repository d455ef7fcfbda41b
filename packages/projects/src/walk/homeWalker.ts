/*
 * Runs walks of the home folder in a child process and passes on what it finds as it comes. A
 * request goes out as one line of JSON; lines with projects reach `onFind`, and the final one
 * settles the walk with its stats. A child whose request asks for watching stays warm and serves
 * the next identical request, others end after one walk. Abort, death of the child and an
 * unreadable line all arrive as an undefined message, which settles the walk with nothing.
 */
import { builtModule } from '@vantora/system/process/builtModule.ts';
import { readLines } from '@vantora/system/process/readLines.ts';
import { type Child, startChild } from '@vantora/system/process/startChild.ts';
import { noteError } from '@vantora/system/reports/noteError.ts';
import { fileURLToPath } from 'node:url';

import type { WalkFinds, WalkRequest, WalkStats, WalkerMessage } from './walkMessages.ts';

interface Walker {
  key: string;
  child: Child;
  /**
   * Set only while a walk is under way, so it also tells whether the walker is busy.
   */
  hear?: ((message: WalkerMessage | undefined) => void) | undefined;
}

/** The process that walks. Where it watches, it stays for the next walk of the same kind. */
export function createHomeWalker() {
  let warm: Walker | undefined;

  function start(key: string): Walker {
    const built = builtModule(import.meta.url, 'homeWalk.process');
    const source = () => ['--import', 'tsx', fileURLToPath(new URL('./homeWalk.process.ts', import.meta.url))];
    const child = startChild(process.execPath, built ? [built] : source(), {
      cwd: fileURLToPath(new URL('.', import.meta.url)),
      // A folder that hangs keeps its thread.
      env: { ...process.env, UV_THREADPOOL_SIZE: '64' },
    });
    const walker: Walker = { key, child };
    readLines(child.stdout, (line) => walker.hear?.(readMessage(line)));
    readLines(child.stderr!, (line) => noteError(new Error(line), 'homeWalk'));
    // A child that dies by itself would otherwise leave its walk waiting forever.
    void child.ended.then(() => end(walker));
    return walker;
  }

  async function end(walker: Walker | undefined) {
    // By now `warm` may already be a newer walker, which must not be forgotten.
    if (warm === walker) warm = undefined;
    walker?.hear?.(undefined);
    await walker?.child.end(0);
  }

  return {
    /** Nothing when it was stopped, or died. One walk at a time. */
    async walk(request: WalkRequest, onFind: (finds: WalkFinds) => void, signal: AbortSignal) {
      // A signal that has already fired sends no further event, so the listener below would never
      // stop this walk.
      if (signal.aborted) return undefined;
      const key = JSON.stringify(request);
      // `end` clears `warm` before its first await, so the next line starts a new child without
      // waiting for the old one to go.
      if (warm && (warm.key !== key || warm.hear)) void end(warm);
      const walker = (warm ??= start(key));
      const stop = () => void end(walker);
      signal.addEventListener('abort', stop);
      const stats = await new Promise<WalkStats | undefined>((settle) => {
        walker.hear = (message) => {
          if (message && 'projects' in message) return onFind(message);
          walker.hear = undefined;
          settle(message?.stats);
        };
        walker.child.stdin.write(`${key}\n`);
      });
      // The signal may fire after this walk is over; a listener left on it would then end a warm
      // walker.
      signal.removeEventListener('abort', stop);
      if (!stats || !request.watch) await end(walker);
      return stats;
    },
    end: () => end(warm),
  };
}

export type HomeWalker = ReturnType<typeof createHomeWalker>;

/** A killed walker's last line may be cut off. */
function readMessage(line: string): WalkerMessage | undefined {
  try {
    return JSON.parse(line) as WalkerMessage;
  } catch {
    return undefined;
  }
}
