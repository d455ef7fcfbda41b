import { platformWords } from '@vantora/studio-contracts/platformWords.ts';
import { Refusal } from '@vantora/studio-contracts/refusal.ts';
import { open } from 'node:fs/promises';
import { homedir } from 'node:os';
import { isAbsolute, join, relative, sep } from 'node:path';
import { codeOf } from './retryWhileBusy.ts';

/** Systems ask the person before a program may read these. */
export const PERSONAL_FOLDERS = ['Documents', 'Downloads', 'Desktop'];

/** The sentence for a folder that cannot be read; any other failure comes back as it is. */
export function unreadable(path: string, failure: unknown, platform: string = process.platform): unknown {
  if (failure instanceof Refusal) return failure;
  const refuse = (sentence: string) =>
    Object.assign(new Refusal(sentence, { cause: failure }), { code: codeOf(failure) });
  switch (codeOf(failure)) {
    case 'ENOENT':
      return refuse(`Nothing is at ${path}.`);
    case 'ENOTDIR':
      return refuse(`${path} is a file. Open its project's folder.`);
    case 'ELOOP':
      return refuse(`${path} is a link that leads back to itself.`);
    case 'EACCES':
    case 'EPERM': {
      const { system, folderAccess } = platformWords(platform);
      const personal = PERSONAL_FOLDERS.map((name) => join(homedir(), name)).find((folder) => isWithin(folder, path));
      return folderAccess && (personal || codeOf(failure) === 'EPERM')
        ? refuse(`${system} did not let Vantora read ${personal ?? path}. ${folderAccess}`)
        : refuse(`Vantora is not allowed to read ${path}.`);
    }
    default:
      return failure;
  }
}

/** A failure while a folder of the person's was read. The same codes come from the place that is written to. */
export async function sourceRefusal(source: string, failure: unknown): Promise<unknown> {
  if (!['EACCES', 'EPERM'].includes(codeOf(failure) ?? '')) return failure;
  const path = (failure as NodeJS.ErrnoException).path ?? source;
  if (!isWithin(source, path)) return failure;
  const readable = await open(path, 'r').catch(() => undefined);
  await readable?.close();
  return readable ? failure : unreadable(path, failure);
}

export function isWithin(folder: string, path: string): boolean {
  const way = relative(folder, path);
  return way !== '..' && !way.startsWith(`..${sep}`) && !isAbsolute(way);
}
