import type { filmBridge } from '@vantora/studio-contracts/bridge/areas/film.ts';
import type { Handlers } from '@vantora/studio-contracts/bridge/entry.ts';

/** A film that never shows anything holds nobody up for longer. */
const longestMs = 60_000;

/** "stalled": nothing was told for a minute, and may still come. */
export type FirstPictureEvent = 'opening' | 'painted' | 'failed' | 'stalled';

/** Whether the person waits for the first picture of a film: what nobody waits for then comes later. */
export function createFirstPicture() {
  let limit: NodeJS.Timeout | undefined;
  let waiting: (() => void)[] = [];
  const listeners: ((event: FirstPictureEvent) => void)[] = [];

  function end(event: FirstPictureEvent) {
    clearTimeout(limit);
    limit = undefined;
    for (const go of waiting.splice(0)) go();
    for (const hear of listeners) hear(event);
  }

  return {
    isPending: () => limit !== undefined,
    /** Settles at once when nobody waits. */
    shown: () => (limit ? new Promise<void>((go) => waiting.push(go)) : Promise.resolve()),
    hear: (listener: (event: FirstPictureEvent) => void) => void listeners.push(listener),
    handlers: {
      'film:paintPending'(_event, pending, failed) {
        if (pending !== true) return end(failed === true ? 'failed' : 'painted');
        clearTimeout(limit);
        limit = setTimeout(() => end('stalled'), longestMs).unref();
        for (const hear of listeners) hear('opening');
      },
    } satisfies Handlers<typeof filmBridge>,
  };
}
