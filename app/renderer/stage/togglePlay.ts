import type { Player } from '../player/player.ts';

export function togglePlay({ store, play, pause }: Pick<Player, 'store' | 'play' | 'pause'>): void {
  if (store.getState().playing) pause();
  else play();
}
