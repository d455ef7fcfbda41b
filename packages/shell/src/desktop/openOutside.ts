import { stat } from 'node:fs/promises';
import { dirname } from 'node:path';
import { pathToFileURL } from 'node:url';

import { Refusal } from '@vantora/studio-contracts/refusal.ts';
import { runFile } from '@vantora/system/process/runFile.ts';
import { startOutliving } from '@vantora/system/process/startChild.ts';

/** Any other scheme may start a program with what the address says. */
const openable = ['https:', 'http:', 'mailto:', 'x-apple.systempreferences:', 'ms-settings:'];

export async function openAddress(address: string): Promise<void> {
  const url = URL.canParse(address) ? new URL(address) : undefined;
  if (!url || !openable.includes(url.protocol)) throw new Refusal('This link cannot be opened outside the app.');
  await hand(url.href);
}

export async function openPath(path: string): Promise<void> {
  await need(path);
  await hand(path);
}

export async function reveal(path: string): Promise<void> {
  await need(path);
  switch (process.platform) {
    case 'darwin':
      return startOutliving('open', ['-R', path]);
    case 'win32':
      return startOutliving('explorer.exe', [`/select,${path}`]);
    default:
      // File managers offer this; where none does, the folder alone opens.
      await runFile(
        'gdbus',
        [
          'call',
          '--session',
          '--dest=org.freedesktop.FileManager1',
          '--object-path=/org/freedesktop/FileManager1',
          '--method=org.freedesktop.FileManager1.ShowItems',
          `['${pathToFileURL(path).href.replaceAll("'", '%27')}']`,
          '',
        ],
        { timeoutMs: 3000 },
      ).catch(() => hand(dirname(path)));
  }
}

async function need(path: string) {
  const found = await stat(path).catch(() => undefined);
  if (!found) throw new Refusal(`${path} is no longer there.`);
}

/** The opener of the system may live as long as the program that it starts. */
function hand(target: string) {
  switch (process.platform) {
    case 'darwin':
      return startOutliving('open', [target]);
    case 'win32':
      // Not `start`: its shell would read signs in the address as commands.
      return startOutliving('rundll32.exe', ['url.dll,FileProtocolHandler', target]);
    default:
      // Without a screen, or a program for such files, it only says so to whoever started it.
      return startOutliving('xdg-open', [target], { failsWithinMs: 1500 }).catch((cause: unknown) => {
        throw new Refusal(`Nothing on this computer opens ${target}.`, { cause });
      });
  }
}
