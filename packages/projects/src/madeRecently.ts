import { normalize } from '@vantora/system/paths/pathKey.ts';
import { stat } from 'node:fs/promises';

const countsMs = 10 * 60_000;
const made = new Map<string, { at: number; folder: string }>();

/** Remembers a project that the app has just made: throwing it away again needs no question. */
export async function noteMade(path: string): Promise<void> {
  made.set(normalize(path), { at: Date.now(), folder: await identityOf(path) });
}

/** Only for the very folder that was made, not for another that has taken its place. */
export async function madeRecently(path: string): Promise<boolean> {
  const key = normalize(path);
  const entry = made.get(key);
  if (entry && Date.now() - entry.at >= countsMs) made.delete(key);
  if (!entry || !made.has(key)) return false;
  return entry.folder !== '' && entry.folder === (await identityOf(path));
}

async function identityOf(path: string): Promise<string> {
  const facts = await stat(path, { bigint: true }).catch(() => undefined);
  return facts && facts.ino !== 0n ? `${facts.dev}:${facts.ino}` : '';
}
