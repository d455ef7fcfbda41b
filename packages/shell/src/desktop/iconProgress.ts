import { CHANNEL } from '@vantora/studio-contracts/channel.ts';
import type { MessageBus } from './messageBus.ts';

const launcher = 'com.canonical.Unity.LauncherEntry';

/** A bar on the app's icon, on docks that draw one. Without a fraction there is none. */
export function createIconProgress(bus: () => Promise<MessageBus | undefined>) {
  let shown: number | undefined;
  return (fraction?: number): void => {
    const percent = fraction === undefined ? undefined : Math.floor(fraction * 100);
    if (percent === shown) return;
    shown = percent;
    const bar = [
      ['progress', ['d', (percent ?? 0) / 100]],
      ['progress-visible', ['b', percent !== undefined]],
    ];
    // The app's entry among the desktop's programs is a file of that name.
    const entry = `application://${CHANNEL.bundleId}`;
    void bus().then((to) => to?.signal('/', launcher, 'Update', 'sa{sv}', [entry, bar]));
  };
}
