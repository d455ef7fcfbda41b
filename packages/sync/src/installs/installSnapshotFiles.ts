import type { Folder, ProjectPath } from '@vantora/studio-contracts/units.ts';
import { readJsonOr, writeJson } from '@vantora/system/files/jsonFile.ts';
import { rm } from 'node:fs/promises';
import { join } from 'node:path';
import { z } from 'zod';
import { bindingId } from '../bindings/bindingStore.ts';
import type { HashMemo } from '../capture/hashMemo.ts';
import { portableFiles } from '../paths/pathPolicy.ts';
import { readReceivedMark } from '../receivedMark.ts';
import type { BindingKey, SyncManifest } from '../records.ts';
import { fileMatches } from '../transfers/partDigests.ts';
import { applyInstall, type Install } from './applyInstall.ts';
import { LinkedFolderError } from './linkedFolder.ts';
import { sameEntry } from './planInstall.ts';

export interface SnapshotInstall extends Install {
  snapshotId: string;
  manifest: SyncManifest;
  manifestSha256: string;
  /** The snapshot is what both sides hold from then on. */
  advanceBase: boolean;
  /** It is the person's own work, from another computer. */
  fromSelf: boolean;
}

export interface InstallParts {
  key: BindingKey;
  /** That of sync in the app's data. */
  syncFolder: Folder;
  memo: HashMemo;
  signal: AbortSignal;
  /** Makes one step of the project's history of what `work` does to these files, once nobody else writes there. */
  asOneStep: (paths: ProjectPath[], work: () => Promise<void>) => Promise<void>;
  /** Nothing that files from somebody else say is trusted. */
  noteReceived: (paths: ProjectPath[]) => Promise<void>;
  /** Notes in the binding what the folder holds now. A crash right after it has it called again. */
  onInstalled: (install: SnapshotInstall) => Promise<void>;
}

const blob = z.object({ sha256: z.string().regex(/^[\da-f]{64}$/), size: z.number() });
const removal = z.object({ path: z.string(), before: blob.nullable() });
const journalShape = z.object({
  version: z.literal(1),
  projectPath: z.string(),
  staging: z.string(),
  snapshotId: z.string(),
  manifest: z.custom<SyncManifest>((value) => typeof value === 'object' && value !== null),
  manifestSha256: z.string(),
  advanceBase: z.boolean(),
  fromSelf: z.boolean(),
  removes: z.array(removal),
  writes: z.array(removal.extend(blob.shape)),
});

export const journalOf = ({ key, syncFolder }: Pick<InstallParts, 'key' | 'syncFolder'>) =>
  join(syncFolder, 'installs', `${bindingId(key)}.json`);

/** Puts a snapshot's files, which lie ready in the staging folder, into the project. Whatever ends it, it is finished later. */
export async function installSnapshotFiles(install: SnapshotInstall, parts: InstallParts) {
  await writeJson(journalOf(parts), { version: 1, ...install });
  try {
    return await carryOut(install, parts);
  } catch (failure) {
    if (failure instanceof LinkedFolderError) await forget(install, parts);
    throw failure;
  }
}

/** What a crash or a quit has left half done. False when there is nothing. */
export async function finishInterruptedInstall(parts: InstallParts): Promise<boolean> {
  const install = journalShape.safeParse(await readJsonOr(journalOf(parts), null).catch(() => null)).data;
  if (install?.projectPath !== parts.key.projectPath) return false;
  const abandon = async (reason: string) => {
    console.warn(`[sync] an interrupted install ${reason}; its base is kept`);
    await forget(install, parts);
    return true;
  };
  install.writes = portableFiles(install.writes);
  install.removes = portableFiles(install.removes);
  if (!(await isStaged(install, parts))) return abandon('lost or changed staged files');
  try {
    await carryOut(install, parts);
    return true;
  } catch (failure) {
    if (failure instanceof LinkedFolderError) return abandon('would go through a linked folder');
    throw failure;
  }
}

async function carryOut(install: SnapshotInstall, parts: InstallParts) {
  const paths = [...install.removes, ...install.writes].map(({ path }) => path);
  let skipped: ProjectPath[] = [];
  await parts.asOneStep(paths, async () => {
    ({ skipped } = await applyInstall(install, parts.memo));
  });
  if (skipped.length) console.warn('[sync] install left files edited since its plan:', skipped.length);
  const arrived = install.writes.map(({ path }) => path).filter((path) => !skipped.includes(path));
  const received = install.fromSelf ? (await readReceivedMark(parts.key.projectPath, arrived)).files : arrived;
  if (received.length) await parts.noteReceived(received);
  await parts.onInstalled(install);
  await forget(install, parts);
  return { skipped };
}

/** Contents that have found their place are no longer in the staging folder, and edited files stay as they are. */
async function isStaged({ projectPath, staging, writes }: SnapshotInstall, { memo, signal }: InstallParts) {
  const now = await memo.ask('entries', projectPath, { paths: writes.map(({ path }) => path) }, signal);
  const left = writes.filter(({ before }, at) => sameEntry(now[at]!.entry, before));
  for (const { sha256, size } of new Map(left.map((write) => [write.sha256, write])).values())
    if (!(await fileMatches(join(staging, sha256), sha256, size, signal))) return false;
  return true;
}

async function forget({ staging }: Install, parts: InstallParts): Promise<void> {
  await rm(journalOf(parts), { force: true });
  await rm(staging, { recursive: true, force: true });
}
