import { keyOf } from '../../studio/clipKey.ts';
import type { Film } from '../../studio/film.ts';
import type { TimelineElement } from '@vantora/studio-contracts/timeline/timelineElement.ts';
import type { FrameReader } from './Filmstrip.tsx';
import { createFrameQueue, FRAME, keepFrame, knownFrame } from './frameStore.ts';

const queue = createFrameQueue();
/** Milliseconds after the film has come, so that its own first picture is not held up. */
const PATIENCE = 1_500;

/**
 * What the film looks like while a scene is on. The app photographs it outside of this page, one moment after another and
 * never while the film plays. `version` changes when the film was made anew; the old frames stay until then.
 */
export function sceneFrames({ id, player, store }: Film, clip: TimelineElement, version: number): FrameReader {
  const page = store.getState().scene?.path ?? 'index.html';
  const address = `/api/projects/${encodeURIComponent(id)}/thumbnail/${page.split('/').map(encodeURIComponent).join('/')}`;
  return async (times, draw, signal) => {
    // Named by the scene's own time: a scene that was moved looks as before.
    const names = times.map((time) => `${id} ${keyOf(clip)} ${(time - clip.start).toFixed(1)}`);
    const missing = names.flatMap((name, index) => {
      const old = knownFrame(name);
      if (old) draw(index, old);
      return knownFrame(`${name} ${version}`) ? [] : [index];
    });
    if (missing.length === 0) return;
    await new Promise((resolve) => setTimeout(resolve, PATIENCE));
    for (const index of missing) {
      if (signal.aborted) return;
      await queue(() => read(index));
    }

    async function read(index: number): Promise<void> {
      await rests(player, signal);
      if (signal.aborted) return;
      try {
        const answer = await fetch(`${address}?t=${times[index]!.toFixed(2)}&w=${FRAME.width * 2}`, { signal });
        if (!answer.ok) return;
        const frame = await createImageBitmap(await answer.blob());
        keepFrame(names[index]!, frame);
        keepFrame(`${names[index]!} ${version}`, frame);
        draw(index, frame);
      } catch (failure) {
        if (!signal.aborted) console.warn('[timeline] no picture of', clip.label, failure);
      }
    }
  };
}

function rests({ store }: Film['player'], signal: AbortSignal): Promise<void> {
  return new Promise((resolve) => {
    if (!store.getState().playing) return resolve();
    const stop = store.subscribe(({ playing }) => {
      if (playing) return;
      stop();
      resolve();
    });
    signal.addEventListener('abort', () => {
      stop();
      resolve();
    });
  });
}
