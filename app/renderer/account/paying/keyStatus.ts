import type { SavedKey } from '@vantora/studio-contracts/bridge/areas/zentrikKey.ts';
import { useEffect, useRef, useState } from 'react';

/** A request that waits for a key can go on with this one. */
export const isUsable = (key: SavedKey | undefined): boolean => key?.at === 'saved' && !key.rejected && key.usd !== 0;

/** Which key is saved: at once as this computer knows it, then as the maker says. */
export function useKeyStatus() {
  const [status, setStatus] = useState<SavedKey | undefined>();
  const [checking, setChecking] = useState(true);
  /** What the person does counts more than an answer that was asked for before it. */
  const asked = useRef(0);
  useEffect(() => {
    const mine = (asked.current += 1);
    const isCurrent = () => mine === asked.current;
    desktop.zentrikKey.peek().then(
      (known) => isCurrent() && setStatus((now) => (now === undefined ? known : now)),
      (failure: unknown) => console.warn('[zentrik key] peek failed:', failure),
    );
    desktop.zentrikKey
      .status()
      .then(
        (read) => isCurrent() && setStatus(read),
        (failure: unknown) => console.warn('[zentrik key] status failed:', failure),
      )
      .finally(() => isCurrent() && setChecking(false));
    return () => void (asked.current += 1);
  }, []);

  function acted() {
    asked.current += 1;
    setChecking(false);
  }
  return { status, setStatus, checking, acted };
}
