import { Refusal } from '@vantora/studio-contracts/refusal.ts';
import type { Folder } from '@vantora/studio-contracts/units.ts';
import { mkdirInside } from '@vantora/system/files/insideProject.ts';
import { retryWhileBusy, unlessMissing } from '@vantora/system/files/retryWhileBusy.ts';
import { lstat, readdir, rename, rmdir } from 'node:fs/promises';
import { basename, dirname, join } from 'node:path';

const binding = /^(?:share|review|review-.+|project|publish)\.json$/;

/** Where a project's bindings would be set aside; nothing when it has none. */
export async function placeForBindings(project: Folder): Promise<string | undefined> {
  const records = join(project, '.vantora');
  const facts = await unlessMissing(lstat(records));
  if (facts && !facts.isDirectory())
    throw new Refusal("its .vantora folder is a link, so its share links can't be set aside.");
  const time = new Date().toISOString().replaceAll(/[:.]/g, '-');
  return (await bindingsIn(records)).length ? join(records, `bindings.set-aside-${time}`) : undefined;
}

/** A project that comes from elsewhere must not go on writing to the links of whoever shared it. */
export async function setAsideBindings(project: Folder, aside: string): Promise<void> {
  await mkdirInside(project, `.vantora/${basename(aside)}`);
  await moveBindings(dirname(aside), aside);
}

/** A binding that has been made since stays, and the older one stays aside. */
export async function bringBackBindings(aside: string): Promise<void> {
  for (const folder of [dirname(aside), aside]) if (!(await unlessMissing(lstat(folder)))?.isDirectory()) return;
  await moveBindings(aside, dirname(aside));
  if (!(await readdir(aside)).length) await rmdir(aside);
}

async function moveBindings(from: string, to: string) {
  const taken = await readdir(to);
  for (const name of await bindingsIn(from))
    if (!taken.includes(name)) await retryWhileBusy(() => rename(join(from, name), join(to, name)));
}

async function bindingsIn(folder: string): Promise<string[]> {
  const entries = await unlessMissing(readdir(folder, { withFileTypes: true }), []);
  return entries.filter((entry) => !entry.isDirectory() && binding.test(entry.name)).map(({ name }) => name);
}
