import { track } from '../frame/reports.ts';
import { NO_ANSWER } from '../player/player.ts';
import type { Film } from '../studio/film.ts';
import { useStudio } from '../studio/store/studioStore.ts';

/** Milliseconds for a computer at its limits to come to rest. */
const REOPEN_AFTER = 500;

/**
 * Tells how long each load of the film took, and opens one that did not answer once more, when the page is in view. A changed
 * film that does not answer leaves the one before it on the screen, and the person is told. Returns its stop.
 */
export function followLoads(
  { player, picture, edits }: Pick<Film, 'player' | 'picture' | 'edits'>,
  onGaveUp: (gaveUp: boolean) => void,
): () => void {
  let beganAt = performance.now();
  let isReopened = false;
  let isTold = false;
  let waiting = new AbortController();

  function reopenSoon() {
    const { signal } = waiting;
    if (document.hidden) return document.addEventListener('visibilitychange', reopenSoon, { once: true, signal });
    setTimeout(() => {
      if (signal.aborted) return;
      isReopened = true;
      picture.reload();
    }, REOPEN_AFTER);
  }

  const stops = [
    () => waiting.abort(),
    player.onLoad(() => {
      beganAt = performance.now();
      isTold = false;
      waiting.abort();
      waiting = new AbortController();
      onGaveUp(false);
    }),
    player.on('timeline-ready', ({ duration, assetsReady }) => {
      if (!assetsReady || isTold) return;
      isTold = true;
      isReopened = false;
      const took = Math.round(performance.now() - beganAt);
      track(`preview_loaded:${took}:${Math.round(duration)}:${useStudio.getState().elements.length}`);
    }),
    player.store.subscribe(({ at, failures }, before) => {
      if (!failures.includes(NO_ANSWER) || before.failures.includes(NO_ANSWER)) return;
      const seconds = Math.round((performance.now() - beganAt) / 1000);
      track(
        `preview_reload_failed:no-answer:${seconds}:${previewVisibility()}:${Number(at !== 'empty')}:${Number(isReopened)}`,
      );
      if (at !== 'empty') edits.onNotice(`You see the film as it was before the last change. ${NO_ANSWER}`, 'error');
      else if (isReopened) onGaveUp(true);
      else reopenSoon();
    }),
  ];
  return () => stops.forEach((stop) => stop());
}

/** What the person sees where the film belongs. */
function previewVisibility(): 'film' | 'hidden' | 'paused' | 'none' {
  const player = document.querySelector('[data-stage] vantora-player');
  if (!player) return document.querySelector('[data-preview-paused]') ? 'paused' : 'none';
  const { left, top, width, height } = player.getBoundingClientRect();
  const topmost = document.elementFromPoint(left + width / 2, top + height / 2);
  return width * height > 0 && player.checkVisibility() && topmost?.closest('[data-stage]') ? 'film' : 'hidden';
}
