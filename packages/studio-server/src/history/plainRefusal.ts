import { Refusal } from '@vantora/studio-contracts/refusal.ts';
import type { Folder } from '@vantora/studio-contracts/units.ts';
import { codeOf } from '@vantora/system/files/retryWhileBusy.ts';
import { relative, isAbsolute } from 'node:path';

const refusals = new Set(['EPERM', 'EACCES', 'EROFS']);

function isInside(folder: Folder, path: string): boolean {
  const way = relative(folder, path);
  return !way.startsWith('..') && !isAbsolute(way);
}

/** A system that does not let the app write says so in a code; the person hears which folder it is, and what helps. */
export function plainRefusal(
  failure: unknown,
  project: Folder,
  historyRoot: Folder,
  platform: NodeJS.Platform = process.platform,
): unknown {
  const code = codeOf(failure);
  const path = (failure as { path?: unknown }).path;
  if (!refusals.has(code ?? '') || typeof path !== 'string') return failure;
  // On Windows a lock that another process holds looks like a missing right.
  if (platform === 'win32' && /owner\.pid([.-][^\\/]*)?$/.test(path)) return failure;
  const system = platform === 'win32' ? 'Windows' : 'Your computer';
  const sentence = isInside(historyRoot, path)
    ? `${system} would not let Vantora write in the folder where it keeps project history, so Undo and steps are off. Give your user account write access to that folder (it may be owned by another account), then try again.`
    : isInside(project, path)
      ? `${system} would not let Vantora write in this project's folder, so it cannot keep the project's history. The folder may be read-only, protected (Controlled Folder Access, a privacy setting) or held by a sync app; move the project to a folder Vantora may write in, or allow it, then try again.`
      : undefined;
  return sentence === undefined ? failure : Object.assign(new Refusal(sentence, { cause: failure }), { code });
}
