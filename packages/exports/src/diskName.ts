/*
 * Finds a disk's name by platform: the root of the path on Windows, the volume name that
 * `diskutil` reports for the mount point from `df` on macOS, and a fixed phrase elsewhere. That
 * phrase also stands in when a program fails or its output doesn't match.
 */
import type { Folder } from '@vantora/studio-contracts/units.ts';
import { runFile } from '@vantora/system/process/runFile.ts';
import { noteError } from '@vantora/system/reports/noteError.ts';
import { win32 } from 'node:path';

const unnamed = 'this disk';

type Run = (program: string, args: string[]) => Promise<{ stdout: string }>;
const usualRun: Run = (program, args) => runFile(program, args, { timeoutMs: 5000 });

/** What the person calls the disk that holds a folder. */
export async function diskName(folder: Folder, platform = process.platform, run = usualRun): Promise<string> {
  if (platform === 'win32') return win32.parse(folder).root.replace(/[\\/]$/, '') || unnamed;
  if (platform !== 'darwin') return unnamed;
  try {
    // The mount point is all that follows the percentage, so `42% /Volumes/My Disk` keeps its
    // space.
    const mount = /\d+%\s+(\/.*)$/m.exec((await run('/bin/df', ['-P', folder])).stdout)![1]!;
    // People know the system's data volume by the name of the system's own.
    const { stdout } = await run('/usr/sbin/diskutil', [
      'info',
      '-plist',
      mount === '/System/Volumes/Data' ? '/' : mount,
    ]);
    const name = /<key>VolumeName<\/key>\s*<string>(.+?)<\/string>/.exec(stdout)![1]!;
    // `&amp;` comes last, or `&amp;lt;` would end as `<` instead of `&lt;`.
    return name.replaceAll('&lt;', '<').replaceAll('&gt;', '>').replaceAll('&amp;', '&');
  } catch (failure) {
    noteError(failure, 'diskName');
    return unnamed;
  }
}
