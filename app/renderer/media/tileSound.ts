import { useEffect, useState } from 'react';

/** One tile of the window is heard at a time. */
let heard: HTMLAudioElement | undefined;

function createTileSound(tell: (playing: boolean) => void) {
  let own: HTMLAudioElement | undefined;
  return {
    toggle(address: string) {
      const sound = (own ??= new Audio());
      if (!sound.paused) return sound.pause();
      if (heard !== sound) heard?.pause();
      heard = sound;
      if (sound.src !== new URL(address, location.href).href) sound.src = address;
      sound.onplay = () => tell(true);
      // Its end is a pause too; a file that cannot be played has none.
      sound.onpause = sound.onerror = () => tell(false);
      sound.play().catch((failure: unknown) => console.warn('[tile sound]', failure));
    },
    end: () => own?.pause(),
  };
}

/** The sound behind a tile, which is read only once it is asked for, and ends with the tile. */
export function useTileSound(address: string | undefined) {
  const [playing, setPlaying] = useState(false);
  const [sound] = useState(() => createTileSound(setPlaying));
  useEffect(() => sound.end, [sound]);
  return { playing, toggle: () => address && sound.toggle(address) };
}
