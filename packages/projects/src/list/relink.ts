import { Refusal } from '@vantora/studio-contracts/refusal.ts';
import { realPathKey } from '@vantora/system/paths/pathKey.ts';
import { access, realpath } from 'node:fs/promises';

import { notProjectError, pickedFolderHint } from '../notAProject.ts';
import { isCompositionFolder, namesIn } from '../projectFolder.ts';
import type { Recents } from './recents.ts';

/** Gives a project whose folder is gone the folder that the person has found. Answers its path. */
export async function relinkProject(path: string, to: string, recents: Recents): Promise<string> {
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
  if (!isCompositionFolder(await namesIn(target))) throw pickedFolderHint(await notProjectError(target));
  await recents.changeRecord(record.path, (known) => ({ ...known, path: target }));
  return target;
}
