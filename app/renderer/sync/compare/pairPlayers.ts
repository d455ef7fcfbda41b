/*
 * Joins two players into one steerable pair with a store of its own. Play, pause and seek all go
 * through `moveTo`, which places both films and records whether the pair plays. Each playhead
 * calls `tick`, which pauses the pair at its end or else brings drifting films together, and then
 * tells the listeners the time. The later of the two playheads gives that time, so a film waiting
 * at its end does not hold the clock back.
 */
import type { Seconds } from '@vantora/studio-contracts/units.ts';
import { createStore } from 'zustand/vanilla';
import type { Steerable } from '../../player/controls/steerable.ts';
import { createListeners } from '../../player/listeners.ts';
import type { Player } from '../../player/player.ts';
import { atRest, type PlayerState } from '../../player/playerState.ts';

export type Side = 'mine' | 'theirs';

/** This close to its end a film is over. Seconds. */
const END = 0.05;
/** Two films that are this far apart are seen to be. Seconds. */
const DRIFT = 0.15;
/** To bring one back costs a moment of its picture. Milliseconds. */
const CORRECTED_EVERY = 1_500;

/** Two films on one clock, of which one is heard. The shorter one waits at its end. */
export function pairPlayers(films: Record<Side, Player>): Steerable & { hear: (side: Side) => void; stop: () => void } {
  const both = [films.mine, films.theirs];
  const store = createStore<PlayerState>(() => atRest);
  const listeners = createListeners<[time: Seconds]>();
  let correctedAt = 0;

  const lengthOf = (player: Player) => player.store.getState().duration;
  const time = () => Math.max(...both.map(({ playhead }) => playhead.time()));

  // A moment past a film's end puts it at its end without playing it: at 12 s, a film of 10 s
  // stands at 10 while one of 20 s runs on.
  function moveTo(moment: Seconds, plays: boolean) {
    for (const player of both) {
      const length = lengthOf(player);
      player.visit(Math.min(moment, length));
      if (plays && moment < length - END) player.play();
    }
    store.setState({ playing: plays });
  }
  function pause() {
    const now = time();
    for (const player of both) player.pause();
    // Both show the same moment.
    moveTo(now, false);
  }

  function tick() {
    const now = time();
    if (store.getState().playing) {
      if (now >= store.getState().duration - END) pause();
      else keepTogether();
    }
    listeners.tell(now);
  }
  function keepTogether() {
    const [mine, theirs] = both.map(({ playhead }) => playhead.time()) as [Seconds, Seconds];
    // Once the shorter film is over, the gap to the other one is meant. With lengths of 10 and 20
    // s, correction stops at 9.95 s.
    const bothRun = Math.max(mine, theirs) < Math.min(...both.map(lengthOf)) - END;
    if (!bothRun || Math.abs(mine - theirs) < DRIFT || performance.now() - correctedAt < CORRECTED_EVERY) return;
    correctedAt = performance.now();
    films.theirs.seek(mine, { keepPlaying: true });
  }
  const measure = () => {
    const lengths = both.map(lengthOf);
    // Stays 0 until both lengths are known; then the longer one counts.
    store.setState({ duration: lengths.every((length) => length > 0) ? Math.max(...lengths) : 0 });
  };

  const stops = both.flatMap((player) => [player.store.subscribe(measure), player.playhead.follow(tick)]);
  return {
    store,
    playhead: {
      time,
      follow(listener) {
        listener(time());
        return listeners.add(listener);
      },
    },
    // From the end, play begins again at 0.
    play: () => moveTo(time() >= store.getState().duration - END ? 0 : time(), true),
    pause,
    seek: (moment) => moveTo(Math.min(Math.max(moment, 0), store.getState().duration), store.getState().playing),
    hear(side) {
      films.mine.setMuted(side !== 'mine');
      films.theirs.setMuted(side !== 'theirs');
    },
    stop() {
      for (const stop of stops) stop();
      for (const player of both) player.pause();
    },
  };
}
