import { useEffect, useRef } from 'react';

/** Tells once that the person has seen the feed in its order: `isSeen` on the screen, and the page in front. */
export function useExposure(isSeen: boolean, owner: string, personalized: boolean): void {
  const isTold = useRef(false);
  useEffect(() => {
    if (!isSeen) return;
    function tell() {
      if (isTold.current || document.visibilityState !== 'visible') return;
      isTold.current = true;
      desktop.moments
        .exposed(owner, personalized)
        .catch((failure: unknown) => console.warn('[feed] exposure not counted:', failure));
    }
    tell();
    document.addEventListener('visibilitychange', tell);
    return () => document.removeEventListener('visibilitychange', tell);
  }, [isSeen, owner, personalized]);
}
