import { currentProject } from '../frame/project/projectSession.ts';
import { noteError, track } from '../frame/reports.ts';
import { NO_ANSWER } from '../player/player.ts';
import { PLAYER_TAG } from '../player/playerMarks.ts';
import type { Film } from '../studio/film.ts';
import { useStudio } from '../studio/store/studioStore.ts';

/** Milliseconds for a computer at its limits to come to rest. */
const REOPEN_AFTER = 500;

interface Load {
  beganAt: number;
  /** How many frames the stage's player had before this load added its own. */
  framesBefore: number;
  /** The app has asked for it, because the one before did not answer. */
  isReopening: boolean;
  isTold: boolean;
  over: AbortController;
}

/**
 * Tells how long each load of the film took, and opens one that did not answer once more, when the page is in view. A changed
 * film that does not answer leaves the one before it on the screen, and the person is told. Returns its stop.
 */
export function followLoads(
  { path, player, picture, edits, saves }: Pick<Film, 'path' | 'player' | 'picture' | 'edits' | 'saves'>,
  onGaveUp: (gaveUp: boolean) => void,
): () => void {
  let isReopenAsked = false;
  const begin = (): Load => ({
    beganAt: performance.now(),
    framesBefore: countFrames(),
    isReopening: isReopenAsked,
    isTold: false,
    over: new AbortController(),
  });
  // The first load is under way already.
  let load = { ...begin(), framesBefore: 0 };

  function reopenSoon() {
    const { signal } = load.over;
    if (document.hidden) return document.addEventListener('visibilitychange', reopenSoon, { once: true, signal });
    setTimeout(() => reopen(signal).catch((failure: unknown) => noteError(failure, 'preview')), REOPEN_AFTER);
  }
  /** An edit that is still on its way would be missing from the film that is loaded. */
  async function reopen(signal: AbortSignal) {
    const { status } = await saves.settle();
    if (signal.aborted) return;
    if (status !== 'clean') return onGaveUp(true);
    isReopenAsked = true;
    picture.reload();
  }

  const stops = [
    () => load.over.abort(),
    player.onLoad(() => {
      load.over.abort();
      load = begin();
      isReopenAsked = false;
      onGaveUp(false);
    }),
    player.on('timeline-ready', ({ duration, assetsReady }) => {
      if (!assetsReady || load.isTold) return;
      load.isTold = true;
      const took = Math.round(performance.now() - load.beganAt);
      track(`preview_loaded:${took}:${Math.round(duration)}:${useStudio.getState().elements.length}`);
    }),
    player.store.subscribe(({ at, failures }, before) => {
      if (!failures.includes(NO_ANSWER) || before.failures.includes(NO_ANSWER)) return;
      const isBlank = at === 'empty';
      track(failureLine(load, isBlank, currentProject()?.path !== path));
      if (!isBlank) edits.onNotice(`You see the film as it was before the last change. ${NO_ANSWER}`, 'error');
      else if (load.isReopening) onGaveUp(true);
      else reopenSoon();
    }),
  ];
  return () => stops.forEach((stop) => stop());
}

/** The order of its fields is fixed. */
function failureLine({ beganAt, framesBefore, isReopening }: Load, isBlank: boolean, hasLeft: boolean): string {
  const frames = countFrames();
  const fields = {
    reason: 'no-answer',
    seconds: Math.round((performance.now() - beganAt) / 1000),
    playersOnStage: document.querySelectorAll(STAGE_PLAYER).length,
    isBlank,
    stage: previewVisibility(),
    waitsBehind: frames > 1,
    /** The person still waits for a change. */
    isOwed: framesBefore > 0,
    framesBefore,
    frames,
    isReopening,
    page: document.visibilityState,
    players: document.querySelectorAll(PLAYER_TAG).length,
    hasLeft,
    isSealed: true,
  };
  const values = Object.values(fields).map((value) => (typeof value === 'boolean' ? Number(value) : value));
  return ['preview_reload_failed', ...values].join(':');
}

const STAGE_PLAYER = `[data-stage] ${PLAYER_TAG}`;
const countFrames = () => document.querySelector(STAGE_PLAYER)?.shadowRoot?.querySelectorAll('iframe').length ?? 0;

/** What the person sees where the film belongs. */
function previewVisibility(): 'film' | 'hidden' | 'paused' | 'none' {
  const player = document.querySelector(STAGE_PLAYER);
  if (!player) return document.querySelector('[data-preview-paused]') ? 'paused' : 'none';
  const { left, top, width, height } = player.getBoundingClientRect();
  const topmost = document.elementFromPoint(left + width / 2, top + height / 2);
  return width * height > 0 && player.checkVisibility() && topmost?.closest('[data-stage]') ? 'film' : 'hidden';
}
