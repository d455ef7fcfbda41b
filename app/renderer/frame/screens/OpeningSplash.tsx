import { ProgressBar } from '@vantora/kit/marks/ProgressBar.tsx';
import type { Opening } from '@vantora/studio-contracts/bridge/areas/launch.ts';
import { useEffect, useState } from 'react';
import { isBrowserBridge } from '../bridge/browserBridge.ts';

/** Covers the window while the app brings in a folder or a link that it was started with. */
export function OpeningSplash() {
  const [opening, setOpening] = useState<Opening | null>(null);
  useEffect(() => {
    if (isBrowserBridge()) return undefined;
    desktop.launch.opening().then(setOpening, () => {});
    return desktop.launch.onOpeningChanged(setOpening);
  }, []);
  if (!opening) return null;

  const label = `Opening ${opening.name}`.trim();
  return (
    <div
      role="status"
      aria-label={label}
      className="fixed inset-0 z-50 flex flex-col items-center justify-center gap-4 bg-ground text-ink select-none"
    >
      <span className="max-w-[60vw] truncate text-title font-bold">{opening.name}</span>
      <ProgressBar label={label} fraction={opening.fraction} className="w-55" />
    </div>
  );
}
