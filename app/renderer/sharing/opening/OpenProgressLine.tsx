/*
 * Shows how far the fetching of a project is, as a thin bar with words. Each progress event
 * replaces the last one in the state, and “done” or “failed” empties it, which takes the line
 * away.
 */
import { useEffect, useState } from 'react';

type Progress = Parameters<Parameters<typeof desktop.snipfoldOpen.onProgress>[0]>[0];

const phases: Record<string, string> = {
  downloading: 'Downloading the project',
  unpacking: 'Unpacking the project',
  placing: 'Putting the project in place',
};

/** Below the title bar, while a project comes from the web. */
export function OpenProgressLine() {
  const [progress, setProgress] = useState<Progress | null>(null);
  // What onProgress returns goes to React as the cleanup, so listening ends at unmount.
  useEffect(
    () =>
      desktop.snipfoldOpen.onProgress((told) =>
        setProgress(told.phase === 'done' || told.phase === 'failed' ? null : told),
      ),
    [],
  );
  if (!progress) return null;
  const { fraction, phase } = progress;
  // A fraction of 0 is known and shows “0%”; only a missing one makes the bar pulse. Rounding down
  // keeps 0.996 at 99%.
  const isKnown = fraction !== undefined;
  return (
    <div
      role="status"
      className="snipfold-open-progress figures pointer-events-none fixed inset-x-0 top-11 z-(--layer-notice) grid justify-items-center gap-1 text-tool text-ink-2"
    >
      <span className="h-0.5 w-full overflow-hidden">
        <span
          data-indeterminate={isKnown ? undefined : true}
          className="block h-full origin-left bg-running data-indeterminate:w-1/3 data-indeterminate:animate-pulse motion-reduce:animate-none"
          style={isKnown ? { transform: `scaleX(${fraction})` } : undefined}
        />
      </span>
      <span className="rounded-pill bg-raised px-3 py-1 shadow-pop">
        {phases[phase] ?? 'Opening the project'}
        {isKnown && ` ${Math.floor(fraction * 100)}%`}
      </span>
    </div>
  );
}
