import { randomUUID } from 'node:crypto';
import { join } from 'node:path';
import { readPlain } from '../files/readPlain.ts';
import { unlessMissing } from '../files/retryWhileBusy.ts';
import { writeWhole } from '../files/writeWhole.ts';
import { noteError } from './noteError.ts';

const form = /^[\da-f]{8}(?:-[\da-f]{4}){3}-[\da-f]{12}$/;

/** Names one installation, whoever uses it. `isNew`: this launch is its first. */
export async function readInstallId(dataFolder: string): Promise<{ id: string; isNew: boolean }> {
  const file = join(dataFolder, 'install-id');
  const kept = (await unlessMissing(readPlain(file)).catch(() => undefined))?.trim();
  if (kept && form.test(kept)) return { id: kept, isNew: false };
  const id = randomUUID();
  // Where it cannot be kept, it holds for this launch alone.
  await writeWhole(file, id, { mode: 0o600 }).catch((failure: unknown) => noteError(failure, 'installId'));
  return { id, isNew: true };
}
