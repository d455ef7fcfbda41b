/*
 * Tests the sealer with real folders and a keychain that is only a map. Until `runs` is set the
 * mock refuses to store, so the key stays in the folder's file. Both tests share this state: the
 * second switches the keychain on and nothing switches it off, so a test added below would start
 * with a running one.
 */
import { mkdtemp, readFile, readdir, rm, stat } from 'node:fs/promises';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { expect, test, vi } from 'vitest';

import { createSealer } from './sealer.ts';

/** The system's keychain; none runs at first. */
const keychain = vi.hoisted(() => ({ runs: false, held: new Map<string, string>() }));
vi.mock('@napi-rs/keyring', () => ({
  AsyncEntry: class {
    service: string;
    constructor(service: string) {
      this.service = service;
    }
    async setPassword(text: string) {
      if (!keychain.runs) throw new Error('none');
      keychain.held.set(this.service, text);
    }
    getPassword = async () => keychain.held.get(this.service);
  },
}));

test('a secret is readable after a new start, in no file as text, and not once it was changed', async () => {
  const folder = await mkdtemp(join(tmpdir(), 'vna-secrets-'));
  try {
    const sealed = await createSealer({ folder }).seal('sk-secret');
    const anew = createSealer({ folder });
    expect(await anew.open(sealed)).toBe('sk-secret');
    expect(sealed.includes('sk-secret')).toBe(false);
    for (const name of await readdir(folder)) {
      expect(await readFile(join(folder, name), 'utf8')).not.toContain('sk-secret');
      // Windows has no such permission bits. Elsewhere the group and others may have none: 0o600 &
      // 0o077 is 0.
      if (process.platform !== 'win32') expect((await stat(join(folder, name))).mode & 0o077).toBe(0);
    }
    // Nonce and tag take the first 28 bytes, so the last one is encrypted text; a single flipped
    // bit there must fail the tag.
    sealed[sealed.length - 1]! ^= 1;
    await expect(anew.open(sealed)).rejects.toThrow();
  } finally {
    await rm(folder, { recursive: true });
  }
});

test('a key that lay in a file moves into the keychain once one runs', async () => {
  const folder = await mkdtemp(join(tmpdir(), 'vna-secrets-'));
  try {
    // Each call makes a sealer without a key in memory, as a new start does; a reused one would
    // not look at the keychain again.
    const launch = () => createSealer({ folder, service: 'test' });
    const sealed = await launch().seal('sk-secret');
    expect(await launch().usesKeychain()).toBe(false);
    keychain.runs = true;
    expect(await launch().usesKeychain()).toBe(true);
    expect(await readFile(join(folder, 'secrets.key'), 'utf8')).toBe('keychain');
    // Sealed before the move, so this opens only if the same key was moved and not a fresh one
    // made.
    expect(await launch().open(sealed)).toBe('sk-secret');
  } finally {
    await rm(folder, { recursive: true });
  }
});
