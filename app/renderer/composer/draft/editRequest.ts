import type { AgentJob } from '@vantora/studio-contracts/runs/agentJob.ts';
import { jobState } from '@vantora/studio-contracts/runs/jobState.ts';
import type { Folder } from '@vantora/studio-contracts/units.ts';
import { draftOf } from './draftStore.ts';
import { focusComposer } from './inlineComposer.ts';
import { asWritten } from './takeBack.ts';

/** Puts an earlier request back into the box. What stood there waits until the edit is over. */
export function editRequest(job: AgentJob): void {
  const draft = draftOf(job.projectPath);
  const { editing, rows, words } = draft.getState();
  const written = asWritten(job);
  draft.setState({
    words: written.words,
    // Comments that an agent has had are dealt with: what they said and showed is asked anew.
    rows: jobState(job) === 'queued' ? written.rows : written.rows.map(({ comment: _comment, ...row }) => row),
    editing: { jobId: job.id, aside: editing?.aside ?? { words, rows } },
  });
  focusComposer();
}

export function giveUpEdit(project: Folder): void {
  const draft = draftOf(project);
  const { editing } = draft.getState();
  if (editing) draft.setState({ ...editing.aside, editing: undefined });
}
