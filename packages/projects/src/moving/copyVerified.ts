import { Refusal } from '@vantora/studio-contracts/refusal.ts';
import { contentHash, versionOfFile } from '@vantora/system/files/contentVersion.ts';
import { codeOf, unlessMissing } from '@vantora/system/files/retryWhileBusy.ts';
import { cp, lstat, open, readdir } from 'node:fs/promises';
import { join } from 'node:path';
import { isDeepStrictEqual } from 'node:util';

export interface TreeEntry {
  /** Relative to the tree; empty for its top. */
  name: string;
  kind: 'directory' | 'file';
  bytes: number;
  /** Empty unless asked for. */
  hash: string;
}

/** All of a project, depth first and by name. What a link names would not come along to another drive. */
export async function projectTreeEntries(root: string, { hashing = false } = {}): Promise<TreeEntry[]> {
  const entries: TreeEntry[] = [];
  async function visit(name: string) {
    const path = join(root, name);
    const facts = await (name ? unlessMissing(lstat(path)) : lstat(path));
    if (!facts) return;
    if (facts.isFile()) {
      entries.push({ name, kind: 'file', bytes: facts.size, hash: hashing ? await versionOfFile(path) : '' });
    } else if (facts.isDirectory()) {
      entries.push({ name, kind: 'directory', bytes: 0, hash: '' });
      for (const child of (await readdir(path)).sort()) await visit(join(name, child));
    } else throw new Refusal('This project contains a link or special file. Keep it in its current folder.');
  }
  await visit('');
  return entries;
}

/** Another text once any file of the tree has changed; nothing is read but names, sizes and times. */
export async function treeStamp(root: string): Promise<string> {
  const files = (await projectTreeEntries(root)).filter(({ kind }) => kind === 'file');
  const times = await Promise.all(files.map(async ({ name }) => (await lstat(join(root, name))).mtimeMs));
  return contentHash(JSON.stringify([files, times]));
}

/** Copies a project and proves that the copy is the same, and on the disk: only then may the source go. */
export async function copyVerified(from: string, to: string, copy = cp): Promise<void> {
  const before = await projectTreeEntries(from, { hashing: true });
  await copy(from, to, { recursive: true, force: false, errorOnExist: true, preserveTimestamps: true });
  const lists = await Promise.all([to, from].map((folder) => projectTreeEntries(folder, { hashing: true })));
  if (!lists.every((list) => isDeepStrictEqual(list, before))) {
    throw new Refusal('The project changed while it was copied. Nothing was removed. Try again when it is idle.');
  }
  for (const { name } of before) await flush(join(to, name));
}

/** A drive may be pulled out as soon as the move says that it is done. */
export async function flush(path: string): Promise<void> {
  // Windows flushes only what may be written.
  const file = await open(path, 'r+').catch(() => open(path, 'r'));
  try {
    await file.sync();
  } catch (failure) {
    // A network drive tells only now that it has kept nothing; other failures say that it cannot flush at all.
    if (['EIO', 'ENOSPC', 'EDQUOT'].includes(codeOf(failure) ?? '')) throw failure;
  } finally {
    await file.close();
  }
}
