/*
 * Toggles the export column and doubles as a progress display. It joins the column's open state,
 * the project's line of exports and the check for a project without a video, and from these picks
 * the icon, the words and the dimming.
 */
import { Button } from '@vantora/kit/controls/Button.tsx';
import { Icon } from '@vantora/kit/icons/Icon.tsx';
import { ProgressCircle } from '@vantora/kit/marks/ProgressCircle.tsx';
import { Tooltip } from '@vantora/kit/popups/Tooltip.tsx';
import type { RecentProject } from '@vantora/studio-contracts/projects/recentProject.ts';
import { useColumnButton } from '../studio/layout/sideColumn.ts';
import { useProjectExports } from './projectExports.ts';
import { useAgentWorks } from './useAgentWorks.ts';
import { useNoVideoYet } from './useNoVideoYet.ts';

const nothingYet = 'There is no video to export yet.';

/** Opens the panel, and tells how far an export is while the panel is closed. */
export function ExportButton({ project }: { project: RecentProject }) {
  const { isOpen, blocked, toggle } = useColumnButton('export');
  // The first export that is not queued; one that only waits shows no progress.
  const running = useProjectExports(project.path).line.find(({ queued }) => !queued);
  // A running export outweighs the blank answer. Being blank dims the button and explains why, but
  // does not itself block it.
  const isBlank = useNoVideoYet(project.id, useAgentWorks(project.path)) && !running;
  // Left undefined while the panel is open, which brings back the plain "Export". Otherwise 42.7
  // fills 0.427 of the circle and reads "Exporting 42%".
  const progress = isOpen ? undefined : running?.progress;
  return (
    <Tooltip side="bottom" label={nothingYet} disabled={!isBlank || blocked !== null}>
      <Button
        kind="solid"
        data-folds="export"
        data-blank={isBlank || undefined}
        aria-expanded={isOpen}
        aria-description={isBlank ? nothingYet : undefined}
        icon={
          progress === undefined ? (
            <Icon name="film" size={15} />
          ) : (
            <ProgressCircle plain size={15} thickness={2.4} fraction={progress / 100} />
          )
        }
        blocked={blocked}
        onClick={toggle}
        className="figures data-blank:opacity-40"
      >
        {progress === undefined ? 'Export' : `Exporting ${Math.floor(progress)}%`}
      </Button>
    </Tooltip>
  );
}
