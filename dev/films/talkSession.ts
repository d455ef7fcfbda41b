import { contentHash } from '@vantora/system/files/contentVersion.ts';
import { existsSync } from 'node:fs';
import { mkdir, mkdtemp, readFile, rename, rm } from 'node:fs/promises';
import { join } from 'node:path';
import { makeSession } from './makeSession.ts';

const kept = join(import.meta.dirname, '../../.cache');

/** The sample session, made once for each state of its recipe. Nobody writes there: several tests read it at once. */
export async function talkSession(): Promise<string> {
  const recipe = await readFile(join(import.meta.dirname, 'makeSession.ts'));
  const folder = join(kept, `session-${contentHash(recipe).slice(0, 12)}`);
  if (existsSync(folder)) return folder;
  await mkdir(kept, { recursive: true });
  const made = await mkdtemp(join(kept, 'making-'));
  await makeSession(made);
  // Somebody else may have been faster.
  await rename(made, folder).catch(() => rm(made, { recursive: true }));
  return folder;
}
