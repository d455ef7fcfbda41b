import { writeWhole } from '@vantora/system/files/writeWhole.ts';
import type { Folder } from '@vantora/studio-contracts/units.ts';
import { chmod } from 'node:fs/promises';
import { join } from 'node:path';
import { fileURLToPath } from 'node:url';

/** Puts a `vantora` into the folder, for agents to call: this copy's own command, run by the app's own Node. */
export async function writeLauncher(folder: Folder, data: Folder): Promise<void> {
  const command = [process.execPath, fileURLToPath(new URL('vantora.mjs', import.meta.url))];
  if (process.platform === 'win32') {
    const call = command.map((part) => `"${part}"`).join(' ');
    await writeWhole(join(folder, 'vantora.cmd'), `@set "VANTORA_DESKTOP_DATA=${data}"\r\n@${call} %*\r\n`);
    return;
  }
  const quoted = (text: string) => `'${text.replaceAll("'", String.raw`'\''`)}'`;
  const call = command.map(quoted).join(' ');
  const file = join(folder, 'vantora');
  await writeWhole(file, `#!/bin/sh\nVANTORA_DESKTOP_DATA=${quoted(data)} exec ${call} "$@"\n`);
  await chmod(file, 0o755);
}
