import type { Player } from '../player.ts';
import { hasNoLength } from '../playerState.ts';

/** Times the speed that the person has chosen: faster than this nobody follows a film. */
const FASTEST = 8;
/** Gives the person's own speed back. */
const hurrying = new WeakMap<Player, () => void>();

/** Plays on, or backwards; each further press goes twice as fast. Whatever stops it gives back the speed that was chosen. */
export function shuttle(player: Player, isBackwards: boolean): void {
  const { playing, rate } = player.store.getState();
  if (hasNoLength(player.store.getState())) return;
  if (!playing || player.playsBackwards() !== isBackwards) {
    hurrying.get(player)?.();
    return isBackwards ? player.playBackwards() : player.play();
  }
  if (!hurrying.has(player)) {
    const deaf = player.store.subscribe(({ playing: goesOn }) => goesOn || calm());
    const calm = () => {
      deaf();
      hurrying.delete(player);
      player.setRate(rate);
    };
    hurrying.set(player, calm);
  }
  if (rate < FASTEST) player.setRate(rate * 2);
}
