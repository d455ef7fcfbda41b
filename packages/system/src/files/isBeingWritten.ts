import { open, readdir, readFile, readlink, realpath } from 'node:fs/promises';
import { join } from 'node:path';
import { runFile } from '../process/runFile.ts';
import { codeOf } from './retryWhileBusy.ts';

/**
 * Whether a program of this computer has a file open to write to it, however long its pauses are. Nothing where the system
 * does not tell; what another computer writes on a shared drive shows in the file alone.
 */
export async function isBeingWritten(
  file: string,
  { platform = process.platform as string, run = runFile } = {},
): Promise<boolean | undefined> {
  try {
    if (platform === 'linux') return await isOpenOnLinux(await realpath(file));
    if (platform === 'darwin') return /^a[wu]/m.test((await run('/usr/sbin/lsof', ['-F', 'a', '--', file])).stdout);
    // Whoever writes there lets nobody else do so.
    await (await open(file, 'r+')).close();
    return false;
  } catch (failure) {
    if (platform === 'darwin' && (failure as { code?: unknown }).code === 1) return false; // nobody has it open
    return codeOf(failure) === 'EBUSY' ? true : undefined;
  }
}

/** Whether a program has it open to write. Other people's programs do not tell what they have open. */
async function isOpenOnLinux(file: string): Promise<boolean> {
  const pids = (await readdir('/proc')).filter((name) => /^\d+$/.test(name) && Number(name) !== process.pid);
  for (const pid of pids) {
    const folder = join('/proc', pid, 'fd');
    const files = await readdir(folder).catch(() => []);
    const targets = await Promise.all(files.map((number) => readlink(join(folder, number)).catch(() => '')));
    for (const [at, target] of targets.entries()) {
      if (target !== file) continue;
      const facts = await readFile(join('/proc', pid, 'fdinfo', files[at]!), 'utf8').catch(() => '');
      const mode = Number.parseInt(/^flags:\s*(\d+)/m.exec(facts)?.[1] ?? '0', 8) & 3;
      if (mode !== 0) return true;
    }
  }
  return false;
}
