import { easeScrollBy, watchScrollTakeover } from '@vantora/kit/surfaces/easeScroll.ts';
import type { Span } from '@vantora/studio-contracts/units.ts';
import { create } from 'zustand';
import { reducedMotion } from '../frame/motionPreference.ts';
import type { Player } from './player.ts';
import type { PlayerState } from './playerState.ts';

type Steered = Pick<Player, 'pause' | 'play' | 'seek' | 'setLoop' | 'setRange' | 'store'>;

interface PreviewOptions {
  /** The person starts it. */
  keepPaused?: boolean;
  /** What the person is asked, or says, about the stretch. The timeline then shows nothing else. */
  about?: string;
}

/** The stretch that something is being said about. */
export const useChangeLoop = create<{ loop: (Span & { about: string; stop: () => void }) | null }>(() => ({
  loop: null,
}));

/** What the person had set before the first of several previews that follow one another. */
let running: { player: Steered; own: Pick<PlayerState, 'loop' | 'playing' | 'range'> } | undefined;

/** Plays a stretch of the film in a loop until the answered stop, which gives the person their own settings back. */
export function previewRange(player: Steered, range: Span, { about, keepPaused }: PreviewOptions = {}): () => void {
  if (range.end <= range.start) {
    player.seek(range.start);
    return () => {};
  }
  const { loop, playing, range: ownRange } = player.store.getState();
  // Another project's may have been left running.
  const before = running?.player === player ? running.own : undefined;
  const mine = { player, own: before ?? { loop, playing, range: ownRange } };
  running = mine;
  let wasPausedByHand = false;
  let stopWatching = () => {};
  const begin = () => {
    if (running !== mine) return;
    if (!keepPaused) player.play();
    stopWatching = player.store.subscribe((now, before) => (wasPausedByHand ||= before.playing && !now.playing));
  };
  // A film that plays would make the timeline leap.
  player.pause();
  player.setRange(range);
  player.setLoop(true);
  // Who stands in it wants to see that moment.
  if (!keepPaused) player.seek(range.start);
  const glide = glideToPlayhead(() => running !== mine);
  if (glide) void glide.then(begin);
  else begin();

  const stop = () => {
    stopWatching();
    if (running !== mine) return;
    running = undefined;
    useChangeLoop.setState({ loop: null });
    player.setRange(mine.own.range);
    player.setLoop(mine.own.loop);
    if (wasPausedByHand) return;
    if (mine.own.playing) player.play();
    else player.pause();
  };
  useChangeLoop.setState({ loop: about === undefined ? null : { ...range, about, stop } });
  return stop;
}

/** Brings a playhead that is out of the timeline's view into it, until the person takes hold. Nothing when it is in view. */
function glideToPlayhead(isOver: () => boolean): Promise<void> | undefined {
  const scroller = document.querySelector('[data-timeline-scroll-viewport]');
  const playhead = scroller?.querySelector<HTMLElement>('[data-timeline-playhead]');
  if (!scroller || !playhead) return undefined;
  // The names of the rows cover the view's beginning; time 0 lies right behind them.
  const names = playhead.offsetLeft;
  const room = scroller.clientWidth - names;
  const place = playhead.getBoundingClientRect().left - scroller.getBoundingClientRect().left - names;
  if (room <= 0 || (place >= -1 && place <= room)) return undefined;
  let isTaken = false;
  const stopWatching = watchScrollTakeover(scroller, () => (isTaken = true));
  const ease = { instant: reducedMotion(), stop: () => isTaken || isOver() };
  return easeScrollBy(scroller, { x: place - room * 0.05 }, ease).finally(stopWatching);
}
