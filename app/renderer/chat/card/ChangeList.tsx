import { TextButton } from '@vantora/kit/controls/TextButton.tsx';
import type { AgentJob } from '@vantora/studio-contracts/jobs/agentJob.ts';
import { useState } from 'react';
import type { RunChange } from '../model/runChanges.ts';
import { ChangeLine } from './ChangeLine.tsx';

const shownAtFirst = 3;

export function ChangeList({ job, changes }: { job: AgentJob; changes: readonly RunChange[] }) {
  const [all, setAll] = useState(false);
  const more = changes.length - shownAtFirst;
  const shown = all || more <= 1 ? changes : changes.slice(0, shownAtFirst);
  if (changes.length === 0) return null;
  return (
    <div>
      {shown.map((change) => (
        <ChangeLine key={change.key} job={job} change={change} />
      ))}
      {shown.length < changes.length && (
        <TextButton aria-expanded={false} onClick={() => setAll(true)} className="mt-0.5 text-tool">
          +{more} more
        </TextButton>
      )}
    </div>
  );
}
