import type { Browser } from '@vantora/browser/startBrowser.ts';
import { residentMb } from '@vantora/system/process/processMemory.ts';
import { markFailure } from '@vantora/system/reports/markFailure.ts';

const MOST_MB = 3072;
/** Where the system has no quick way to tell, it is asked seldom. */
const everyMs = process.platform === 'linux' ? 200 : 3000;
/** A page that goes within this time of the end of a process was one of its pages. */
const followsMs = 2000;

class PageMemoryError extends Error {
  override name = 'PageMemoryError';
}

/** Ends the process of a page that would take the computer's memory, and with it the person's other work. */
export function watchMemory({ client }: Pick<Browser, 'client'>, isWatching: () => boolean) {
  let last: { mb: number; at: number } | undefined;
  let timer: NodeJS.Timeout | undefined;

  async function look() {
    const { processInfo } = await client.send('SystemInfo.getProcessInfo');
    const pages = processInfo.filter(({ type }) => type === 'renderer').map(({ id }) => id);
    for (const [pid, mb] of await residentMb(pages)) {
      if (mb <= MOST_MB) continue;
      last = { mb, at: Date.now() };
      process.kill(pid, 'SIGKILL');
    }
  }

  function start(): void {
    timer ??= setTimeout(() => {
      void look()
        .catch(() => {}) // gone meanwhile
        .then(() => {
          timer = undefined;
          if (isWatching()) start();
        });
    }, everyMs).unref();
  }

  return {
    start,
    /** Why a page has just crashed, if it was for this. */
    failure(): Error | undefined {
      if (!last || Date.now() - last.at > followsMs) return undefined;
      const failure = new PageMemoryError(
        `the film's page used ${last.mb} MB, so it was closed before it ran out of memory`,
      );
      return markFailure(failure, { reason: 'page_memory', page_mb: last.mb });
    },
  };
}
