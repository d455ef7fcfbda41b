import type { CameraRow } from '@vantora/studio-contracts/podcast/recordingSession.ts';
import { countOf } from '../../chat/model/fileEditWords.ts';
import { Told } from '../Told.tsx';

/** Files that could not be lined up, or only nearly: the person should look there. */
export function CameraProblems({ rows }: { rows: readonly CameraRow[] }) {
  const problems = rows.flatMap((row) => row.problems);
  if (problems.length === 0) return null;
  return (
    <Told data-podcast-problems title={`${countOf(problems.length, 'recording')} to look at`}>
      <ul className="max-h-24 overflow-y-auto text-ink-2 select-text">
        {problems.map((problem) => (
          <li key={problem} className="wrap-anywhere">
            {problem}
          </li>
        ))}
      </ul>
    </Told>
  );
}
