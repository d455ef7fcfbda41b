import { isAlive as isRunning } from '@vantora/system/process/isAlive.ts';
import { createHash } from 'node:crypto';
import { mkdir, readdir, rename, rm } from 'node:fs/promises';
import { tmpdir } from 'node:os';
import { join } from 'node:path';

const staged = /^([\da-f]{64})(?:\.(\d+))?\.(zip|exe)$/;

/**
 * Where this process downloads a build that cannot lie beside the installed app. What an earlier launch has fetched of the
 * same file is taken over; everything else there goes, but for what another running copy is fetching.
 */
export async function stagingFile(
  installed: string,
  sha256: string,
  kind: 'zip' | 'exe' = 'zip',
  { isAlive = isRunning, temporary = tmpdir() } = {},
): Promise<string> {
  const copy = createHash('sha1').update(installed).digest('hex').slice(0, 12);
  const folder = join(temporary, `vna-update-${copy}`);
  await mkdir(folder, { recursive: true, mode: 0o700 });
  const own = `${sha256}.${process.pid}.${kind}`;
  const names = await readdir(folder);
  let isThere = names.includes(own);
  for (const name of names) {
    if (name === own) continue;
    const [, digest, pid, ending] = staged.exec(name) ?? [];
    if (pid && Number(pid) !== process.pid && isAlive(Number(pid))) continue;
    if (!isThere && digest === sha256 && ending === kind) {
      isThere = await rename(join(folder, name), join(folder, own)).then(
        () => true,
        () => false,
      );
      if (isThere) continue;
    }
    await rm(join(folder, name), { recursive: true, force: true });
  }
  return join(folder, own);
}
