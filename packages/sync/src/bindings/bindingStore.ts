import type { Folder } from '@vantora/studio-contracts/units.ts';
import { folderIdentity } from '@vantora/system/files/findMovedFolder.ts';
import { contentHash } from '@vantora/system/files/contentVersion.ts';
import { damagedRecord } from '@vantora/system/files/keptRecord.ts';
import { readPlain } from '@vantora/system/files/readPlain.ts';
import { retryWhileBusy, unlessMissing } from '@vantora/system/files/retryWhileBusy.ts';
import { writeWhole } from '@vantora/system/files/writeWhole.ts';
import { withFileLock } from '@vantora/system/locks/withFileLock.ts';
import { noteError } from '@vantora/system/reports/noteError.ts';
import { copyFile, readdir, rename, rm, stat } from 'node:fs/promises';
import { basename, join } from 'node:path';
import type { BindingKey, SyncBinding } from '../records.ts';
import { bindingKey, checkBinding } from './checkBinding.ts';
import { createRefusals } from './refusals.ts';

/** Names the files of a binding, and its lane. */
export const bindingId = ({ backend, account, projectPath }: BindingKey): string =>
  contentHash([backend, account, projectPath].join('\0')).slice(0, 40);

const onItsDrive = (mark: string | undefined) => mark?.slice(mark.indexOf(':') + 1);

/** Whether the very folder lies there that the binding was made for. Drives may get other numbers with each start. */
export async function isFolderOf({ folderMark, projectPath }: SyncBinding): Promise<boolean> {
  const now = await folderIdentity(projectPath).catch(() => undefined);
  return now !== undefined && onItsDrive(now) === onItsDrive(folderMark);
}
const isGone = async (binding: SyncBinding) => Boolean(binding.isGone) && !(await isFolderOf(binding));

/** What all bindings say together. */
export interface CheckedBindings {
  bindings: SyncBinding[];
  /** Projects whose binding is damaged, or of a later version: whether they sync is not known. */
  unresolved: Folder[];
  /** There is a damaged one of which nobody knows whose it is. */
  unreadable: boolean;
  /** Whether all this may have changed, also by another copy of the app. */
  changed: () => Promise<boolean>;
  /** The same without a look at the disk: by this copy. */
  changedNow: () => boolean;
}

/**
 * Keeps which folders sync with what. A binding may name the only other copy of a project: each has a second file beside
 * it, and one that cannot be read is told and never overwritten.
 *
 * `folder` is that of sync in the app's data.
 */
export function createSyncBindingStore(folder: Folder) {
  const place = join(folder, 'bindings');
  const fileOf = (key: BindingKey) => join(place, `${bindingId(key)}.json`);
  const told = new Set<string>();
  let writes = 0;

  /** One after another, whatever binding they are about. */
  const inTurn = <Result>(work: () => Promise<Result>) =>
    withFileLock(place, async () => {
      writes++;
      return work();
    });

  /** False when `commitIf` says no at the last moment. */
  async function put(file: string, binding: SyncBinding, commitIf = () => true): Promise<boolean> {
    const moved = new Error('the binding has moved on');
    const check = async () => {
      if (!commitIf()) throw moved;
    };
    try {
      await writeWhole(file, `${JSON.stringify(binding)}\n`, { mode: 0o600, check });
    } catch (failure) {
      if (failure === moved) return false;
      throw failure;
    }
    await copyFile(file, `${file}.last`).catch(() => undefined);
    return true;
  }

  async function setAside(file: string): Promise<string> {
    const aside = `${file}.damaged-${new Date().toISOString().replaceAll(/[:.]/g, '-')}`;
    await rename(file, aside);
    return basename(aside);
  }

  function tell(file: string, sentence: string): void {
    if (!told.has(file)) noteError(new Error(sentence), damagedRecord, { file: basename(file) });
    told.add(file);
  }

  async function mend(file: string, key: BindingKey): Promise<SyncBinding | null> {
    const second = checkBinding(await readRecord(`${file}.last`), key);
    const name = basename(key.projectPath);
    if (!second) {
      console.warn('[sync] a binding file could not be read; treated as unbound');
      tell(
        file,
        `What ties “${name}” to its copy in the cloud can't be read. Both are untouched, but no longer synced.`,
      );
      return null;
    }
    return inTurn(async () => {
      const now = checkBinding(await readRecord(file), key);
      if (now) return now; // somebody was faster
      const aside = await unlessMissing(setAside(file));
      await put(file, second);
      tell(
        file,
        `The record that syncs “${name}” was damaged. Its last good copy is in use again; it is kept as ${aside}.`,
      );
      return second;
    });
  }

  async function read(key: BindingKey): Promise<SyncBinding | null> {
    const record = await readRecord(fileOf(key));
    if (record === undefined) return null;
    const binding = checkBinding(record, key) ?? (await mend(fileOf(key), key));
    return binding && (await isGone(binding)) ? null : binding;
  }

  async function checked(): Promise<CheckedBindings> {
    const [seen, seenAt] = [writes, await timeOf(place)];
    const found: Pick<CheckedBindings, 'bindings' | 'unresolved' | 'unreadable'> = {
      bindings: [],
      unresolved: [],
      unreadable: false,
    };
    const look = async (name: string) => {
      const record = await readRecord(join(place, name));
      const key = bindingKey.safeParse(record).data;
      const isOwn = key && fileOf(key) === join(place, name);
      const binding = isOwn && (checkBinding(record, key) ?? (await read(key)));
      if (binding) found.bindings.push(...((await isGone(binding)) ? [] : [binding]));
      else if (key) found.unresolved.push(key.projectPath);
      else if (record !== undefined) found.unreadable = true;
    };
    const names = await unlessMissing(readdir(place), []);
    await Promise.all(names.filter((name) => name.endsWith('.json')).map(look));
    return {
      ...found,
      changed: async () => writes !== seen || (await timeOf(place)) !== seenAt,
      changedNow: () => writes !== seen,
    };
  }

  const all = async () => (await checked()).bindings;
  return {
    ...createRefusals(folder),
    all,
    checked,
    read,
    write: (binding: SyncBinding, commitIf?: () => boolean): Promise<boolean> =>
      inTurn(async () => {
        const file = fileOf(binding);
        const record = await readRecord(file);
        if (record !== undefined && !checkBinding(record, binding)) await setAside(file);
        const folderMark = await folderIdentity(binding.projectPath).catch(() => undefined);
        const { isGone: wasGone, ...kept } = binding;
        return put(file, { ...kept, ...(folderMark ? { folderMark } : wasGone && { isGone: wasGone }) }, commitIf);
      }),
    remove: (key: BindingKey, commitIf = () => true): Promise<boolean> =>
      inTurn(async () => {
        if (!commitIf()) return false;
        for (const file of [`${fileOf(key)}.last`, fileOf(key)]) await rm(file, { force: true });
        return true;
      }),
    list: async (backend: string, account: string): Promise<SyncBinding[]> =>
      (await all()).filter((binding) => binding.backend === backend && binding.account === account),
  };
}

/** Nothing where there is no file, null where it is damaged. */
async function readRecord(file: string): Promise<unknown> {
  const text = await unlessMissing(retryWhileBusy(() => readPlain(file)));
  try {
    return text === undefined ? undefined : JSON.parse(text);
  } catch {
    return null;
  }
}

const timeOf = async (folder: Folder) => (await unlessMissing(stat(folder, { bigint: true })))?.mtimeNs;
