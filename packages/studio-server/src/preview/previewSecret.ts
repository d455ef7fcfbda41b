import { randomBytes } from 'node:crypto';
import { readFileSync, rmSync, writeFileSync } from 'node:fs';
import { join } from 'node:path';

const letters = 64;

/** Signs the pages that are kept beside projects. A lost one only means that they are built again. */
export function previewSecret(dataFolder: string): string | undefined {
  const file = join(dataFolder, 'preview.key');
  const known = unlessFails(() => readFileSync(file, 'utf8'));
  if (known?.length === letters) return known;
  // A full disk leaves an empty file, and with that anybody could sign.
  unlessFails(() => rmSync(file, { force: true }));
  const secret = randomBytes(letters / 2).toString('hex');
  return unlessFails(() => writeFileSync(file, secret, { flag: 'wx', mode: 0o600 }) ?? secret);
}

function unlessFails<Result>(act: () => Result): Result | undefined {
  try {
    return act();
  } catch {
    return undefined;
  }
}
