import { CHANNEL } from '@vantora/studio-contracts/channel.ts';
import { isOpenedByUpdate } from '@vantora/updates/openedByUpdate.ts';
import { createUpdateTick, updateTickMs } from '@vantora/updates/updateTick.ts';
import type { Host } from '../host.ts';
import { afterUpdate, quietly } from '../launchArguments.ts';
import { buildUpdateHandlers } from './updateHandlers.ts';
import { updatesOf } from './updateService.ts';

/** The app looks for newer builds of itself, tells of them, and installs them. */
export function installUpdates(host: Host): void {
  const { cleanup, emit, handlers, joints, mainWindow, quit, shell } = host;
  handlers.add(buildUpdateHandlers(host));

  const args = process.argv.slice(2);
  if ((isOpenedByUpdate || args.includes(afterUpdate)) && !args.includes(quietly))
    void mainWindow.opened.then(() => (shell.can('windows') ? mainWindow.show() : undefined));

  const { installsAlone, platform, settings, updater } = updatesOf(host);
  if (!updater) return;
  let told: string | undefined;
  cleanup.add(
    updater.onStatus((status) => {
      emit('update:event', status);
      if (status.state !== 'available' || status.version === told) return;
      told = status.version;
      // Who looks at the app sees it there.
      if (mainWindow.current?.focused) return;
      const body = `Build ${status.version} is ready to install.`;
      joints.ask('notifyPerson')?.({ title: `${CHANNEL.name} update ready`, body }, 'update_ready');
    }),
  );
  let leftAt = performance.now();
  mainWindow.onBlur(() => (leftAt = performance.now()));
  const tick = createUpdateTick({
    updater,
    installsAlone,
    fetchesAhead: () => settings.automatic && platform.install !== undefined,
    // Without windows nobody can tell whether somebody works in a browser's tab.
    awayMs: () => (!shell.can('windows') || shell.windows.focused() ? 0 : performance.now() - leftAt),
    // More than a quit would ask about: an outside program at a film, or a long recording that is written down.
    isBusy: () => quit.holding().length > 0 || joints.listeners('work').some((work) => work() !== undefined),
  });
  const timer = setInterval(tick, updateTickMs).unref();
  cleanup.add(() => clearInterval(timer));
  void mainWindow.opened.then(() => updater.check({ unasked: true }));
}
