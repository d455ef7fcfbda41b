import type { Player } from './player.ts';
import type { PlayerState } from './playerState.ts';

/** What a film can keep the person waiting for, and the milliseconds after which that is shown. */
const WAITS = {
  opening: { after: 150, lasts: ({ at }: PlayerState) => at === 'loading' || at === 'ready' },
  buffering: { after: 500, lasts: ({ at, playing, waiting }: PlayerState) => at === 'painted' && playing && waiting },
};
export type Wait = keyof typeof WAITS;

/** Tells of a wait once it is felt, and of its end. A sign that comes and goes is only restless. Returns its stop. */
export function followWaits({ store }: Pick<Player, 'store'>, show: (wait: Wait | null) => void): () => void {
  let current: Wait | undefined;
  let timer: ReturnType<typeof setTimeout> | undefined;
  function follow(state: PlayerState) {
    const wait = (Object.keys(WAITS) as Wait[]).find((name) => WAITS[name].lasts(state));
    if (wait === current) return;
    current = wait;
    clearTimeout(timer);
    show(null);
    if (wait) timer = setTimeout(show, WAITS[wait].after, wait);
  }
  follow(store.getState());
  const stop = store.subscribe(follow);
  return () => {
    stop();
    clearTimeout(timer);
  };
}
