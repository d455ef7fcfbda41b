import { Refusal } from '@vantora/studio-contracts/refusal.ts';
import { isWithin, unreadable } from '@vantora/system/files/unreadable.ts';
import { realPathKey } from '@vantora/system/paths/pathKey.ts';
import { access, readdir, realpath, stat } from 'node:fs/promises';

import { notProjectError, pickedFolderHint } from '../notAProject.ts';
import { isCompositionFolder } from '../projectFolder.ts';
import { folderMarkOf } from './folderFacts.ts';
import type { Recents } from './recents.ts';

/**
 * Gives a project whose folder is gone the folder that the person has found. Answers its path. `ownFolders`: where the app
 * itself keeps projects.
 */
export async function relinkProject(
  path: string,
  to: string,
  { ownFolders, recents }: { ownFolders: readonly string[]; recents: Recents },
): Promise<string> {
  const record = await recents.find(path);
  if (!record) throw new Refusal('That project is not in Home.');
  const isThere = await access(record.path).then(
    () => true,
    () => false,
  );
  if (isThere) throw new Refusal("This project's folder is there. Open it as it is.");
  const target = await realpath(to).catch((cause: unknown) => {
    throw new Refusal(`Nothing is at ${to}.`, { cause });
  });
  const key = realPathKey(target);
  if ((await recents.read()).some((other) => realPathKey(other.path) === key)) {
    throw new Refusal(`${to} is already in Home.`);
  }
  const names = await readdir(target).catch((failure: unknown) => {
    throw unreadable(to, failure);
  });
  if (!isCompositionFolder(names)) throw pickedFolderHint(await notProjectError(target));
  const isSame = folderMarkOf(await stat(target)) === record.folderMark;
  const isOwn = isSame || ownFolders.some((own) => isWithin(own, target));
  await recents.changeRecord(record.path, ({ made, ...known }) => ({
    ...known,
    path: target,
    // That the app made the old folder says nothing of another one, which may be a download.
    ...(isSame && made && { made }),
    ...(!isOwn && { importedFrom: target }),
  }));
  return target;
}
