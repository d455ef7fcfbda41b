/*
 * Puts the system's services behind one object for the windows: notices, tray, clipboard, theme,
 * displays and the rest. The display and the session bus are connected on first use and then
 * shared by the services that need them. What this desktop can do is found out by looking around
 * once, and until that has run each ability is reported as absent. Stopping first ends what is
 * still running and then closes the shared connections.
 */
import { within } from '@vantora/browser/page.ts';
import { Refusal } from '@vantora/studio-contracts/refusal.ts';

import type { Ability, Desktop, ShellOptions } from '../types.ts';
import { createAppIcon } from './appIcon.ts';
import { keepAwake, onWake } from './awake.ts';
import { createClipboard } from './clipboard.ts';
import { type DisplayServer, connectDisplay } from './displayServer.ts';
import { type MessageBus, connectBus } from './messageBus.ts';
import { createNotices } from './notices.ts';
import { openAddress, openPath, reveal } from './openOutside.ts';
import { createTheme } from './theme.ts';
import { hasTray, showTray } from './tray.ts';

const answersWithinMs = 1000;

interface DesktopParts {
  writeInPage: (text: string) => Promise<void>;
}

/** The system's services around the windows. Connections begin with their first use. */
export function createDesktop({ appName, icon, log }: ShellOptions, { writeInPage }: DesktopParts) {
  // What stop has to end: trays, wake listeners and holds against sleep.
  const ends = new Set<() => void>();
  let display: Promise<DisplayServer | undefined> | undefined;
  let bus: Promise<MessageBus | undefined> | undefined;
  const able = new Set<Ability>();

  // The promise is kept, not its result, so callers that come at the same time share one attempt.
  // A missing display is remembered too, until stop.
  const displayServer = () => (display ??= connectDisplay(log));
  const sessionBus = () => (bus ??= connectBus('session', log));
  const theme = createTheme(sessionBus);
  const notices = createNotices({ appName, icon, bus: sessionBus });

  // A desktop service that hangs must not keep the app from opening.
  const inTime = (answer: Promise<unknown>) =>
    within(answer, answersWithinMs, 'The desktop did not answer').then(
      () => undefined,
      (failure: unknown) => log(`[desktop] ${String(failure)}`),
    );

  async function lookAround() {
    const [server, session] = await Promise.all([displayServer(), sessionBus()]);
    if (server) for (const what of ['idle', 'hideWindows'] as const) able.add(what);
    // Only a window manager keeps a window above the others, and takes its frame away.
    const manager = await server?.numbers(server.root, '_NET_SUPPORTING_WM_CHECK').catch(() => []);
    // No display gives undefined and no window manager gives an empty list; both leave the overlay
    // out.
    if (manager?.length) able.add('overlay');
    if (await notices.available()) able.add('notices');
    if (await hasTray(session)) able.add('tray');
  }

  const desktop: Desktop = {
    notify: notices.notify,
    async tray(tray) {
      // Each tray has a connection of its own. If showing it fails, nobody else holds that
      // connection, so it is closed before the failure goes on.
      const own = await connectBus('session', log);
      const shown = await showTray(own, appName, tray).catch((failure: unknown) => {
        own?.close();
        throw failure;
      });
      ends.add(shown.remove);
      return shown;
    },
    openOutside: openAddress,
    openPath,
    reveal,
    async trash(path) {
      const { default: trash } = await import('trash');
      // Without glob the path is taken literally: "notes [1].txt" is one file, not a pattern.
      await trash(path, { glob: false }).catch((cause: unknown) => {
        throw new Refusal(`${path} could not be moved to the trash.`, { cause });
      });
    },
    keepAwake(why) {
      const off = keepAwake(appName, why);
      ends.add(off);
      return () => {
        // Once released by its caller, the hold leaves the set, so stop does not end it a second
        // time.
        ends.delete(off);
        off();
      };
    },
    idleMs: async () => (await displayServer())?.idleMs(),
    onWake(hear) {
      const off = onWake(hear);
      // This one may stay in the set after its caller ends it, since clearing a timer twice does
      // nothing.
      ends.add(off);
      return off;
    },
    displays: async () => (await displayServer())?.displays() ?? [],
    async setTheme(choice) {
      theme.set(choice);
    },
    dark: theme.dark,
    onDark: theme.onDark,
    ...createAppIcon(sessionBus),
    clipboard: createClipboard({ display: displayServer, writeInPage }),
  };

  return {
    desktop,
    displayServer,
    theme,
    can: (what: Ability) => able.has(what),
    // follow begins only after look has succeeded. A failure or a late answer is logged, and the
    // start goes on.
    start: () => inTime(theme.look().then(theme.follow)),
    lookAround: () => inTime(lookAround()),
    async stop() {
      for (const end of ends) end();
      // Reads the variable and not displayServer(), which would open a connection just to close
      // it.
      (await display)?.close();
      (await bus)?.close();
      // The next use after a stop connects anew.
      display = bus = undefined;
    },
  };
}
