import type { Player } from '../player.ts';

/** What the controls under a picture steer: one film, or several that run as one. */
export interface Steerable extends Pick<Player, 'pause' | 'play' | 'seek' | 'store'> {
  playhead: Pick<Player['playhead'], 'follow' | 'time'>;
}
