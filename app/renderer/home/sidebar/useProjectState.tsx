/*
 * Boils the many things that can be true of a project down to one short note and its spoken form.
 * The first match wins: an export under way, a place in the batch, a failed export, the state of
 * its runs, a folder that is gone or silent, an example, and at last its age.
 */
import { Badge } from '@vantora/kit/marks/Badge.tsx';
import type { RecentProject } from '@vantora/studio-contracts/projects/recentProject.ts';
import { shortDuration } from '../../exports/timeLeft.ts';
import { shortAge } from '../../frame/relativeTime.ts';
import { useRollUp } from '../../runs/projectRuns.ts';
import type { RollUp } from '../../runs/runRollUp.ts';
import { RunMark } from '../../runs/RunMark.tsx';
import { useBatchFailure, useBatchPlace } from '../picks/batchExport.ts';
import { useExportOf } from '../projects/exportsUnderWay.ts';
import { isExample } from '../../frame/project/isExample.ts';
import { editedAt } from '../projects/sortProjects.ts';

const runWords: Record<RollUp, string> = {
  needs: 'asks you',
  failed: 'failed',
  working: 'an agent works on it',
  queued: 'waits in line',
  done: 'done',
};

/**
 * How a project stands, for the end of its row, and in words for those who hear the row. `marksWork`: its picture
 * already shows that an agent is at work.
 */
export function useProjectState(project: RecentProject, marksWork = false) {
  const run = useRollUp(project);
  const exporting = useExportOf(project.path);
  const failure = useBatchFailure(project.path);
  const batchPlace = useBatchPlace(project.path);
  // A run that asks for the person or has failed matters more than the progress of an export, so
  // it passes this by.
  if (exporting && run !== 'needs' && run !== 'failed') {
    const { leftSeconds, place = 1, progress, queued } = exporting;
    const percent = `${Math.round(progress)}%`;
    // Null means no estimate, and the time is then left out. A progress of 41.6 without one reads
    // 'exporting, 42%'.
    const left = leftSeconds === null ? '' : `, ${shortDuration(leftSeconds)} left`;
    return {
      note: <span className="text-ink">{queued ? `No. ${place}` : percent}</span>,
      spoken: queued ? `number ${place} in line to be exported` : `exporting, ${percent}${left}`,
    };
  }
  if (batchPlace !== undefined) {
    return { note: `No. ${batchPlace}`, spoken: `number ${batchPlace} in line to be exported` };
  }
  // Compared with undefined, so a failure that gives no reason is still reported.
  if (failure !== undefined) {
    const note = (
      <span title={failure || undefined}>
        <Badge tone="failed">Failed</Badge>
      </span>
    );
    return { note, spoken: failure ? `export failed: ${failure}` : 'export failed' };
  }
  // The picture shows the work already, so the end of the row is free for the age.
  if (run === 'working' && marksWork) return { note: shortAge(editedAt(project)), spoken: runWords[run] };
  if (run) return { note: <RunMark project={project}>{null}</RunMark>, spoken: runWords[run] };
  if (project.folderGone) {
    return { note: <span title="Its folder was moved, renamed or deleted.">Missing</span>, spoken: 'folder missing' };
  }
  if (project.folderSilent) {
    const why = 'Its folder does not answer. Is its drive connected?';
    return { note: <span title={why}>No answer</span>, spoken: 'folder not answering' };
  }
  if (isExample(project)) return { note: 'Example', spoken: 'example' };
  // No `spoken` here; callers supply their own words or none.
  return { note: shortAge(editedAt(project)) };
}
