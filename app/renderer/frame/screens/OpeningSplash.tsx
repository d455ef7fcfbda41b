import type { Opening } from '@vantora/studio-contracts/bridge/areas/launch.ts';
import { useEffect, useState } from 'react';
import { isBrowserBridge } from '../bridge/browserBridge.ts';
import { coverArrived } from '../project/coveredProject.ts';
import { OpeningCover } from './OpeningCover.tsx';

/** Covers the window while the app brings in a folder or a link that it was started with. */
export function OpeningSplash() {
  const [opening, setOpening] = useState<Opening | null>(null);
  useEffect(() => {
    if (isBrowserBridge()) return undefined;
    desktop.launch.opening().then(setOpening, () => {});
    return desktop.launch.onOpeningChanged((told) => {
      // The project's own screen covers the window from here until its film is there.
      if (!told) coverArrived();
      setOpening(told);
    });
  }, []);
  return opening && <OpeningCover {...opening} />;
}
