/*
 * Resolves a dropped folder to its real path and refuses it unless it can be opened as a folder
 * and lies neither inside the project nor around it.
 */
import { Refusal } from '@vantora/studio-contracts/refusal.ts';
import { codeOf } from '@vantora/system/files/retryWhileBusy.ts';
import { isWithin, unreadable } from '@vantora/system/files/unreadable.ts';
import { opendir, realpath } from 'node:fs/promises';
import { basename } from 'node:path';

/** A folder that the person gave an agent to read, and not to change. Answers its real path. */
export async function checkDroppedFolder(folder: string, project: string): Promise<string> {
  const name = `"${basename(folder)}"`;
  let real: string;
  try {
    real = await realpath(folder);
    // `realpath` succeeds for a plain file too; opening it as a directory is what fails then, with
    // ENOTDIR.
    await (await opendir(real)).close();
  } catch (failure) {
    if (codeOf(failure) !== 'ENOENT' && codeOf(failure) !== 'ENOTDIR') throw unreadable(folder, failure);
    const sentence = `${name} is gone or is not a folder now. Drop it again, or remove it from the message.`;
    throw new Refusal(sentence, { cause: failure });
  }
  // Both sides are compared as real paths, so a link elsewhere that leads into the project is
  // still recognised as part of it.
  const own = await realpath(project);
  if (isWithin(own, real))
    throw new Refusal(`${name} is already part of this project, so the agent can already see it.`);
  if (isWithin(real, own)) {
    throw new Refusal(`${name} holds this project, and the agent could not be kept from changing it there.`);
  }
  return real;
}
