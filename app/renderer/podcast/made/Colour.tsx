import { Button } from '@vantora/kit/controls/Button.tsx';
import { ProgressBar } from '@vantora/kit/marks/ProgressBar.tsx';
import type { GradeProgress } from '@vantora/studio-contracts/podcast/grade.ts';
import type { Folder } from '@vantora/studio-contracts/units.ts';
import { runGrade, useGradeRun } from '../act/gradeRuns.ts';
import { gradeResultLine } from '../lines/madeSummary.ts';
import { Problem } from '../Told.tsx';
import { Fold } from './Fold.tsx';

const steps: Record<GradeProgress['step'], string> = {
  stills: 'Looking at the cameras',
  fit: 'Bringing them together',
  set: 'Putting it into the episode',
};

/** Cameras of one talk seldom show the same colours. */
export function Colour({ project }: { project: Folder }) {
  const run = useGradeRun(project);
  const isRunning = run?.state === 'running';
  const { done = 0, step = 'stills', total = 0 } = (isRunning && run.progress) || {};
  return (
    <Fold title="Colour" summary={run?.state === 'done' ? 'Graded' : isRunning ? `${steps[step]}…` : 'As shot'}>
      <div data-podcast-grade={run?.state ?? 'none'} className="pb-2">
        <p role="status" className="mb-1.5 text-ink-2">
          {run?.state === 'done'
            ? gradeResultLine(run)
            : isRunning
              ? `${steps[step]}…`
              : 'Makes the cameras look alike, and skin like skin.'}
        </p>
        {isRunning ? (
          <ProgressBar label={steps[step]} fraction={total > 0 ? done / total : 0} />
        ) : (
          <Button size="tool" kind="line" onClick={() => void runGrade(project)}>
            Match the cameras
          </Button>
        )}
        <Problem>{run?.state === 'failed' && run.error}</Problem>
      </div>
    </Fold>
  );
}
