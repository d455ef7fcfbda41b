import { useEffect, useRef, useState } from 'react';

/** One sound at a time; the button that plays it stops it too. */
export function useSamplePlayer() {
  const audio = useRef<HTMLAudioElement>(undefined);
  const [playing, setPlaying] = useState<string>();
  useEffect(() => () => audio.current?.pause(), []);
  function play(id: string, address: string | undefined) {
    audio.current?.pause();
    if (playing === id || !address) return setPlaying(undefined);
    const sound = (audio.current = new Audio(address));
    const over = () => setPlaying((now) => (now === id ? undefined : now));
    sound.addEventListener('ended', over);
    setPlaying(id);
    sound.play().catch(over);
  }
  return { playing, play };
}
