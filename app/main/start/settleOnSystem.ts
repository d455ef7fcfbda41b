/*
 * Ties the running program to the system it runs on, in three parts that depend on the platform
 * and `env`. It first registers what happens at the exit of the process, then claims links if
 * there is an AppImage, then on Windows a Start menu shortcut for notices, and logs how that went.
 */
import { CHANNEL } from '@vantora/studio-contracts/channel.ts';
import { ownAppImage } from '@vantora/updates/linux/ownAppImage.ts';
import { createRequire } from 'node:module';
import { join } from 'node:path';
import { type QuitBoost, raiseThreadsAtExit } from '../quit/raiseThreads.ts';
import type { Host } from '../host.ts';
import { reopenArguments } from '../launchArguments.ts';
import { claimLinks } from './linkScheme.ts';
import { claimToastShortcut, startMenuShortcut } from './toastShortcut.ts';

/** What an installed copy has to see to by itself, on each system. */
export async function settleOnSystem({ log, paths }: Pick<Host, 'log' | 'paths'>, env: NodeJS.ProcessEnv) {
  const { execPath: program, platform } = process;
  raiseThreadsAtExit({
    ending: process,
    // Nothing is read until `load` is called. An ES module has no `require` of its own, and a
    // `.node` file needs one.
    load: () => createRequire(import.meta.url)(join(paths.resources, '../vendor/quit-boost.node')) as QuitBoost,
    reopen: () => ({ program, args: [process.argv[1]!, ...reopenArguments(process.argv.slice(2))] }),
    log,
  });
  const image = ownAppImage(env);
  if (image) await claimLinks(image, env);
  if (platform === 'win32' && env.APPDATA) {
    const path = startMenuShortcut(env.APPDATA, CHANNEL.name);
    log(
      `[start] shortcut for notices: ${await claimToastShortcut({ path, target: program, appUserModelId: CHANNEL.name })}`,
    );
  }
}
