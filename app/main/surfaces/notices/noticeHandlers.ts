/*
 * Answers the page's questions about system notices by sending a real one and waiting a limited
 * time for its fate. Testing and turning on are the same act here.
 */
import type { notificationsBridge } from '@vantora/studio-contracts/bridge/areas/notifications.ts';
import type { Handlers } from '@vantora/studio-contracts/bridge/entry.ts';
import { CHANNEL } from '@vantora/studio-contracts/channel.ts';
import { setTimeout } from 'node:timers/promises';
import type { Host } from '../../host.ts';
import type { SystemNotices } from './systemNotices.ts';

const answersWithinMs = 10_000;
const settingsPages: Partial<Record<NodeJS.Platform, string>> = {
  darwin: `x-apple.systempreferences:com.apple.Notifications-Settings.extension?id=${CHANNEL.bundleId}`,
  win32: 'ms-settings:notifications',
};

/** Whether notices reach the person: no system tells for sure, so one is sent and its fate is the answer. */
export function buildNoticeHandlers(notices: SystemNotices, { mainWindow, openExternal }: Host) {
  // Whichever ends first is the answer; after 10,000 ms without one it is null. `ref: false` keeps
  // the waiting timer from holding the process open.
  const test = () =>
    Promise.race([
      notices.show({ title: CHANNEL.name, body: 'Notifications are on.' }, () => mainWindow.show(), 'test'),
      setTimeout(answersWithinMs, null, { ref: false }),
    ]);
  return {
    'notifications:answer': () => notices.answer ?? 'unknown',
    'notifications:test': test,
    'notifications:turnOn': test,
    'notifications:openSettings': async () => {
      // A system that is not in the table has no page to open, and the call ends quietly.
      const page = settingsPages[process.platform];
      if (page) await openExternal(page);
    },
  } satisfies Handlers<typeof notificationsBridge>;
}
