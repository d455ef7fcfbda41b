/*
 * Moves a project's binding records out of `.vantora` into a time-stamped folder inside it, so
 * that they no longer lie where they were. The caller gets a function that moves them back, and
 * the same function undoes a run that fails halfway. A project without such records is left
 * untouched.
 */
import { Refusal } from '@vantora/studio-contracts/refusal.ts';
import type { Folder } from '@vantora/studio-contracts/units.ts';
import { mkdirInside } from '@vantora/system/files/insideProject.ts';
import { retryWhileBusy, unlessMissing } from '@vantora/system/files/retryWhileBusy.ts';
import { lstat, readdir, rename, rmdir } from 'node:fs/promises';
import { join } from 'node:path';

const binding = /^(?:share|review|review-.+|project|publish)\.json$/;

/**
 * A project that comes from elsewhere must not go on writing to the links of whoever shared it. Answers how to bring them
 * back, for an import that fails after all.
 */
export async function setAsideBindings(project: Folder, now = new Date()): Promise<() => Promise<void>> {
  const records = join(project, '.vantora');
  const facts = await unlessMissing(lstat(records));
  // `lstat` does not follow links, so a linked `.vantora` fails this test, and nothing behind the
  // link is renamed.
  if (facts && !facts.isDirectory())
    throw new Refusal("its .vantora folder is a link, so its share links can't be set aside.");
  const entries = facts ? await readdir(records, { withFileTypes: true }) : [];
  const names = entries.filter((entry) => !entry.isDirectory() && binding.test(entry.name)).map(({ name }) => name);
  if (!names.length) return async () => {};

  const aside = await mkdirInside(project, `.vantora/bindings.set-aside-${now.toISOString().replaceAll(/[:.]/g, '-')}`);
  const moved: string[] = [];
  async function bringBack() {
    // `splice(0)` empties the list as it is taken, so a second call moves nothing.
    for (const name of moved.splice(0)) await retryWhileBusy(() => rename(join(aside, name), join(records, name)));
    await unlessMissing(rmdir(aside));
  }
  try {
    for (const name of names) {
      await retryWhileBusy(() => rename(join(records, name), join(aside, name)));
      // Noted only after its rename, so the way back touches nothing that stayed.
      moved.push(name);
    }
  } catch (failure) {
    await bringBack();
    throw failure;
  }
  return bringBack;
}
