import type { Updater } from './updater.ts';

/** How often it runs. */
export const updateTickMs = 15 * 60_000;
const awayAfterMs = 10 * 60_000;
const looksEveryMs = 4 * 3_600_000;

export interface TickParts {
  updater: Pick<Updater, 'check' | 'install' | 'stage' | 'staged' | 'status'>;
  /** This copy may install by itself, without anybody there. */
  installsAlone: () => boolean;
  /** It may fetch what is offered ahead of the press for it. */
  fetchesAhead: () => boolean;
  /** How long the person has not been at the app; 0 also where nobody knows. */
  awayMs: () => number;
  /** Something goes on that a restart would stop. */
  isBusy: () => boolean;
  now?: () => number;
}

/** Looks for updates now and then, fetches them while the person works, and installs them while they are away. */
export function createUpdateTick(parts: TickParts): () => void {
  const { awayMs, fetchesAhead, installsAlone, isBusy, now = () => performance.now(), updater } = parts;
  let lookedAt = now();

  return () => {
    const { status } = updater;
    // Without a connection, as right after the computer has started, the last look was none.
    const hasFailed = status.state === 'error' && !status.retry;
    if (hasFailed || now() - lookedAt >= looksEveryMs) {
      lookedAt = now();
      void updater.check({ unasked: true });
    }
    if (status.state !== 'available' || isBusy()) return;
    const isAway = awayMs() >= awayAfterMs;
    // Only what is there to the last byte: the person may be back before a download ends.
    // And nobody goes back to an older build without having asked for it.
    if (updater.staged === 'waiting' && isAway && !status.rollback && installsAlone())
      void updater.install({ by: 'away' });
    else if (fetchesAhead()) void updater.stage();
  };
}
