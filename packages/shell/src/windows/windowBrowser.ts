import { join } from 'node:path';

import { findBrowser } from '@vantora/browser/findBrowser.ts';
import { type Browser, startBrowser } from '@vantora/browser/startBrowser.ts';
import { Refusal } from '@vantora/studio-contracts/refusal.ts';

import type { createBridge } from '../bridge/bridge.ts';
import type { Right, ShellOptions } from '../types.ts';

const refusedRights: Record<Right, boolean> = {
  camera: false,
  microphone: false,
  'clipboard-read': false,
  'clipboard-write': true,
  notifications: false,
  'window-management': true,
};

/** The browser of all app windows; it lives on when none is open. */
export async function startWindowBrowser(
  { appName, dataFolder, browser, log }: ShellOptions,
  bridge: ReturnType<typeof createBridge>,
  dark: boolean,
): Promise<Browser> {
  if (process.platform === 'linux' && !process.env.DISPLAY && !process.env.WAYLAND_DISPLAY)
    throw new Refusal('This computer has no display.');
  const started = await startBrowser({
    browser: await findBrowser({ chosen: browser }),
    windows: true,
    profile: join(dataFolder, 'browser'),
    log: (line) => log(`[browser] ${line}`),
    flags: [
      '--no-startup-window',
      `--class=${appName}`,
      '--hide-crash-restore-bubble',
      '--disable-pinch',
      '--disable-features=Translate,AutofillServerCommunication',
      '--password-store=basic',
      bridge.hostRule(),
      // The ground of a window before its page paints: else a white flash in the dark.
      ...(dark ? ['--force-dark-mode'] : []),
    ],
  });
  const { client } = started;
  await Promise.all([
    client.send('Storage.setCookies', { cookies: [bridge.cookie] }),
    ...Object.entries(refusedRights).map(([right, allowed]) =>
      permit(started, bridge.bridge.origin, right as Right, allowed),
    ),
  ]);
  return started;
}

export async function permit({ client }: Browser, origin: string, right: Right, allowed: boolean) {
  const setting = allowed ? 'granted' : 'denied';
  await client.send('Browser.setPermission', { origin, permission: { name: right }, setting });
}
