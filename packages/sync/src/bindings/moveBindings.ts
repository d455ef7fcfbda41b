import type { Folder } from '@vantora/studio-contracts/units.ts';
import { findMovedFolder } from '@vantora/system/files/findMovedFolder.ts';
import { readJsonOr, writeJson } from '@vantora/system/files/jsonFile.ts';
import { unlessDamaged } from '@vantora/system/files/retryWhileBusy.ts';
import { existsSync } from 'node:fs';
import { rm } from 'node:fs/promises';
import { dirname } from 'node:path';
import type { EngineCore } from '../engine/engineCore.ts';
import { journalOf } from '../installs/installSnapshotFiles.ts';
import { bindingId, isFolderOf } from './bindingStore.ts';

type MoveParts = Pick<EngineCore, 'host' | 'lanes' | 'store'>;

/**
 * A folder has moved: whatever it syncs with follows, for every account. Ended by a crash, it goes on with the next call:
 * the old records go last.
 */
export async function moveBindings({ host, lanes, store }: MoveParts, from: Folder, to: Folder): Promise<void> {
  for (const binding of (await store.all()).filter(({ projectPath }) => projectPath === from)) {
    const next = { ...binding, projectPath: to };
    const [old, own] = [binding, next].map((key) => journalOf({ key, syncFolder: host.folder })) as [string, string];
    await lanes.end(bindingId(next), async () => {
      // A folder that syncs already stays with what it has. What lay there before it has no say.
      const there = await store.read(next);
      if (there && (await isFolderOf(there))) return;
      const install = (await unlessDamaged(readJsonOr(old, null), null)) as object | null;
      if (install) await writeJson(own, { ...install, projectPath: to });
      await store.write(next);
    });
    await lanes.end(bindingId(binding), () => store.remove(binding));
    await rm(old, { force: true });
  }
}

/** A new project under the name of one that was thrown away must not take its place in the cloud. */
export async function noteGone({ lanes, store }: Pick<MoveParts, 'lanes' | 'store'>, folder: Folder) {
  for (const binding of (await store.all()).filter(({ projectPath }) => projectPath === folder))
    await lanes.end(bindingId(binding), async () =>
      // A sync may have written more into it since.
      store.write({ ...((await store.read(binding)) ?? binding), isGone: true }),
    );
}

/** Finds projects again that were moved while nobody looked: by hand, or before a crash. `known`: on another drive a folder is another one. */
export async function followMovedFolders(
  parts: MoveParts,
  known: readonly { from: Folder; to: Folder }[] = [],
): Promise<void> {
  for (const { from, to } of known) await moveBindings(parts, from, to);
  for (const { folderMark, projectPath } of await parts.store.all()) {
    if (!folderMark || existsSync(projectPath)) continue;
    const now = await findMovedFolder(projectPath, folderMark, [parts.host.projectsRoot()]);
    if (now) await moveBindings(parts, projectPath, now);
    // Not so on a drive that is not connected.
    else if (existsSync(dirname(projectPath))) await noteGone(parts, projectPath);
  }
}
