import { mkdir } from 'node:fs/promises';
import { join } from 'node:path';

import { readJsonOr, writeJson } from '@vantora/system/files/jsonFile.ts';
import { unlessDamaged } from '@vantora/system/files/retryWhileBusy.ts';
import { noteError } from '@vantora/system/reports/noteError.ts';

/**
 * The browser would offer to save whatever is typed into a secret field, show it on request and keep it next to
 * unguarded. No flag turns that off, only this setting of its profile, which it reads as it starts.
 */
export async function keepNoPasswords(profile: string): Promise<void> {
  const file = join(profile, 'Default', 'Preferences');
  // The browser itself begins anew with a damaged one.
  const settings = (await unlessDamaged(readJsonOr(file, {}), {})) as { credentials_enable_service?: unknown } | null;
  if (settings?.credentials_enable_service === false) return;
  await mkdir(profile, { recursive: true, mode: 0o700 });
  // Where there is no room for a setting, there is none for passwords, and the person needs the app to free some.
  await writeJson(file, { ...settings, credentials_enable_service: false }).catch((failure: unknown) =>
    noteError(failure, 'keepNoPasswords'),
  );
}
