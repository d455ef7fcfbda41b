import type { Folder } from '@vantora/studio-contracts/units.ts';

import type { JobRecord } from './jobRecord.ts';

type LanedJob = Pick<JobRecord, 'id' | 'kind' | 'projectPath' | 'own'>;

export const chatLane = (project: Folder) => `chat:${project}`;

/** The turns of a project's chat run one after another; the writers of a new film side by side, one for each file. */
export function laneOf({ id, kind, projectPath, own }: LanedJob): string {
  const { apart, editPaths, work } = own.request;
  if (apart || work) return `app:${id}`;
  return kind === 'onboarding' && editPaths?.length ? `file:${editPaths[0]}` : chatLane(projectPath);
}
