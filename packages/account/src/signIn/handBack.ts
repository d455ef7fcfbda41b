/**
 * A sign-in ends in the person's browser with a link, and the system gives that to whichever copy of the app it knows: not
 * always the one that waits for it, which may run on another data folder. All copies meet in one folder.
 */
import { contentHash } from '@vantora/system/files/contentVersion.ts';
import { unlessMissing } from '@vantora/system/files/retryWhileBusy.ts';
import { writeWhole } from '@vantora/system/files/writeWhole.ts';
import { dataFolder } from '@vantora/system/paths/appFolders.ts';
import { noteError } from '@vantora/system/reports/noteError.ts';
import { mkdir, readFile, readdir, rm, stat, writeFile } from 'node:fs/promises';
import { join } from 'node:path';
import { setTimeout as wait } from 'node:timers/promises';

const longestWaitMs = 10 * 60_000;
const lookEveryMs = 250;

export const handBackFolder = (env: NodeJS.ProcessEnv) =>
  join(dataFolder({ ...env, VANTORA_DESKTOP_DATA: '' }), 'sign-in');

/** The `state` of a sign-in is a secret of that sign-in, so no file is called by it. */
function filesOf(folder: string, state: string) {
  const [waiting, link] = ['wait', 'link'].map((ending) => join(folder, `${contentHash(state)}.${ending}`));
  const remove = () => Promise.all([waiting!, link!].map((file) => rm(file, { force: true })));
  return { waiting: waiting!, link: link!, remove };
}

async function isFresh(file: string): Promise<boolean> {
  const facts = await unlessMissing(stat(file));
  return facts !== undefined && Date.now() - facts.mtimeMs <= longestWaitMs;
}

/** For the copy that begins a sign-in. Answers the link; nothing when it no longer waits, or none came in time. */
export async function waitForSignInHandBack(folder: string, state: string, stillWaits: () => boolean) {
  const { waiting, link, remove } = filesOf(folder, state);
  try {
    await mkdir(folder, { recursive: true, mode: 0o700 });
    for (const file of (await readdir(folder)).map((name) => join(folder, name)))
      if (!(await isFresh(file))) await rm(file, { force: true });
    await writeFile(waiting, '', { mode: 0o600 });
    while (stillWaits() && (await isFresh(waiting))) {
      const handed = await unlessMissing(readFile(link, 'utf8'));
      // The link goes first: for its sender, one that lies there when nobody waits has not been taken.
      if (handed) return await rm(link, { force: true }).then(() => handed);
      await wait(lookEveryMs, undefined, { ref: false });
    }
  } catch (failure) {
    noteError(failure, 'signInHandBack');
  } finally {
    await remove().catch(() => {});
  }
  return undefined;
}

/** For a copy that is started with a link. False when it is no sign-in's, or nobody waits for it. */
export async function handSignInBack(folder: string, address: string): Promise<boolean> {
  const state = URL.canParse(address) && new URL(address).searchParams.get('state');
  if (!state) return false;
  const { waiting, link, remove } = filesOf(folder, state);
  try {
    if (await isFresh(waiting)) {
      await writeWhole(link, address, { mode: 0o600 });
      // Who has given up meanwhile has left the link lying; who has taken it has removed it.
      if ((await isFresh(waiting)) || !(await isFresh(link))) return true;
    }
    await remove();
  } catch (failure) {
    noteError(failure, 'signInHandBack');
  }
  return false;
}
