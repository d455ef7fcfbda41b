/*
 * Keeps the app's menu in step with the state it shows. `build` reads the current keys, flags,
 * guide and appearance and replaces the whole menu; it runs at the start, when the look changes,
 * when shortcuts are saved and before F10 opens the menu. The keys live in one variable, read from
 * a file at the start and written back on saving. The internal items are made once and changed in
 * place, apart from the rebuilds.
 */
import type { AppWindow } from '@vantora/shell/types.ts';
import type { Chrome } from '@vantora/studio-contracts/appearance.ts';
import type { editBridge } from '@vantora/studio-contracts/bridge/areas/edit.ts';
import type { shortcutsBridge } from '@vantora/studio-contracts/bridge/areas/shortcuts.ts';
import type { Handlers } from '@vantora/studio-contracts/bridge/entry.ts';
import { menuKeysFrom } from '@vantora/studio-contracts/menuKeys.ts';
import { readKept, writeKept } from '@vantora/system/files/keptRecord.ts';
import { flagNow } from '@vantora/system/flags/flags.ts';
import { noteError } from '@vantora/system/reports/noteError.ts';
import { join } from 'node:path';
import type { Host } from '../../host.ts';
import type { Look } from '../../shell/look.ts';
import { guideOnDesktop } from '../presence/guideOnDesktop.ts';
import { appMenu } from './appMenu.ts';
import { enableTraceExport, showInternalTools } from './internalTools.ts';
import { isNewUser, newUserItem } from './newUserItem.ts';

/** The app's menu and its keys. F10 opens it, as no system gives the windows a menu of their own. */
export async function installMenu(host: Host, look: Look) {
  const { emit, handlers, mainWindow, paths, quit, shell } = host;
  // The same items stand in every menu that is built, and so keep their state.
  const internal = [newUserItem(host)];
  const followProject = async () => enableTraceExport(internal, await mainWindow.shown.get());
  // The first call below is needed as well, since a listener hears changes and not the project
  // that is already shown.
  mainWindow.shown.onChange(() => void followProject());
  void followProject();
  const guide = guideOnDesktop(host);
  const file = join(paths.data, 'menu-keys.json');
  // A file that cannot be read counts as no saved keys, so that it cannot keep the menu from
  // appearing.
  let keys = menuKeysFrom(await readKept(file, {}).catch(() => undefined));

  function build(chrome: Chrome) {
    // Sets visibility on the shared items before they go into the new menu.
    showInternalTools(internal, flagNow('desktop-devtools') === true, isNewUser());
    shell.menus.setApplication(
      appMenu({
        keys,
        internal,
        connects: flagNow('desktop-mcp-connect') === true,
        guide: shell.can('overlay') ? { isOn: guide.enabled, set: guide.set } : undefined,
        chrome,
        platform: process.platform,
        // Without a main window the command is dropped, as there is no page to receive it.
        send: (channel, command) => mainWindow.current && emit(channel, command, mainWindow.current),
        async choose(chosen) {
          // The page is told only after the choice has been taken; if that fails, no change is
          // announced.
          await look.choose(chosen);
          emit('appearance:chromeChanged', chosen);
        },
        // Menu callbacks have nobody waiting for them, so a failure is noted here and not left as
        // an unhandled rejection.
        zoom: (step) => void mainWindow.zoom(step).catch((failure: unknown) => noteError(failure, 'zoom')),
        quit: () => void quit.ask(),
      }),
    );
  }
  build(await look.read());
  look.onChange(build);

  async function open(window: AppWindow) {
    // The flags come after the menu, and change while the app runs.
    build(await look.read());
    await shell.menus.popUp(window, shell.menus.application(), { x: 12, y: 12 });
  }
  mainWindow.onInput(({ type, key, repeat }) => {
    const window = mainWindow.current;
    // A key held down sends repeated presses; only the first opens the menu.
    if (type !== 'rawKeyDown' || key !== 'F10' || repeat || !window) return;
    open(window).catch((failure: unknown) => noteError(failure, 'menu'));
  });

  handlers.add({
    'edit:text': async ({ sender }, step) => {
      // The step goes to the window that sent it, which need not be the main one. A sender that is
      // no window finds none, and nothing happens.
      const window = shell.windows.all().find(({ id }) => sender.kind === 'window' && id === sender.windowId);
      if (step === 'undo' || step === 'redo') await window?.textStep(step);
    },
    'shortcuts:save': async (_event, changed) => {
      // Set before the build, which reads this variable. The file comes last, so the menu has the
      // new keys even if writing fails, though the caller still gets the failure.
      keys = menuKeysFrom(changed);
      build(await look.read());
      await writeKept(file, keys);
    },
  } satisfies Handlers<typeof editBridge & typeof shortcutsBridge>);
}
