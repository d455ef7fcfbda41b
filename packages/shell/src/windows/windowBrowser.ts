import { join } from 'node:path';

import { findBrowser } from '@vantora/browser/findBrowser.ts';
import { type Browser, type BrowserOptions, startBrowser } from '@vantora/browser/startBrowser.ts';
import type { Protocol } from 'devtools-protocol';
import { Refusal } from '@vantora/studio-contracts/refusal.ts';

import type { createBridge } from '../bridge/bridge.ts';
import { keepNoPasswords } from './keepNoPasswords.ts';
import { zoomFlag } from './zoom.ts';
import type { Right, ShellOptions } from '../types.ts';

/** What it says on every start of a computer without a graphics card or some desktop services. */
const noise = /:(dbus|components\/viz|gpu|ui\/gl)\//;

const protocolNames: Record<Right, Protocol.Browser.PermissionType> = {
  camera: 'videoCapture',
  microphone: 'audioCapture',
  'clipboard-read': 'clipboardReadWrite',
  'clipboard-write': 'clipboardSanitizedWrite',
  notifications: 'notifications',
  'window-management': 'windowManagement',
};

/** The browser of all app windows; it lives on when none is open. */
export async function startWindowBrowser(
  { appName, dataFolder, browser, log }: ShellOptions,
  bridge: ReturnType<typeof createBridge>,
  { dark, visible, begun }: { dark: boolean; visible: boolean; begun: BrowserOptions['begun'] },
): Promise<Browser> {
  if (visible && process.platform === 'linux' && !process.env.DISPLAY && !process.env.WAYLAND_DISPLAY)
    throw new Refusal('This computer has no display.');
  const profile = join(dataFolder, 'browser');
  if (visible) await keepNoPasswords(profile);
  return startBrowser({
    browser: await findBrowser({ chosen: browser, hidden: !visible }),
    windows: visible,
    ...(begun && { begun }),
    env: dark ? { ...process.env, GTK_THEME: 'Adwaita:dark' } : process.env,
    profile,
    log: (line) => noise.test(line) || log(`[browser] ${line}`),
    // A film in its sealed frame could take the focus, and with it what the person types elsewhere: this asks for a press.
    features: ['BlockingFocusWithoutUserActivation'],
    flags: [
      ...(visible ? ['--no-startup-window'] : []),
      `--class=${appName}`,
      '--hide-crash-restore-bubble',
      '--disable-pinch',
      // What was not granted is refused, also to a guest's page.
      '--deny-permission-prompts',
      // With that third one scripts are compiled anew in each launch, though their compiled form is kept.
      '--disable-features=Translate,AutofillServerCommunication,BackgroundResourceFetch',
      '--password-store=basic',
      bridge.hostRule(),
      ...(process.env.WAYLAND_DISPLAY && !process.env.DISPLAY ? ['--ozone-platform=wayland'] : []),
      ...(visible ? [zoomFlag] : []),
      // The ground of a window before its page paints: else a white flash in the dark.
      ...(dark ? ['--force-dark-mode'] : []),
    ],
  });
}

/** What is not named is refused without a question. */
export async function permitOnly({ client }: Browser, origin: string, rights: Iterable<Right>) {
  await client.send('Browser.grantPermissions', {
    origin,
    permissions: [...rights].map((right) => protocolNames[right]),
  });
}
