/*
 * Joins bridge, menus, windows and hidden pages into one shell over surroundings that are either
 * the real desktop or handed in. All but the hidden pages work on one map of open windows, by
 * which a call from a page is led back to its window. Starting readies the surroundings, then the
 * browser, and does not end before the look around has; quitting closes browsers and surroundings
 * first and the bridge last.
 */
import { createBridge } from './bridge/bridge.ts';
import { createDesktop } from './desktop/desktop.ts';
import type { DisplayServer } from './desktop/displayServer.ts';
import { createDialogs, findDialogProgram } from './dialogs/dialogs.ts';
import { createHiddenPages } from './hidden/hiddenPages.ts';
import { createMenus } from './menus/menus.ts';
import type { Ability, Desktop, Dialogs, Menus, Shell, ShellOptions, Started } from './types.ts';
import { pathOfFile } from './windows/pathOfFile.ts';
import { playRole } from './windows/playRole.ts';
import { drawInWindow } from './windows/watcherWorld.ts';
import { type OpenWindow, createWindows } from './windows/windows.ts';

/** What lies around the windows: the real desktop, or the one that a test reads and answers. */
export interface Surroundings {
  visible: boolean;
  desktop: Desktop;
  dialogs: Dialogs;
  theme: { dark: () => boolean; onDark: (hear: (dark: boolean) => void) => void };
  displayServer: () => Promise<DisplayServer | undefined>;
  can: (what: Ability) => boolean;
  /**
   * When given, it replaces the menus' own `popUp`; the rest of the menus stays.
   */
  popUp?: Menus['popUp'];
  /** What the browser of the windows is told as it starts. */
  start(): Promise<void>;
  /** Once, for what this desktop offers, so that `can` answers at once. */
  lookAround(): Promise<void>;
  stop(): Promise<void>;
}

/** The desktop shell on the machine's own browser. Nothing starts before `start`, or the first hidden page. */
export function createShell(options: ShellOptions): Shell {
  // Looked up once; `can('dialogs')` answers from this result as long as the shell lives.
  const dialogProgram = findDialogProgram(options.appName);
  const services = createDesktop(options, {
    async writeInPage(text) {
      const window = shell.windows.focused() ?? shell.windows.all()[0];
      // `JSON.stringify` turns the text into a literal, so quotes and line breaks in it cannot end
      // the script's string. A page may write to the clipboard only after a press, hence
      // `pressed`.
      await window?.run(`navigator.clipboard.writeText(${JSON.stringify(text)})`, { pressed: true });
    },
  });
  const shell = joinShell(options, {
    ...services,
    visible: true,
    dialogs: createDialogs(dialogProgram),
    // Stands after the spread services, so that it overrides their `can` and passes on all but
    // dialogs.
    can: (what) => (what === 'dialogs' ? dialogProgram !== undefined : services.can(what)),
  });
  return shell;
}

export function joinShell(options: ShellOptions, around: Surroundings): Shell {
  const { log } = options;
  const open = new Map<string, OpenWindow>();
  const bridge = createBridge({ windows: open, log });
  const menus = createMenus({
    keysChanged: () => [...open.values()].forEach((one) => void one.tellKeys()),
    draw: (window, items, at) => drawInWindow(open.get(window.id)!, items, at),
    play: playRole,
  });
  const windows = createWindows({
    shell: options,
    visible: around.visible,
    bridge,
    open,
    menus,
    dark: around.theme.dark,
    display: around.displayServer,
  });
  const hidden = createHiddenPages({ chosen: options.browser, hostRule: bridge.hostRule, log });
  const lostHearers = new Set<() => void>();
  let quitting = false;
  let surroundings: Promise<void> | undefined;
  let looked: Promise<void> | undefined;
  // Keeps the first promise, so a `start` after a lost browser does not look around again.
  const lookAround = () => (looked ??= around.lookAround());

  bridge.bridge.serve({
    'shell:pathOf': async ({ sender }, file: number) => {
      // Only a sender that is an open window gets a path; others get an empty string, and `onFile`
      // is not called for that.
      const one = sender.kind === 'window' && open.get(sender.windowId);
      const path = one ? await pathOfFile(one.session, file) : '';
      if (path) options.onFile?.(path);
      return path;
    },
    'shell:newWindow': async ({ sender }, url: string) => {
      const one = sender.kind === 'window' && open.get(sender.windowId);
      if (!one) return;
      // The press behind it comes by another way, often later. By that way the page answers after all it has told.
      await one.window.run('0').catch(() => {}); // it has gone
      one.guard.newWindow?.(url);
    },
  });
  // Each window's failure is caught by itself, so one that cannot follow neither stops the others
  // nor leaves a rejection unhandled.
  around.theme.onDark(() => [...open.values()].forEach((one) => void one.theme().catch(() => {})));

  return {
    windows: windows.windows,
    hidden: hidden.hidden,
    bridge: bridge.bridge,
    dialogs: around.dialogs,
    menus: { ...menus.menus, ...(around.popUp && { popUp: around.popUp }) },
    desktop: around.desktop,
    async start(begun): Promise<Started> {
      await (surroundings ??= around.start());
      try {
        // Called once the browser's program runs, so looking around overlaps with the rest of its
        // start.
        const browser = await windows.start(() => {
          void lookAround();
          begun?.();
        });
        void browser.ended.then(() => {
          // An end during `quit` is no loss. The copy keeps hearers added during the round from
          // being called in it.
          if (!quitting) for (const hear of [...lostHearers]) hear();
        });
        return { windows: true };
      } catch (failure) {
        // A browser that fails to start does not reject: the caller gets the reason, and the shell
        // goes on without windows.
        const reason = failure instanceof Error ? failure.message : String(failure);
        log(`[shell] no windows: ${reason}`);
        return { windows: false, reason };
      } finally {
        // Waits on both paths, and begins the look itself if the callback never ran, so `can` is
        // ready when `start` returns.
        await lookAround();
      }
    },
    async quit() {
      // Must be set before the browser closes, or its end would be told as a loss.
      quitting = true;
      await Promise.all([windows.browser?.close(), hidden.stop(), around.stop()]);
      bridge.close();
    },
    onBrowserLost(hear) {
      lostHearers.add(hear);
      return () => void lostHearers.delete(hear);
    },
    can(what) {
      // Follows the browser, whereas hidden pages are reported as possible even before theirs
      // runs.
      if (what === 'windows') return windows.browser !== undefined;
      if (what === 'hiddenPages') return true;
      return around.can(what);
    },
  };
}
