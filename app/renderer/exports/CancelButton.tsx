/*
 * Cancels one export by its project path and job id, and shows a notice if that fails.
 * RemoveRowButton draws the button and handles the press.
 */
import type { RenderEntry } from '@vantora/studio-contracts/exports/renderRecords.ts';
import { noticeChannel } from '../frame/notices/noticeStore.ts';
import { RemoveRowButton } from './RemoveRowButton.tsx';

export function CancelButton({ entry: { jobId, label, projectPath } }: { entry: RenderEntry }) {
  const cancel = () =>
    desktop.renders
      .cancel(projectPath, jobId)
      .catch(() => noticeChannel('share').showNotice('Could not cancel that export.', 'error'));
  return <RemoveRowButton label={`Cancel ${label}`} onPress={cancel} />;
}
