import { rm, stat, statfs, writeFile } from 'node:fs/promises';
import { dirname, join } from 'node:path';

export interface StorageState {
  state: 'ok' | 'missing' | 'readonly' | 'full';
  /** Null when unknown. */
  freeBytes: number | null;
}

/** Below this, a film with its footage and renders soon has no room. */
const fullBelowBytes = 1024 ** 3;

/** Whether projects can be saved in a folder, or, where it is not there yet, beside it. */
export async function storageState(folder: string): Promise<StorageState> {
  const checked = (await isFolder(folder)) ? folder : dirname(folder);
  if (!(await isFolder(checked))) return { state: 'missing', freeBytes: null };
  const probe = join(checked, `.vantora-write-test-${process.pid}`);
  try {
    await writeFile(probe, '');
    await rm(probe, { force: true });
  } catch {
    return { state: 'readonly', freeBytes: null };
  }
  const facts = await statfs(checked).catch(() => undefined);
  const freeBytes = facts ? facts.bavail * facts.bsize : null;
  return { state: freeBytes !== null && freeBytes < fullBelowBytes ? 'full' : 'ok', freeBytes };
}

/** What to do about it; null when all is well. */
export function storageSentence(folder: string, state: StorageState['state']): string | null {
  const sentences = {
    ok: null,
    missing: `${folder} isn't available. Plug in its drive, or choose another folder in Settings > Storage.`,
    readonly: `Vantora can't save to ${folder}. Fix its permissions, or choose another folder in Settings > Storage.`,
    full: `${folder} is almost full. Free up space there, or choose another folder in Settings > Storage.`,
  };
  return sentences[state];
}

async function isFolder(path: string): Promise<boolean> {
  return stat(path).then(
    (facts) => facts.isDirectory(),
    () => false,
  );
}
