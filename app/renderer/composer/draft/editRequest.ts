import type { AgentJob } from '@vantora/studio-contracts/jobs/agentJob.ts';
import type { Folder } from '@vantora/studio-contracts/units.ts';
import { draftOf } from './draftStore.ts';
import { focusComposer } from './inlineComposer.ts';

/** Puts an earlier request back into the box. What stood there waits until the edit is over. */
export function editRequest({ ask, id, instruction, projectPath, sent }: AgentJob): void {
  const draft = draftOf(projectPath);
  const { editing, rows, words } = draft.getState();
  const aside = editing?.aside ?? { words, rows };
  draft.setState({
    words: sent?.words ?? ask ?? instruction,
    // Its comments have been dealt with: what they said and showed is asked anew.
    rows: (sent?.rows ?? []).map(({ comment: _comment, ...row }) => ({ ...row, id: crypto.randomUUID() })),
    editing: { jobId: id, aside },
  });
  focusComposer();
}

export function giveUpEdit(project: Folder): void {
  const draft = draftOf(project);
  const { editing } = draft.getState();
  if (editing) draft.setState({ ...editing.aside, editing: undefined });
}
