import type { Folder } from '@vantora/studio-contracts/units.ts';
import { readKept, writeKept } from '@vantora/system/files/keptRecord.ts';
import { withFileLock } from '@vantora/system/locks/withFileLock.ts';
import { z } from 'zod';

const keptMs = 30 * 86_400_000;
const mostKept = 50;
const picks = z.array(z.object({ path: z.string(), at: z.number() })).catch([]);

/**
 * A message that is not sent outlives the app, with the folders that it names; its files are copies. The page's word
 * proves nothing after a restart, so what the person has picked for a message is written down here.
 */
export function createDraftPaths(file: string) {
  const read = async () => picks.parse(await readKept(file, [])).filter(({ at }) => Date.now() - at < keptMs);
  return {
    keep: (path: Folder) =>
      withFileLock(file, async () => {
        const others = (await read()).filter((pick) => pick.path !== path);
        await writeKept(file, [{ path, at: Date.now() }, ...others].slice(0, mostKept), { mode: 0o600 });
      }),
    restoreDraftPaths: async (): Promise<Folder[]> => (await read()).map(({ path }) => path),
  };
}
