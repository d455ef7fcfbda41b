import type { KeptDraft } from '@vantora/studio-contracts/bridge/areas/drafts.ts';
import type { Folder } from '@vantora/studio-contracts/units.ts';
import { readJsonOr, writeJson } from '@vantora/system/files/jsonFile.ts';
import { withFileLock } from '@vantora/system/locks/withFileLock.ts';
import { pathKey } from '@vantora/system/paths/pathKey.ts';
import { createHash } from 'node:crypto';
import { readdir, rm, stat } from 'node:fs/promises';
import { join } from 'node:path';
import { z } from 'zod';

/** Pictures that were drawn for a message are part of it. */
const mostLetters = 8_000_000;
const sentDraftsMs = 86_400_000;
const shape = z.object({ text: z.string().max(mostLetters).nullable(), at: z.number() });
const placed = shape.extend({ name: z.string(), project: z.string() });

/** Drafts of the pages, a file for each: they outlive a crash of the browser, and of the app. */
export function createKeptDrafts(folder: Folder) {
  const fileOf = (name: unknown, project: Folder | null) => {
    const key = `${String(name)}\0${project === null ? '' : pathKey(project)}`;
    return join(folder, `${createHash('sha256').update(key).digest('hex').slice(0, 32)}.json`);
  };
  const read = async (file: string): Promise<KeptDraft | null> =>
    shape.safeParse(await readJsonOr(file, null).catch(() => null)).data ?? null;

  async function keep(name: string, project: Folder | null, given: KeptDraft): Promise<void> {
    const draft = shape.parse(given);
    const file = fileOf(name, project);
    await withFileLock(file, async () => {
      if (((await read(file))?.at ?? 0) <= draft.at)
        await writeJson(file, { ...draft, name, project }, { mode: 0o600 });
    });
  }

  return {
    read: (name: string, project: Folder | null) => read(fileOf(name, project)),
    keep,
    /** A folder may also move while no page is there to take its drafts along, as when the app quits. */
    async move(from: Folder, to: Folder): Promise<void> {
      if (pathKey(from) === pathKey(to)) return;
      for (const entry of await readdir(folder).catch(() => [])) {
        const file = join(folder, entry);
        const draft = placed.safeParse(await readJsonOr(file, null).catch(() => null)).data;
        if (!draft || pathKey(draft.project) !== pathKey(from)) continue;
        await keep(draft.name, to, draft);
        await rm(file, { force: true });
      }
    },
    /** Removes drafts that were sent: the browser has long written down by itself that they are empty. */
    async sweep(): Promise<void> {
      for (const name of await readdir(folder).catch(() => [])) {
        const file = join(folder, name);
        const isOld = Date.now() - ((await stat(file).catch(() => undefined))?.mtimeMs ?? 0) > sentDraftsMs;
        if (isOld && (await read(file))?.text == null) await rm(file, { force: true });
      }
    },
  };
}
