import type { Player } from './player.ts';
import type { PlayerState } from './playerState.ts';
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
  /** A play that waits for the first picture has not begun yet. */
  let isPlaying = false;
  const tellPlaying = () => {
    const { playing, at } = player.store.getState();
    if (playing === isPlaying || (playing && at !== 'painted')) return;
    isPlaying = playing;
    dispatch(playing ? 'play' : 'pause');
    tellTime();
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
      tellPlaying();
    }),
    player.on('diagnostic', ({ code, details }) => code === VIDEO_FAILED && dispatch('error', details)),
    player.store.subscribe((now, before) => {
      if (now.at === 'empty' && before.at === 'loading' && now.failures.length > 0)
        dispatch('error', { message: now.failures[0], code: null });
      if (now.silenced !== before.silenced) dispatch('audioownershipchange', soundOwner(now, before));
      if (now.playing !== before.playing) tellPlaying();
    }),
    player.playhead.follow(() => {
      if (isPlaying && performance.now() - toldAt >= UPDATE_EVERY) tellTime();
    }),
    player.onEnded(() => dispatch('ended')),
  ];
  return () => stops.forEach((stop) => stop());
}

/** While the browser keeps the frame silent, the page's own sound track is all that can be heard. */
function soundOwner(now: PlayerState, before: PlayerState) {
  if (now.silenced) return { owner: 'parent', reason: 'autoplay-blocked' };
  return { owner: 'runtime', reason: now.at === before.at ? 'pressed' : 'iframe-reload' };
}
