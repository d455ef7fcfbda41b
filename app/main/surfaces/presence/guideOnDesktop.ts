import type { presenceBridge } from '@vantora/studio-contracts/bridge/areas/presence.ts';
import type { presenceOverlayBridge } from '@vantora/studio-contracts/bridge/areas/presenceOverlay.ts';
import type { Handlers, Payloads } from '@vantora/studio-contracts/bridge/entry.ts';
import type { Folder, Seconds } from '@vantora/studio-contracts/units.ts';
import type { Host } from '../../host.ts';
import { oncePerApp } from '../../oncePerApp.ts';

/** What the page has said of Zibbo on the desktop. It tells as it opens, when most of the app is still to come. */
export const guideOnDesktop = oncePerApp(({ emit, mainWindow, shell }: Host) => {
  const hearers: (() => void)[] = [];
  let enabled = false;
  let look: Payloads<typeof presenceOverlayBridge>['presence:meta'] | undefined;
  /** Chosen while there was no page to keep it. */
  let unkept: boolean | undefined;
  let film: { path: Folder; at: Seconds } | null = null;
  function take(on: boolean) {
    enabled = on;
    for (const hear of hearers) hear();
  }
  /** From outside the page, which keeps it. */
  function set(on: boolean) {
    take(on);
    unkept = mainWindow.current ? undefined : on;
    if (mainWindow.current) emit('presence:enabled-changed', on, mainWindow.current);
  }
  return {
    set,
    get enabled() {
      return enabled;
    },
    get look() {
      return look;
    },
    /** Where the film stands that the person has turned away from. */
    get film() {
      return film;
    },
    onChange: (hear: () => void) => void hearers.push(hear),
    handlers: {
      'presence:possible': () => shell.can('overlay'),
      'presence:setEnabled': (_event, on) => (unkept === undefined ? take(on === true) : set(unkept)),
      'presence:reportLook': (_event, told) => void (look = told),
      'presence:report': (_event, told) => void (film = told),
    } satisfies Partial<Handlers<typeof presenceBridge>>,
  };
});
