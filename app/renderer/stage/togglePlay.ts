/*
 * Pauses while playing; otherwise plays, unless `hasNoLength` is true of the player's state.
 */
import type { Player } from '../player/player.ts';
import { hasNoLength } from '../player/playerState.ts';

export function togglePlay({ store, play, pause }: Pick<Player, 'store' | 'play' | 'pause'>): void {
  if (store.getState().playing) pause();
  else if (!hasNoLength(store.getState())) play();
}
