import { CHANNEL } from '@vantora/studio-contracts/channel.ts';
import type { Desktop } from '../types.ts';
import type { MessageBus } from './messageBus.ts';

const launcher = 'com.canonical.Unity.LauncherEntry';

/** A bar and a number on the app's icon, on docks that draw them. */
export function createAppIcon(bus: () => Promise<MessageBus | undefined>): Pick<Desktop, 'iconCount' | 'iconProgress'> {
  let shown: number | undefined;
  let counted = 0;
  // The app's entry among the desktop's programs is a file of that name.
  const entry = `application://${CHANNEL.bundleId}`;
  const tell = (marks: unknown[]) =>
    void bus().then((to) => to?.signal('/', launcher, 'Update', 'sa{sv}', [entry, marks]));
  return {
    iconProgress(fraction) {
      const percent = fraction === undefined ? undefined : Math.floor(fraction * 100);
      if (percent === shown) return;
      shown = percent;
      tell([
        ['progress', ['d', (percent ?? 0) / 100]],
        ['progress-visible', ['b', percent !== undefined]],
      ]);
    },
    iconCount(count) {
      if (count === counted) return;
      counted = count;
      tell([
        ['count', ['x', count]],
        ['count-visible', ['b', count > 0]],
      ]);
    },
  };
}
