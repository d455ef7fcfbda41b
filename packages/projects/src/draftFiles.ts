import type { Folder } from '@vantora/studio-contracts/units.ts';
import { readKept, writeKept } from '@vantora/system/files/keptRecord.ts';
import { unlessMissing } from '@vantora/system/files/retryWhileBusy.ts';
import { withFileLock } from '@vantora/system/locks/withFileLock.ts';
import { normalize } from '@vantora/system/paths/pathKey.ts';
import { existsSync } from 'node:fs';
import { mkdir, readdir } from 'node:fs/promises';
import { join } from 'node:path';
import { z } from 'zod';
import { handOver } from './handedPaths.ts';

const draftName = z.string().regex(/^[a-z][a-z-]{0,40}$/);

/**
 * Files that a person has put into something they have begun and not finished. They stay where they lie, and count as
 * handed over also after the launch in which that was done.
 */
export function createDraftFiles(folder: Folder) {
  const recordOf = (draft: unknown) => join(folder, `${draftName.parse(draft)}.json`);
  const read = async (draft: string) => (await readKept(recordOf(draft), [])).map(String);
  async function change(draft: string, to: (paths: string[]) => string[]): Promise<void> {
    const record = recordOf(draft);
    await mkdir(folder, { recursive: true });
    await withFileLock(record, async () => writeKept(record, [...new Set(to(await read(draft)))]));
  }

  return {
    /** Of all drafts. */
    async named(): Promise<string[]> {
      const records = ((await unlessMissing(readdir(folder))) ?? []).filter((name) => name.endsWith('.json'));
      return (await Promise.all(records.map((name) => readKept(join(folder, name), [])))).flat().map(String);
    },
    async keep(draft: string, paths: readonly string[]): Promise<void> {
      await change(draft, (before) => [...before, ...paths.map(normalize)]);
      handOver(paths, { tabs: true });
    },
    /** Those that are still there. */
    async list(draft: string): Promise<string[]> {
      const there = (await read(draft)).filter((path) => existsSync(path));
      handOver(there, { tabs: true });
      return there;
    },
    async drop(draft: string, paths: readonly string[]): Promise<void> {
      const gone = new Set(paths.map(normalize));
      await change(draft, (before) => before.filter((path) => !gone.has(path)));
    },
  };
}
