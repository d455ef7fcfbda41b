import { readKeptNow, writeKept } from '@vantora/system/files/keptRecord.ts';
import { withFileLock } from '@vantora/system/locks/withFileLock.ts';
import { noteError } from '@vantora/system/reports/noteError.ts';

interface Pin {
  build: string;
  /** False: only until the app quits. The launch that follows the switch is the last to know of it. */
  holds: boolean;
}

/** What the person has chosen about updates: whether they install by themselves, and a build to stay on. */
export function readUpdateSettings(file: string) {
  const { automatic: written, build, holds } = readKeptNow(file, {});
  let automatic = written !== false;
  let pinned = typeof build === 'string' ? build : undefined;
  /** What the next launch is told. */
  let pin: Pin | undefined = pinned !== undefined && holds !== false ? { build: pinned, holds: true } : undefined;
  const write = () => withFileLock(file, () => writeKept(file, { automatic, ...pin }));
  if (pinned !== undefined && !pin) write().catch((failure: unknown) => noteError(failure, 'updateSettings'));

  return {
    get automatic() {
      return automatic;
    },
    get pinned() {
      return pinned;
    },
    async setAutomatic(on: boolean): Promise<void> {
      const before = automatic;
      automatic = on;
      await write().catch((failure: unknown) => {
        automatic = before;
        throw failure;
      });
    },
    async stayOn(next: Pin | undefined): Promise<void> {
      [pin, pinned] = [next, next?.build];
      await write();
    },
  };
}

export type UpdateSettings = ReturnType<typeof readUpdateSettings>;
