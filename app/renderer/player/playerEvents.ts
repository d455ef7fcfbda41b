import type { Player } from './player.ts';
import { VIDEO_FAILED } from './videoLink.ts';

/** Milliseconds between two "timeupdate". */
const UPDATE_EVERY = 100;

/** Tells what a player does in the words of a media element. Returns its stop. */
export function tellAsEvents(player: Player, dispatch: (type: string, detail?: unknown) => void): () => void {
  let toldAt = -Infinity;
  let isAnnounced = false;
  const tellTime = () => {
    toldAt = performance.now();
    dispatch('timeupdate', { currentTime: player.playhead.time() });
  };
  const stops = [
    player.on('ready', () => (isAnnounced = false)),
    player.on('timeline-ready', ({ duration, assetsReady }) => {
      const { width, height } = player.store.getState().size;
      if (!isAnnounced) dispatch('ready', { duration, compositionWidth: width, compositionHeight: height });
      isAnnounced = true;
      if (!assetsReady) return;
      dispatch('assetsready');
      dispatch('painted');
    }),
    player.on('diagnostic', ({ code, details }) => code === VIDEO_FAILED && dispatch('error', details)),
    player.store.subscribe((now, before) => {
      if (now.at === 'empty' && before.at === 'loading' && now.failures.length > 0)
        dispatch('error', { message: now.failures[0], code: null });
      if (now.playing === before.playing) return;
      dispatch(now.playing ? 'play' : 'pause');
      tellTime();
    }),
    player.playhead.follow(() => {
      if (player.store.getState().playing && performance.now() - toldAt >= UPDATE_EVERY) tellTime();
    }),
    player.onEnded(() => dispatch('ended')),
  ];
  return () => stops.forEach((stop) => stop());
}
