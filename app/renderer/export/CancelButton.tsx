/*
 * Gives an export's row its cancel button. A press names the job by project path and job id, and a
 * failed cancel is told in a notice.
 */
import { IconButton } from '@vantora/kit/controls/IconButton.tsx';
import { Icon } from '@vantora/kit/icons/Icon.tsx';
import type { RenderEntry } from '@vantora/studio-contracts/render/renderRecords.ts';
import { noticeChannel } from '../frame/notices/noticeStore.ts';
import { leaveRow } from './leaveRow.ts';

export function CancelButton({ entry: { jobId, label, projectPath } }: { entry: RenderEntry }) {
  const cancel = () =>
    desktop.renders
      .cancel(projectPath, jobId)
      .catch(() => noticeChannel('share').showNotice('Could not cancel that export.', 'error'));
  return (
    <IconButton
      label={`Cancel ${label}`}
      size="tool"
      onClick={({ currentTarget }) => {
        // Has to run first: it checks the focus of the pressed button, which the cancel may take
        // away.
        leaveRow(currentTarget);
        void cancel();
      }}
    >
      <Icon name="close" size={14} />
    </IconButton>
  );
}
