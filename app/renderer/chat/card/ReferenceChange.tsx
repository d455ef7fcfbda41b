/*
 * Tells which files a run changed in another project's folder and offers to undo that. The undo
 * goes to the desktop side by job id and folder; the word "Undone" appears only once the change
 * prop says so, while a refusal is kept here and shown below.
 */
import { TextButton } from '@vantora/kit/controls/TextButton.tsx';
import type { AgentJob } from '@vantora/studio-contracts/runs/agentJob.ts';
import { useState } from 'react';
import { failureSentence } from '../../frame/reports.ts';

/** What a run has changed in another project's folder. */
export function ReferenceChange({
  jobId,
  change: { dir, files, undone },
}: {
  jobId: string;
  change: NonNullable<AgentJob['referenceChanges']>[number];
}) {
  const [refused, setRefused] = useState('');

  async function undo() {
    setRefused('');
    try {
      const answer = await desktop.agent.undoReference(jobId, dir);
      // A refusal can come as an answer with a reason or as a thrown error; both end in the same
      // line.
      if (!answer.ok) setRefused(answer.reason);
    } catch (failure) {
      setRefused(failureSentence(failure));
    }
  }

  // The last piece of the path that is not empty names the folder, so "work/film/" reads "film".
  // Both kinds of slash split.
  return (
    <p data-reference-change={dir} className="text-tool text-ink-2">
      Changed in {dir.split(/[\\/]/).findLast(Boolean)}: {files.join(', ')}{' '}
      {undone ? <span className="text-ink-3">Undone</span> : <TextButton onClick={() => void undo()}>Undo</TextButton>}
      {refused && (
        <span role="status" className="block">
          {refused}
        </span>
      )}
    </p>
  );
}
