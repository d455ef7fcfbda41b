import { Button } from '@vantora/kit/controls/Button.tsx';
import { Icon } from '@vantora/kit/icons/Icon.tsx';
import type { RecentProject } from '@vantora/studio-contracts/projects/recentProject.ts';
import { useColumnButton } from '../studio/layout/sideColumn.ts';
import { useProjectExports } from './projectExports.ts';

/** Opens the panel, and tells how far an export is while the panel is closed. */
export function ExportButton({ project }: { project: RecentProject }) {
  const { isOpen, blocked, toggle } = useColumnButton('export');
  const running = useProjectExports(project.path).line.find(({ queued }) => !queued);
  return (
    <Button
      kind="solid"
      data-folds="export"
      aria-expanded={isOpen}
      icon={<Icon name="film" size={15} />}
      blocked={blocked}
      onClick={toggle}
      className="figures"
    >
      {running ? `Exporting ${Math.floor(running.progress)}%` : 'Export'}
    </Button>
  );
}
