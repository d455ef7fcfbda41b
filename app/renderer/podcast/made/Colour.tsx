/*
 * Lets the person pick a look for the cameras and follows the grading that it starts. Picking
 * calls `runGrade`, and `useGradeRun` brings back that project's run, from which the summary, the
 * status line, the bar and the error are all derived. The looks are disabled while a run is going
 * on.
 */
import { ProgressBar } from '@vantora/kit/marks/ProgressBar.tsx';
import type { GradeProgress } from '@vantora/studio-contracts/podcast/grade.ts';
import { gradeLookOf } from '@vantora/studio-contracts/podcast/gradeLooks.data.ts';
import type { Folder } from '@vantora/studio-contracts/units.ts';
import { runGrade, useGradeRun } from '../act/gradeRuns.ts';
import { gradeResultLine } from '../lines/madeSummary.ts';
import type { DoneStatus } from '../podcastStore.ts';
import { Problem } from '../Told.tsx';
import { Fold } from './Fold.tsx';
import { Looks } from './Looks.tsx';

const steps: Record<GradeProgress['step'], string> = {
  stills: 'Looking at the cameras',
  fit: 'Bringing them together',
  set: 'Putting it into the episode',
};

/** Cameras of one talk seldom show the same colours. */
export function Colour({ project, status }: { project: Folder; status: DoneStatus }) {
  const run = useGradeRun(project);
  const isRunning = run?.state === 'running';
  // Outside a run, or before its first progress, the defaults apply: the `stills` step and a total
  // of 0, which keeps the bar at 0 instead of dividing by zero.
  const { done = 0, step = 'stills', total = 0 } = (isRunning && run.progress) || {};
  // A finished run that names no look counts as `matched`. The fold then shows that look's label,
  // but the result line gets none, so it tells how many cameras were graded.
  const look = run?.state === 'done' ? (run.look ?? 'matched') : undefined;
  const label = look && gradeLookOf(look)?.label;
  return (
    <Fold title="Colour" summary={isRunning ? `${steps[step]}…` : (label ?? 'As shot')}>
      <div data-podcast-grade={run?.state ?? 'none'} className="pb-2">
        <Looks
          project={project}
          status={status}
          chosen={look}
          disabled={isRunning}
          onPick={(id) => void runGrade(project, id)}
        />
        <p role="status" className="mt-1.5 text-ink-2">
          {run?.state === 'done'
            ? gradeResultLine(run, run.look === undefined || run.look === 'matched' ? undefined : label)
            : isRunning
              ? `${steps[step]}…`
              : 'Each look brings the cameras together first.'}
        </p>
        {isRunning && <ProgressBar className="mt-1.5" label={steps[step]} fraction={total > 0 ? done / total : 0} />}
        <Problem>{run?.state === 'failed' && run.error}</Problem>
      </div>
    </Fold>
  );
}
