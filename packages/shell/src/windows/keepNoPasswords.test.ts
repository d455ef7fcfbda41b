/*
 * Runs `keepNoPasswords` on a temporary profile and reads the settings file back: saving must be
 * off, and what could be read before must still be there.
 */
import { mkdir, mkdtemp, readFile, rm, writeFile } from 'node:fs/promises';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { expect, onTestFinished, test } from 'vitest';

import { keepNoPasswords } from './keepNoPasswords.ts';

test.each([
  { why: 'a first start has no settings yet', before: undefined, others: {} },
  { why: 'the other settings stay', before: '{"zoom":2,"credentials_enable_service":true}', others: { zoom: 2 } },
  { why: 'damaged settings do not stop the start', before: '{"zo', others: {} },
])('the browser saves no passwords: $why', async ({ before, others }) => {
  const profile = await mkdtemp(join(tmpdir(), 'profile-'));
  onTestFinished(() => rm(profile, { recursive: true }));
  const file = join(profile, 'Default', 'Preferences');
  // Without `before` not even the folder exists, so the file has to come from the call alone.
  if (before) await mkdir(join(profile, 'Default')).then(() => writeFile(file, before));
  await keepNoPasswords(profile);
  expect(JSON.parse(await readFile(file, 'utf8'))).toEqual({ ...others, credentials_enable_service: false });
});
