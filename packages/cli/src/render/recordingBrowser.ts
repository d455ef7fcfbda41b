import { findBrowser, type FoundBrowser } from '@vantora/browser/findBrowser.ts';
import { realpath, stat } from 'node:fs/promises';
import { dirname } from 'node:path';
import { RenderFailure } from './renderFailure.ts';

const [OTHERS_WRITE, STICKY] = [0o002, 0o1000];

/** The app's own copy where it has one, else the computer's. */
export async function findRecordingBrowser(program = process.env.VANTORA_RECORDING_BROWSER): Promise<FoundBrowser> {
  if (!program) return findBrowser({ hidden: true });
  const folder = await folderOpenToOthers(program);
  if (folder === undefined) return { program, windowless: true };
  throw new RenderFailure(
    'browser_failed',
    `Vantora won't run the browser it records your video in from ${folder}, because another account on this computer can change that folder. Remove other accounts' write access to it, then export again.`,
  );
}

/** Who can write to any folder above a program can put another in its place. Windows does not tell it this way. */
async function folderOpenToOthers(program: string): Promise<string | undefined> {
  const self = process.getuid?.();
  if (self === undefined) return undefined;
  for (let folder = dirname(await realpath(program)); folder !== dirname(folder); folder = dirname(folder)) {
    const { mode, uid } = await stat(folder);
    if ((uid !== self && uid !== 0) || (mode & OTHERS_WRITE && !(mode & STICKY))) return folder;
  }
  return undefined;
}
