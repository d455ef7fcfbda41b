/*
 * Remembers on disk, for each pair of backend and account, which workspaces refused to sync, why
 * and when. Reading leaves out entries that are malformed or too old, while noting one rewrites
 * the whole record under a lock on its file. Nothing is kept in memory between calls.
 */
import type { Epoch, Folder } from '@vantora/studio-contracts/units.ts';
import { readJsonOr, writeJson } from '@vantora/system/files/jsonFile.ts';
import { contentHash } from '@vantora/system/files/contentVersion.ts';
import { withFileLock } from '@vantora/system/locks/withFileLock.ts';
import { join } from 'node:path';
import { z } from 'zod';

const refusal = z.object({ kind: z.enum(['not-enabled', 'byok']), at: z.number() });
export type SpaceRefusal = z.infer<typeof refusal>;

const rememberedMs = 86_400_000;

/** Workspaces that do not sync: they are not asked again with every look at a project. */
export function createRefusals(folder: Folder) {
  // The NUL keeps the two names apart: without it "ab" with "c" and "a" with "bc" would share one
  // file.
  const fileOf = (backend: string, account: string) =>
    join(folder, 'refusals', `${contentHash(`${backend}\0${account}`).slice(0, 40)}.json`);

  async function readAll(file: string): Promise<Record<string, unknown>> {
    // It can be found out again at any time.
    const record = await readJsonOr(file, {}).catch(() => ({}));
    return z.record(z.string(), z.unknown()).safeParse(record).data ?? {};
  }

  return {
    /** By workspace. */
    async refusals(backend: string, account: string, now: Epoch): Promise<Record<string, SpaceRefusal>> {
      const entries = Object.entries(await readAll(fileOf(backend, account))).flatMap(([space, value]) => {
        const found = refusal.safeParse(value).data;
        // An entry aged exactly 86,400,000 ms no longer counts.
        return found && now - found.at < rememberedMs ? [[space, found] as const] : [];
      });
      return Object.fromEntries(entries);
    },
    noteRefusal(backend: string, account: string, space: string, found: SpaceRefusal | null): Promise<void> {
      const file = fileOf(backend, account);
      return withFileLock(file, async () => {
        // The old entry is dropped first, so null simply removes it. Expired entries of other
        // workspaces are written back as they were.
        const { [space]: _before, ...others } = await readAll(file);
        await writeJson(file, found ? { ...others, [space]: found } : others);
      });
    },
  };
}
