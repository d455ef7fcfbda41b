import type { filmBridge } from '@vantora/studio-contracts/bridge/areas/film.ts';
import type { Handlers } from '@vantora/studio-contracts/bridge/entry.ts';

/** A film that never shows anything holds nobody up for longer. */
const longestMs = 60_000;

/** Whether the person waits for the first picture of a film: what nobody waits for then comes later. */
export function createFirstPicture() {
  let limit: NodeJS.Timeout | undefined;
  let waiting: (() => void)[] = [];

  function shown() {
    clearTimeout(limit);
    limit = undefined;
    for (const go of waiting.splice(0)) go();
  }

  return {
    isPending: () => limit !== undefined,
    /** Settles at once when nobody waits. */
    shown: () => (limit ? new Promise<void>((go) => waiting.push(go)) : Promise.resolve()),
    handlers: {
      'film:paintPending'(_event, pending) {
        if (pending !== true) return shown();
        clearTimeout(limit);
        limit = setTimeout(shown, longestMs).unref();
      },
    } satisfies Handlers<typeof filmBridge>,
  };
}
