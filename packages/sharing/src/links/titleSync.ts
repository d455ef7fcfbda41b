/*
 * Sends changed project names to their review pages. `named` and `reconcile` put names into one
 * map keyed by folder, and a single run at a time drains it, one request after another. A run that
 * ends with retryable failures sets a timer to queue those names again; `stop` clears that timer
 * but leaves a run under way to finish.
 */
import type { Folder } from '@vantora/studio-contracts/units.ts';
import { noteError } from '@vantora/system/reports/noteError.ts';
import { pathKey } from '@vantora/system/paths/pathKey.ts';
import type { ReviewClient } from '../client/reviewClient.ts';
import { isFinal, ReviewFailed } from '../client/reviewFailed.ts';
import { readReviewRecord, titleFor, writeReviewRecord } from '../records/reviewRecord.ts';
import { withShareLock } from '../records/shareLock.ts';

const mostTries = 5;
const laterMs = 60_000;

interface Named {
  project: Folder;
  name: string;
  tries: number;
}

interface TitleParts {
  client: Pick<ReviewClient, 'updateTitle'>;
  /** The person's projects with their names. */
  localProjects: () => Promise<{ project: Folder; name: string }[]>;
}

/** Review pages bear their projects' names. A change goes there by itself, one after another. */
export function createTitleSync({ client, localProjects }: TitleParts) {
  /** By folder; the newest name of each. */
  const waiting = new Map<string, Named>();
  let later: ReturnType<typeof setTimeout> | undefined;
  let running: Promise<void> | undefined;

  async function tell({ name, project }: Named): Promise<void> {
    const title = titleFor(name);
    const before = await readReviewRecord(project);
    // Nothing is sent without a project id, for a removed page, or when the recorded title already
    // matches, so `reconcile` may queue unchanged projects at little cost.
    if (!before?.projectId || before.removed || before.title === title) return;
    await client.updateTitle(before.projectId, { title });
    await withShareLock(project, 'review', async () => {
      const now = await readReviewRecord(project);
      // The record is read again under the lock because it may have changed during the request.
      // The title lands only if the record still has the same project id, and on top of its fresh
      // fields.
      if (now?.projectId === before.projectId) await writeReviewRecord(project, { ...now, title });
    });
  }

  async function run(): Promise<void> {
    const again: Named[] = [];
    for (const [key, next] of waiting) {
      // Removed before the request, so a name set meanwhile for the same folder becomes a new
      // entry, which this same loop still reaches.
      waiting.delete(key);
      try {
        await tell(next);
      } catch (failure) {
        // A newer name is already waiting, so the failure of the older one no longer matters.
        if (waiting.has(key)) continue;
        if (isFinal(failure)) {
          const { reason, status } = failure as ReviewFailed;
          console.warn('[review] project name not synced, the server refused it:', status, reason);
        } else if (failure instanceof ReviewFailed) {
          // `tries` starts at 0, so the fifth failed attempt (4 + 1 = 5) is not queued again.
          if (next.tries + 1 < mostTries) again.push({ ...next, tries: next.tries + 1 });
        } else {
          noteError(failure, 'review-title-sync');
          console.warn('[review] project name sync failed:', failure);
        }
      }
    }
    if (!again.length) return;
    clearTimeout(later);
    later = setTimeout(() => {
      // A name that arrived during the wait is newer than the one set aside and must not be
      // overwritten.
      for (const one of again) if (!waiting.has(pathKey(one.project))) waiting.set(pathKey(one.project), one);
      void start();
    }, laterMs);
    // The waiting timer alone does not keep the process running.
    later.unref();
  }
  const start = () => (running ??= run().finally(() => (running = undefined)));

  return {
    async named(project: Folder, name: string): Promise<void> {
      waiting.set(pathKey(project), { project, name, tries: 0 });
      await start();
    },
    /** Names may have changed while nobody was signed in. */
    async reconcile(): Promise<void> {
      for (const { name, project } of await localProjects()) waiting.set(pathKey(project), { project, name, tries: 0 });
      await start();
    },
    stop: () => clearTimeout(later),
  };
}
