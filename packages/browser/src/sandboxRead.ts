import { win32 } from 'node:path';

import { runFile } from '@vantora/system/process/runFile.ts';
import { system32Tool } from '@vantora/system/process/windowsTools.ts';

/** All application packages, which is what a sandboxed process counts as. */
const sandboxes = '*S-1-15-2-1';
const probeFile = 'icudtl.dat';

/**
 * On Windows a browser's sandboxed processes cannot read its own files unless the folder lets them; an installer sees to
 * that, an unpacked archive does not. Never fails; answers nothing elsewhere.
 */
export async function repairSandboxRead(
  folder: string,
  log: (line: string) => void,
  { platform = process.platform as string, run = runFile } = {},
): Promise<'present' | 'granted' | 'failed' | undefined> {
  if (platform !== 'win32') return undefined;
  const icacls = async (...args: string[]) =>
    (await run(system32Tool('icacls.exe'), args, { timeoutMs: 30_000 })).stdout;
  const probe = win32.join(folder, probeFile);
  const mayRead = async () => (await icacls(probe, '/findsid', sandboxes)).includes(probeFile);
  try {
    if (await mayRead()) return 'present';
    await icacls(folder, '/grant', `${sandboxes}:(OI)(CI)(RX)`, '/Q');
    if (await mayRead()) {
      log(`launch: the sandbox may now read and run ${folder}`);
      return 'granted';
    }
    log(`launch: the sandbox still cannot read ${probe} after the grant on ${folder}`);
  } catch (failure) {
    log(`launch: the sandbox read grant on ${folder} failed: ${(failure as Error).message}`);
  }
  return 'failed';
}
