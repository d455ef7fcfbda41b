import { randomBytes } from 'node:crypto';
import { readFileSync, writeFileSync } from 'node:fs';
import { join } from 'node:path';

/** Signs the pages that are kept beside projects. A lost one only means that they are built again. */
export function previewSecret(dataFolder: string): string | undefined {
  const file = join(dataFolder, 'preview.key');
  try {
    return readFileSync(file, 'utf8');
  } catch {
    const secret = randomBytes(32).toString('hex');
    try {
      writeFileSync(file, secret, { flag: 'wx', mode: 0o600 });
      return secret;
    } catch {
      return undefined;
    }
  }
}
