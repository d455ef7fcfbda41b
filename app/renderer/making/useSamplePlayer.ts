import { useEffect, useRef, useState } from 'react';

/** Ends the sound that plays now, whoever has begun it. */
let endOther = () => {};

/** One sound at a time; the button that plays it stops it too. */
export function useSamplePlayer() {
  const end = useRef(() => {});
  const [playing, setPlaying] = useState<string>();
  useEffect(() => () => end.current(), []);
  function play(id: string, address: string | undefined) {
    endOther();
    if (playing === id || !address) return;
    const sound = new Audio(address);
    const over = () => {
      sound.pause();
      setPlaying((now) => (now === id ? undefined : now));
    };
    endOther = end.current = over;
    sound.addEventListener('ended', over);
    setPlaying(id);
    sound.play().catch(over);
  }
  return { playing, play };
}
