import type { Player } from '../../player/player.ts';
import { createPausedVideoDecoder } from './pausedVideoDecoder.ts';

/**
 * Answers a film that asks for frames of its footage while its own videos are still searching. `addressOf` tells where
 * this page reads what the film names; nothing for a file that is not the film's. Returns its stop.
 */
export function lendFrames(player: Player, addressOf: (source: string) => string | undefined): () => void {
  const decoder = createPausedVideoDecoder();
  let asking = new AbortController();

  const stops = [
    player.on('frames-wanted', ({ id, requests }) => {
      asking.abort();
      asking = new AbortController();
      const own = requests.map(({ source, time }) => ({ source: addressOf(source) ?? '', time }));
      decoder.decode(own, asking.signal).then(
        (frames) => {
          player.link()?.send('lend-frames', { id, frames: frames.map(({ image }) => image) });
          for (const { release } of frames) release();
        },
        () => player.link()?.send('lend-frames', { id, frames: [] }), // the video's own picture comes all the same
      );
    }),
    // The files may be others in a film that was loaded anew, and one that plays needs the memory.
    player.on('ready', decoder.suspend),
    player.store.subscribe(({ playing }, before) => playing && !before.playing && decoder.suspend()),
    decoder.dispose,
  ];
  return () => stops.forEach((stop) => stop());
}
