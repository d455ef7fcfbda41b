/*
 * Holds one callback per installed project and calls it with a single verdict on whether the
 * project's first picture appeared. A callback waits in `waiting` until its project is opened,
 * then moves to the one `watch`, where the player's events decide it. A callback that is replaced,
 * crowded out or flushed before that gets 'unknown'.
 */
import type { Folder } from '@vantora/studio-contracts/units.ts';
import type { FirstPictureEvent } from '@vantora/studio-server/preview/firstPicture.ts';

type Verdict = 'pass' | 'fail' | 'unknown';
type Tell = (verdict: Verdict) => void;

const mostWaiting = 20;

/** Whether a film that came from the cloud shows its picture when the person first opens it here. */
export function previewChecks() {
  const waiting = new Map<string, Tell>();
  let watch: { tell: Tell; isOpening: boolean; hasStalled: boolean } | undefined;

  function end(verdict: Verdict = watch?.hasStalled ? 'fail' : 'unknown') {
    const ended = watch;
    watch = undefined;
    ended?.tell(verdict);
  }

  return {
    installed(project: Folder, tell: Tell): void {
      const key = project.normalize('NFC');
      waiting.get(key)?.('unknown');
      // Setting an existing key would keep its old place in the map, so it is deleted first and
      // counts as the newest.
      waiting.delete(key);
      waiting.set(key, tell);
      const [oldest] = waiting;
      if (waiting.size <= mostWaiting || !oldest) return;
      waiting.delete(oldest[0]);
      oldest[1]('unknown');
    },
    /** The person opens a project. */
    opened(project: Folder): void {
      const key = project.normalize('NFC');
      const tell = waiting.get(key);
      if (!tell) return;
      waiting.delete(key);
      end();
      watch = { tell, isOpening: false, hasStalled: false };
    },
    /** What the player tells of its first picture. */
    heard(event: FirstPictureEvent): void {
      if (!watch) return;
      if (event === 'opening') {
        // A second 'opening' ends the watch: 'fail' if a stall came before it, otherwise
        // 'unknown'.
        if (watch.isOpening) end();
        else watch.isOpening = true;
      } else if (watch.isOpening) {
        if (event === 'stalled') watch.hasStalled = true;
        else end(event === 'painted' ? 'pass' : 'fail');
      }
    },
    flush(): void {
      end();
      for (const tell of waiting.values()) tell('unknown');
      waiting.clear();
    },
  };
}
