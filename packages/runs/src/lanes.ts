import type { Folder } from '@vantora/studio-contracts/units.ts';

import type { JobRecord } from './jobRecord.ts';

export const chatLane = (project: Folder) => `chat:${project}`;

/** The turns of a project's chat run one after another; the writers of a new film side by side, one for each file. */
export function laneOf({ id, kind, projectPath, _apart, _editPaths, _work }: JobRecord): string {
  if (_apart || _work) return `app:${id}`;
  return kind === 'onboarding' && _editPaths?.length ? `file:${_editPaths[0]}` : chatLane(projectPath);
}
