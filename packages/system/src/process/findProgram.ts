import { accessSync, constants, statSync } from 'node:fs';
import { delimiter, isAbsolute, join, resolve } from 'node:path';

const onWindows = process.platform === 'win32';

/**
 * The file that a program's name stands for on the Path of `env`. A name with a folder in it counts from the current
 * folder; a bare name is never looked for there, so that a project cannot put its own program in front.
 */
export function findProgram(name: string, env: NodeJS.ProcessEnv = process.env): string | undefined {
  const endings = onWindows ? ['', ...(env.PATHEXT ?? '.COM;.EXE;.BAT;.CMD').split(';')] : [''];
  const places =
    isAbsolute(name) || /[/\\]/.test(name) ? [resolve(name)] : searchFolders(env).map((folder) => join(folder, name));
  return places.flatMap((place) => endings.map((ending) => place + ending)).find(isProgram);
}

function searchFolders(env: NodeJS.ProcessEnv) {
  const path = env.PATH ?? Object.entries(env).find(([key]) => key.toUpperCase() === 'PATH')?.[1] ?? '';
  return path.split(delimiter).filter((folder) => isAbsolute(folder));
}

function isProgram(file: string) {
  try {
    accessSync(file, onWindows ? constants.F_OK : constants.X_OK);
    return statSync(file).isFile();
  } catch {
    return false;
  }
}
