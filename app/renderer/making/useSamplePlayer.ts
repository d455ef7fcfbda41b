import { useEffect, useRef, useState } from 'react';

/** Ends the sound that plays now, whoever has begun it. */
let endOther = () => {};

/** One sound at a time; the button that plays it stops it too. `failed`: the last one that could not be played. */
export function useSamplePlayer() {
  const end = useRef(() => {});
  const [playing, setPlaying] = useState<string>();
  const [isLoading, setLoading] = useState(false);
  const [failed, setFailed] = useState<string>();
  useEffect(() => () => end.current(), []);
  function play(id: string, address: string | undefined) {
    endOther();
    setFailed(undefined);
    if (playing === id || !address) return;
    const sound = new Audio(address);
    const over = () => {
      sound.pause();
      setPlaying((now) => (now === id ? undefined : now));
    };
    endOther = end.current = over;
    sound.addEventListener('ended', over);
    sound.addEventListener('waiting', () => setLoading(true));
    sound.addEventListener('playing', () => setLoading(false));
    setPlaying(id);
    setLoading(true);
    sound.play().catch((failure: Error) => {
      // One that was stopped before it began has not failed.
      if (failure.name !== 'AbortError') setFailed(id);
      over();
    });
  }
  return { play, playing, failed, loading: isLoading ? playing : undefined };
}
