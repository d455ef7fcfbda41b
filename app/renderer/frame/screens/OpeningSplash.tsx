/*
 * Draws one cover over the window from two sources in turn: first what the main process tells
 * through `desktop.launch`, kept in `coming`, then the `opening` of the covered-project store.
 * `hear` takes each telling and, when they end after a project switch, calls `coverArrived` before
 * it clears `coming`.
 */
import type { Opening } from '@vantora/studio-contracts/bridge/areas/launch.ts';
import { ProgressBar } from '@vantora/kit/marks/ProgressBar.tsx';
import { useEffect, useState } from 'react';
import { isBrowserBridge } from '../bridge/browserBridge.ts';
import { coverArrived, useCovered } from '../project/coveredProject.ts';
import { projectSwitches } from '../project/projectSession.ts';

/** Covers the window from when a project is brought in from outside until its film can be seen. */
export function OpeningSplash() {
  const [coming, setComing] = useState<Opening | null>(null);
  const arrived = useCovered(({ opening }) => opening);
  useEffect(() => {
    if (isBrowserBridge()) return undefined;
    let isComing = false;
    let before = 0;
    function hear(told: Opening | null) {
      // Counted at the first telling alone: a switch between two progress reports must still
      // differ from `before` at the end.
      if (told && !isComing) before = projectSwitches();
      // One that failed leaves the page where it was.
      if (!told && isComing && projectSwitches() !== before) coverArrived();
      isComing = told !== null;
      setComing(told);
    }
    // Asks for an opening that began before this effect ran. A null answer is dropped, as it could
    // clear what an event has told meanwhile.
    desktop.launch.opening().then(
      (told) => told && hear(told),
      () => {},
    );
    return desktop.launch.onOpeningChanged(hear);
  }, []);
  const shown = coming ?? arrived;
  if (!shown) return null;
  const label = `Opening ${shown.name}`;
  return (
    <div
      data-opening-screen
      role="status"
      aria-label={label}
      className="fixed inset-0 z-50 flex flex-col items-center justify-center gap-4 bg-ground text-ink select-none"
    >
      <span className="max-w-[60vw] truncate text-title font-bold">{shown.name}</span>
      <ProgressBar label={label} fraction={shown.fraction} className="w-55" />
    </div>
  );
}
