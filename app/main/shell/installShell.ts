import type { Handlers } from '@vantora/studio-contracts/bridge/entry.ts';
import type { appearanceBridge } from '@vantora/studio-contracts/bridge/areas/appearance.ts';
import type { Theme } from '@vantora/shell/types.ts';
import { writeWhole } from '@vantora/system/files/writeWhole.ts';
import { readFile } from 'node:fs/promises';
import { join } from 'node:path';
import type { Host } from '../start/host.ts';

const themes: Record<string, Theme> = { system: 'system', paper: 'light', night: 'dark' };

/** The windows take the look that the person chose in the page, also before the page is there. */
export async function installShell({ handlers, paths, shell }: Host) {
  const file = join(paths.data, 'theme.json');

  async function readChrome(): Promise<string> {
    try {
      const { chrome } = JSON.parse(await readFile(file, 'utf8')) as { chrome?: unknown };
      return typeof chrome === 'string' && Object.hasOwn(themes, chrome) ? chrome : 'system';
    } catch {
      return 'system';
    }
  }

  handlers.add({
    'appearance:setChrome': async (_event, chrome) => {
      if (!Object.hasOwn(themes, chrome) || chrome === (await readChrome())) return;
      await writeWhole(file, JSON.stringify({ chrome }));
      await shell.desktop.setTheme(themes[chrome]!);
    },
  } satisfies Handlers<typeof appearanceBridge>);
  await shell.desktop.setTheme(themes[await readChrome()]!);
  // All that a page may do unasked; camera and microphone are allowed for one use, after a press.
  await shell.windows.permit('clipboard-write', true);
}
