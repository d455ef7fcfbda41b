import { readFile, stat } from 'node:fs/promises';
import { homedir } from 'node:os';
import { isAbsolute, join } from 'node:path';

import { runFile } from '../process/runFile.ts';
import { system32Tool } from '../process/windowsTools.ts';
import { noteError } from '../reports/noteError.ts';

/** Where people look for what they have saved. Linux desktops keep its name, which is translated, in a file of their own. */
export async function downloadsFolder(
  { XDG_CONFIG_HOME, XDG_DOWNLOAD_DIR }: NodeJS.ProcessEnv = process.env,
): Promise<string> {
  const usual = join(homedir(), 'Downloads');
  if (process.platform === 'win32') return (await downloadsOnWindows()) ?? usual;
  if (process.platform !== 'linux') return usual;
  if (XDG_DOWNLOAD_DIR && isAbsolute(XDG_DOWNLOAD_DIR)) return XDG_DOWNLOAD_DIR;
  const file = join(XDG_CONFIG_HOME || join(homedir(), '.config'), 'user-dirs.dirs');
  const text = await readFile(file, 'utf8').catch(() => '');
  const named = /^XDG_DOWNLOAD_DIR="(.+)"$/m.exec(text)?.[1]?.replace('$HOME', homedir());
  return named && isAbsolute(named) && named !== homedir() ? named : usual;
}

/** The person may have moved it to another drive. */
async function downloadsOnWindows(): Promise<string | undefined> {
  const key = 'HKCU\\Software\\Microsoft\\Windows\\CurrentVersion\\Explorer\\Shell Folders';
  const asked = ['query', key, '/v', '{374DE290-123F-4565-9164-39C4925E467B}'];
  try {
    const { stdout } = await runFile(system32Tool('reg.exe'), asked, { timeoutMs: 5000 });
    const named = /REG_SZ\s+(.+?)\s*$/m.exec(stdout)?.[1];
    // The answer comes in the console's code page: a name that it has garbled is no folder.
    return named && (await stat(named)).isDirectory() ? named : undefined;
  } catch (failure) {
    noteError(failure, 'knownFolder');
    return undefined;
  }
}
