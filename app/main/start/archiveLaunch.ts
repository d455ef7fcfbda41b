import type { Dialogs } from '@vantora/shell/types.ts';
import { realpathSync } from 'node:fs';
import { tmpdir } from 'node:os';
import { win32 } from 'node:path';

function realOf(path: string): string {
  try {
    return realpathSync.native(path);
  } catch {
    return path;
  }
}

/** Programs that show archives unpack the one file that is opened to a temporary folder, and start it there. */
export function runsFromTemp(
  program: string,
  { platform = process.platform, folders = [tmpdir(), process.env.TEMP, process.env.TMP], real = realOf } = {},
): boolean {
  if (platform !== 'win32') return false;
  const plain = (path: string) => win32.resolve(real(path)).toLowerCase();
  return folders.some((folder) => {
    if (!folder) return false;
    const inside = win32.relative(plain(folder), plain(program));
    return inside !== '' && !inside.startsWith('..') && !win32.isAbsolute(inside);
  });
}

/** Answers whether the launch has to end here; the person has been told then. */
export async function refuseArchiveLaunch(dialogs: () => Pick<Dialogs, 'message'>): Promise<boolean> {
  if (!runsFromTemp(process.execPath)) return false;
  const detail =
    'Vantora was opened from a zip or RAR file, and only part of it is there. Extract the whole folder first, or install Vantora, then open it from there.';
  const words = { message: 'Extract Vantora before opening it', detail, buttons: ['Quit'] };
  await dialogs()
    .message({ kind: 'info', ...words })
    .catch(() => {});
  return true;
}
