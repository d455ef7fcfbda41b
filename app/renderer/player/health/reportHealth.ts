/*
 * Joins a frame-cost sampler with the measuring of one visit and sends two reports from them. The
 * first choppy stretch goes to `desktop.usage` once the film has told its facts; `track` gets a
 * line when the visit ends, if `healthLine` gives one. The returned stop and `pagehide` run the
 * same function.
 */
import type { Folder } from '@vantora/studio-contracts/units.ts';
import { noteError, track } from '../../frame/reports.ts';
import type { Player } from '../player.ts';
import { createFrameCostSampler } from './frameCost.ts';
import { healthLine } from './healthLine.ts';
import { measureVisit } from './visit.ts';

/** Tells how a project's film has played: the first choppy stretch at once, the whole visit when it ends. Returns its stop. */
export function reportHealth(player: Player, project: Folder): () => void {
  const frames = createFrameCostSampler();
  const end = measureVisit({
    player,
    costOf: frames.split,
    onChoppy({ health, facts, cost }) {
      const { quality, qualityBy } = player.store.getState();
      const window = { windowFocused: document.hasFocus(), windowVisible: !document.hidden };
      const report = { quality, chosenBy: qualityBy, mode: 'play', ...health, ...facts, ...window, frameCost: cost };
      desktop.usage
        .reportChoppy(project, { ...report, mediaStepP90Ms: health.steps?.p90Ms ?? null })
        .catch((failure: unknown) => noteError(failure, 'playback health'));
    },
  });
  const over = new AbortController();
  function send() {
    // The one signal marks the visit as told and takes the `pagehide` listener away, so whichever
    // end comes second does nothing.
    if (over.signal.aborted) return;
    over.abort();
    frames.stop();
    const line = healthLine(end(), player.store.getState());
    if (line) track(line);
  }
  addEventListener('pagehide', send, { signal: over.signal });
  return send;
}
