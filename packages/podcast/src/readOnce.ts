import type { Folder, ProjectPath } from '@vantora/studio-contracts/units.ts';
import { createRecentlyUsed } from '@vantora/studio-server/media/recentlyUsed.ts';
import { readInside } from '@vantora/system/files/insideProject.ts';
import { unlessMissing } from '@vantora/system/files/retryWhileBusy.ts';
import { lstat } from 'node:fs/promises';
import { join } from 'node:path';

const known = createRecentlyUsed<{ state: string; value: unknown }>({ count: 120 });

/**
 * What is made of a project's file, once for each state of it: pages ask for an episode of twenty thousand words at every
 * percent of a long step. `parse` has the same name for the same work; nobody changes what it has answered.
 */
export async function readOnce<Value>(
  project: Folder,
  path: ProjectPath,
  parse: (text: string) => Value,
): Promise<Value | undefined> {
  const file = join(project, path);
  const facts = await unlessMissing(lstat(file, { bigint: true }));
  if (!facts?.isFile()) return undefined;
  const state = `${facts.ino}:${facts.size}:${facts.mtimeNs}:${facts.ctimeNs}`;
  const key = `${parse.name} ${file}`;
  const before = known.get(key);
  if (before?.state === state) return before.value as Value;
  const text = await unlessMissing(readInside(project, path));
  return text && (known.keep(key, { state, value: parse(text.toString('utf8')) }).value as Value);
}
