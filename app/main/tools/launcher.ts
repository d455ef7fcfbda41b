import { writeWhole } from '@vantora/system/files/writeWhole.ts';
import { join } from 'node:path';
import { fileURLToPath } from 'node:url';
import type { AppPaths } from '../paths.ts';

const onWindows = process.platform === 'win32';

/** This copy's `vantora`, for the settings of other programs: its place stays when the app is updated or moved. */
export const launcherPath = ({ data }: AppPaths) => join(data, 'bin', onWindows ? 'vantora.cmd' : 'vantora');

export function writeLauncher(paths: AppPaths): Promise<void> {
  const command = [process.execPath, fileURLToPath(new URL('vantora.mjs', import.meta.url))];
  const quoted = (text: string) => `'${text.replaceAll("'", String.raw`'\''`)}'`;
  const script = onWindows
    ? `@set "VANTORA_DESKTOP_DATA=${paths.data}"\r\n@${command.map((part) => `"${part}"`).join(' ')} %*\r\n`
    : `#!/bin/sh\nVANTORA_DESKTOP_DATA=${quoted(paths.data)} exec ${command.map(quoted).join(' ')} "$@"\n`;
  return writeWhole(launcherPath(paths), script, { mode: 0o755 });
}
