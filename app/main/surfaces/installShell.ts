/*
 * Prepares what the main window depends on: the look is applied first, then come the rights, the
 * recording controls and, last, the menu. One `look` serves both the page's choice of appearance
 * and the menu, so the two cannot drift apart.
 */
import type { appearanceBridge } from '@vantora/studio-contracts/bridge/areas/appearance.ts';
import type { Handlers } from '@vantora/studio-contracts/bridge/entry.ts';
import { join } from 'node:path';
import type { Host } from '../host.ts';
import { createLook } from '../shell/look.ts';
import { createMediaArm } from '../shell/mediaArm.ts';
import { installMenu } from './menu/installMenu.ts';
import { guideOnDesktop } from './presence/guideOnDesktop.ts';

/** What the windows have before their page is there: its look, its rights and the app's menu. */
export async function installShell(host: Host) {
  const { handlers, paths, quit, shell } = host;
  const look = createLook(join(paths.data, 'theme.json'), shell.desktop);
  handlers.add({
    'appearance:setChrome': (_event, chrome) => look.choose(chrome),
  } satisfies Handlers<typeof appearanceBridge>);
  handlers.add(guideOnDesktop(host).handlers);
  await look.apply();
  // All that a page may do unasked.
  await shell.windows.permit('clipboard-write', true);
  // The window is passed as a function because it can be missing now and there later; each use
  // reads the current one.
  const arm = createMediaArm({
    window: () => host.mainWindow.current,
    heard: host.mainWindow.heard,
    permit: (right, allowed) => shell.windows.permit(right, allowed),
    ask: (question) => shell.dialogs.message({ ...question, window: host.mainWindow.current }),
  });
  host.mainWindow.onInput(arm.hear);
  handlers.add(arm.handlers);
  // Asked at the moment of quitting, as `isOn` is passed and not called here.
  quit.hold({
    name: 'recordings',
    holds: arm.isOn,
    question: 'The camera or the microphone is on. Quit and lose what it records?',
    keep: 'Keep recording',
  });
  await installMenu(host, look);
}
