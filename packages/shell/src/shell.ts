import { createBridge } from './bridge/bridge.ts';
import { createDesktop } from './desktop/desktop.ts';
import { createDialogs, findDialogProgram } from './dialogs/dialogs.ts';
import { createHiddenPages } from './hidden/hiddenPages.ts';
import { createMenus } from './menus/menus.ts';
import type { Shell, ShellOptions, Started } from './types.ts';
import { pathOfFile } from './windows/pathOfFile.ts';
import { playRole } from './windows/playRole.ts';
import { drawInWindow, tellMenuKeys } from './windows/watcherWorld.ts';
import { type OpenWindow, createWindows } from './windows/windows.ts';

/** The desktop shell on the machine's own browser. Nothing starts before `start`, or the first hidden page. */
export function createShell(options: ShellOptions): Shell {
  const { log } = options;
  const open = new Map<string, OpenWindow>();
  const bridge = createBridge({ windows: open, log });
  const services = createDesktop(options, {
    async writeInPage(text) {
      const window = windows.windows.focused() ?? windows.windows.all()[0];
      await window?.run(`navigator.clipboard.writeText(${JSON.stringify(text)})`, { pressed: true });
    },
  });
  const menus = createMenus({
    keysChanged: () => [...open.values()].forEach((one) => void tellMenuKeys(one, menus.keys()).catch(() => {})),
    draw: (window, items, at) => drawInWindow(open.get(window.id)!, items, at),
    play: playRole,
  });
  const windows = createWindows({
    shell: options,
    bridge,
    open,
    menus,
    dark: services.theme.dark,
    display: services.displayServer,
  });
  const hidden = createHiddenPages({ hostRule: bridge.hostRule, log });
  const dialogProgram = findDialogProgram(options.appName);
  const lostHearers = new Set<() => void>();
  let quitting = false;

  bridge.bridge.serve({
    'shell:pathOf': ({ sender }, file: number) => {
      const one = sender.kind === 'window' && open.get(sender.windowId);
      return one ? pathOfFile(one.session, file) : '';
    },
    'shell:newWindow': ({ sender }, url: string) => {
      if (sender.kind === 'window') open.get(sender.windowId)?.guard.newWindow?.(url);
    },
  });
  services.theme.onDark(() => [...open.values()].forEach((one) => void one.theme().catch(() => {})));

  return {
    windows: windows.windows,
    hidden: hidden.hidden,
    bridge: bridge.bridge,
    dialogs: createDialogs(dialogProgram),
    menus: menus.menus,
    desktop: services.desktop,
    async start(): Promise<Started> {
      await services.start();
      try {
        const browser = await windows.start();
        void browser.ended.then(() => {
          if (!quitting) for (const hear of [...lostHearers]) hear();
        });
        return { windows: true };
      } catch (failure) {
        const reason = failure instanceof Error ? failure.message : String(failure);
        log(`[shell] no windows: ${reason}`);
        return { windows: false, reason };
      }
    },
    async quit() {
      quitting = true;
      await Promise.all([windows.browser?.close(), hidden.stop(), services.stop()]);
      bridge.close();
    },
    onBrowserLost(hear) {
      lostHearers.add(hear);
      return () => void lostHearers.delete(hear);
    },
    can(what) {
      if (what === 'windows') return windows.browser !== undefined;
      if (what === 'hiddenPages') return true;
      if (what === 'dialogs') return dialogProgram !== undefined;
      return services.can(what);
    },
  };
}
