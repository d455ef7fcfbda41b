import { mkdtemp, readFile, readdir, rm, stat } from 'node:fs/promises';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { expect, test } from 'vitest';

import { createSealer } from './sealer.ts';

test('a secret is readable after a new start, in no file as text, and not once it was changed', async () => {
  const folder = await mkdtemp(join(tmpdir(), 'vna-secrets-'));
  try {
    const sealed = await createSealer({ folder }).seal('sk-secret');
    const anew = createSealer({ folder });
    expect(await anew.open(sealed)).toBe('sk-secret');
    expect(sealed.includes('sk-secret')).toBe(false);
    for (const name of await readdir(folder)) {
      expect(await readFile(join(folder, name), 'utf8')).not.toContain('sk-secret');
      if (process.platform !== 'win32') expect((await stat(join(folder, name))).mode & 0o077).toBe(0);
    }
    sealed[sealed.length - 1]! ^= 1;
    await expect(anew.open(sealed)).rejects.toThrow();
  } finally {
    await rm(folder, { recursive: true });
  }
});
