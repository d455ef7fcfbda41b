/*
 * Brings together the progress of sync, of the project's exports and of the share page, one source
 * for each step.
 */
import { useProjectExports } from '../exports/projectExports.ts';
import type { ShownStep } from './createUpdater.ts';
import { useShare, useSharing } from './SharingContext.ts';

/** How far each step is, 0 to 100; null where that is not known. */
export function usePercents(): Record<ShownStep, number | null> {
  const { project, sync } = useSharing();
  // Queued exports are passed over; the first that is not queued counts.
  const rendering = useProjectExports(project.path).line.find(({ queued }) => !queued);
  const exporting = useShare(({ status }) => status?.version?.exporting);
  const view = sync?.view;
  // Shares are rounded down: 3 of 8 sent gives 37. A total of 0 gives null, not a division by
  // zero.
  return {
    upload: view?.at === 'working' ? (view.progress?.percent ?? null) : null,
    render: rendering ? Math.floor(rendering.progress) : null,
    page:
      exporting?.step === 'uploading' && exporting.total > 0
        ? Math.floor((exporting.sent / exporting.total) * 100)
        : null,
  };
}
