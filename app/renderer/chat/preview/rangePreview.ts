import { easeScrollBy, watchScrollTakeover } from '@vantora/kit/surfaces/easeScroll.ts';
import type { Span } from '@vantora/studio-contracts/units.ts';
import { reducedMotion } from '../../frame/motionPreference.ts';
import type { Player } from '../../player/player.ts';
import type { PlayerState } from '../../player/playerState.ts';

type Steered = Pick<Player, 'pause' | 'play' | 'seek' | 'setLoop' | 'setRange' | 'store'>;

/** What the person had set before the first of several previews that follow one another. */
let running: { own: Pick<PlayerState, 'loop' | 'playing' | 'range'> } | undefined;

/** Plays a stretch of the film in a loop until the answered stop, which gives the person their own settings back. */
export function previewRange(player: Steered, range: Span, keepPaused = false): () => void {
  if (range.end <= range.start) {
    player.seek(range.start);
    return () => {};
  }
  const { loop, playing, range: ownRange } = player.store.getState();
  const mine = { own: running?.own ?? { loop, playing, range: ownRange } };
  running = mine;
  void easeTimelineJump(() => player.seek(range.start));
  player.setRange(range);
  player.setLoop(true);
  if (!keepPaused) player.play();
  let wasPausedByHand = false;
  const stopWatching = player.store.subscribe((now, before) => (wasPausedByHand ||= before.playing && !now.playing));
  return () => {
    stopWatching();
    if (running !== mine) return;
    running = undefined;
    player.setRange(mine.own.range);
    player.setLoop(mine.own.loop);
    if (!wasPausedByHand && !mine.own.playing && player.store.getState().playing) player.pause();
  };
}

let jumps = 0;

/** The timeline leaps to wherever the playhead goes; here it glides, until the person takes hold of it. */
async function easeTimelineJump(leap: () => void): Promise<void> {
  const scroller = document.querySelector('[data-timeline-scroll-viewport]');
  const from = scroller?.scrollLeft ?? 0;
  const mine = (jumps += 1);
  leap();
  if (!scroller || Math.abs(scroller.scrollLeft - from) < 0.5 || reducedMotion()) return;
  const x = scroller.scrollLeft - from;
  scroller.scrollLeft = from;
  const stopWatching = watchScrollTakeover(scroller, () => (jumps += 1));
  await easeScrollBy(scroller, { x }, { stop: () => jumps !== mine });
  stopWatching();
}
