import { reducedMotion } from '../../frame/motionPreference.ts';
import { flyGuide } from '../../guide/flight.ts';
import { forFrames } from '../../guide/frames.ts';
import { claimGuide } from '../../guide/guideHand.ts';
import type { Player } from '../../player/player.ts';
import { homeOfGuide } from './homeOfGuide.ts';
import { onPersonBusy } from './personBusy.ts';

/** Milliseconds at each. */
const STAYS = 900;

/** Zibbo goes to marks of the film, one after the other, as long as the person leaves him to it. */
export function createVisits(player: Player) {
  let visit = new AbortController();
  return {
    /** `find` is asked once the marks are drawn. */
    async go(find: () => readonly Element[]) {
      visit.abort();
      visit = new AbortController();
      const { signal } = visit;
      await new Promise(requestAnimationFrame);
      const places = find();
      if (places.length === 0 || document.hidden || reducedMotion() || player.store.getState().playing) return;
      const stopWatching = onPersonBusy(player, () => visit.abort());
      const guide = claimGuide(homeOfGuide());
      for (const place of places) {
        const at = () => {
          const { bottom, right } = place.getBoundingClientRect();
          return { x: right - 2, y: bottom - 2 };
        };
        if (!(await flyGuide(guide, at, signal))) break;
        await forFrames(STAYS, signal, () => place.isConnected && guide.steer(at()));
      }
      guide.release();
      stopWatching();
    },
    stop: () => visit.abort(),
  };
}
