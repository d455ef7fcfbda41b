import type { JobRecord } from './jobRecord.ts';

/** The turns of a project's chat run one after another; the writers of a new film side by side, one for each file. */
export function laneOf({
  kind,
  projectPath,
  _editPaths,
}: Pick<JobRecord, 'kind' | 'projectPath' | '_editPaths'>): string {
  return kind === 'onboarding' && _editPaths?.length ? `file:${_editPaths[0]}` : `chat:${projectPath}`;
}
