import type { RestartHolder } from '@vantora/studio-contracts/updates/updateStatus.ts';
import { setTimeout as wait } from 'node:timers/promises';

export interface RestartWaitParts {
  /** What goes on that a restart would stop. */
  holding: () => RestartHolder[] | Promise<RestartHolder[]>;
  log: (line: string) => void;
  pauseMs?: number;
  logEveryMs?: number;
}

export interface WaitOptions {
  /** The person waits no longer. */
  isReleased: () => boolean;
  /** Hears what it waits for, whenever that is something else. */
  changed: (holders: RestartHolder[]) => void;
  signal: AbortSignal;
}

const wordsOf = (holders: RestartHolder[]) =>
  holders.map(({ kind, projects }) => (projects.length ? `${kind} (${projects.length})` : kind)).join(', ');

/** Settles when nothing holds the restart any more. */
export function createRestartWait({ holding, log, pauseMs = 1000, logEveryMs = 600_000 }: RestartWaitParts) {
  return async ({ isReleased, changed, signal }: WaitOptions): Promise<void> => {
    let [told, loggedAt] = ['', -Infinity];
    for (;;) {
      if (isReleased()) return;
      const holders = await holding();
      if (holders.length === 0) {
        if (told) log('install: nothing holds the restart now');
        return;
      }
      const now = JSON.stringify(holders);
      if (now !== told) changed(holders);
      told = now;
      if (performance.now() - loggedAt >= logEveryMs) {
        log(`install: the restart waits on ${wordsOf(holders)}`);
        loggedAt = performance.now();
      }
      await wait(pauseMs, undefined, { signal });
    }
  };
}

export type RestartWait = ReturnType<typeof createRestartWait>;
