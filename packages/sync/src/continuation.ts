import type { Epoch, Folder } from '@vantora/studio-contracts/units.ts';
import { readJsonOr, writeJson } from '@vantora/system/files/jsonFile.ts';
import { withFileLock } from '@vantora/system/locks/withFileLock.ts';
import { pathKey } from '@vantora/system/paths/pathKey.ts';
import { track } from '@vantora/system/reports/track.ts';
import { z } from 'zod';

const windowMs = 86_400_000;
const hourMs = 3_600_000;

const installed = z.object({ at: z.number(), who: z.string(), sync_attempt_id: z.string(), entry: z.string() });
type Installed = z.infer<typeof installed>;

/** How the person goes on with a project. */
type Via = 'edit' | 'zibbo_run' | 'script' | 'export';

function continuedAfter(ms: number): string | undefined {
  if (ms < hourMs) return 'under_1h';
  if (ms < 6 * hourMs) return '1h_6h';
  return ms < windowMs ? '6h_24h' : undefined;
}

interface ContinuationParts {
  /** Keeps what has come from the cloud, and not been worked on since. */
  file: string;
  /** The account that is signed in. */
  who: () => Promise<string | undefined>;
  now?: () => Epoch;
}

/** Reports once for each project that came from the cloud whether, and how soon, somebody went on with it here. */
export function createContinuation({ file, now = Date.now, who }: ContinuationParts) {
  let known: Promise<Map<string, Installed>> | undefined;

  async function read() {
    const entries = z
      .record(z.string(), z.unknown())
      .catch({})
      .parse(await readJsonOr(file, {}).catch(() => ({})));
    return new Map(
      Object.entries(entries).flatMap(([project, entry]) => {
        const { data } = installed.safeParse(entry);
        return data ? [[project, data]] : [];
      }),
    );
  }
  const all = () => (known ??= read());
  const save = async () => writeJson(file, Object.fromEntries(await all()));

  return {
    /** With the attempt that has brought it. */
    noteInstalled: (project: Folder, attempt: Pick<Installed, 'sync_attempt_id' | 'entry'>): Promise<void> =>
      withFileLock(file, async () => {
        const principal = await who();
        if (principal === undefined) return;
        (await all()).set(pathKey(project), { ...attempt, at: now(), who: principal });
        await save();
      }),

    async noteContinued(project: Folder, via: Via): Promise<void> {
      const key = pathKey(project);
      if (!(await all()).has(key)) return;
      await withFileLock(file, async () => {
        const entries = await all();
        const found = entries.get(key);
        if (!found) return;
        const after = continuedAfter(Math.max(0, now() - found.at));
        if (after && (await who()) !== found.who) return;
        entries.delete(key);
        await save();
        const { entry, sync_attempt_id } = found;
        const attempt = { sync_contract_version: 'attempts_v1', sync_attempt_id, step: 'get', entry };
        if (after) track('desktop_sync_continued', { ...attempt, via, after });
      });
    },
  };
}
