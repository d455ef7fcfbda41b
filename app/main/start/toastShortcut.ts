/*
 * Makes sure that a shortcut has the wanted target and app id. It reads what is there and writes
 * only if that differs, running one PowerShell script for each step; a failed write comes back as
 * a result and is not thrown.
 */
import { runFile } from '@vantora/system/process/runFile.ts';
import { windowsPowerShell } from '@vantora/system/process/windowsTools.ts';
import { win32 } from 'node:path';
import { z } from 'zod';
import { readShortcutScript, writeShortcutScript } from './toastShortcut.data.ts';

export interface Shortcut {
  path: string;
  target: string;
  appUserModelId: string;
}

const found = z.object({ target: z.string(), appUserModelId: z.string().nullable() });

export function startMenuShortcut(appData: string, name: string): string {
  return win32.join(appData, 'Microsoft', 'Windows', 'Start Menu', 'Programs', `${name}.lnk`);
}

/** Windows shows the notices of an app only while its Start menu has a shortcut with that app's id. */
export async function claimToastShortcut(wanted: Shortcut, run = runFile): Promise<'kept' | 'written' | 'failed'> {
  async function ask(script: string) {
    // -EncodedCommand takes base64 of UTF-16LE text, which spares the script any quoting on the
    // command line.
    const args = [
      '-NoProfile',
      '-NonInteractive',
      '-EncodedCommand',
      Buffer.from(script, 'utf16le').toString('base64'),
    ];
    const env = { ...process.env, VANTORA_SHORTCUT: JSON.stringify(wanted) };
    return (await run(windowsPowerShell(), args, { env, timeoutMs: 30_000 })).stdout;
  }
  // A missing shortcut, a timeout or unexpected output all count as nothing found, which leads to
  // writing.
  const now = await ask(readShortcutScript)
    .then((text) => found.parse(JSON.parse(text)))
    .catch(() => undefined);
  // Windows paths ignore case, so C:\App\a.exe matches c:\app\A.EXE; the id must match exactly.
  const isRight = now?.target.toLowerCase() === wanted.target.toLowerCase();
  if (isRight && now?.appUserModelId === wanted.appUserModelId) return 'kept';
  return ask(writeShortcutScript).then(
    () => 'written',
    () => 'failed',
  );
}
