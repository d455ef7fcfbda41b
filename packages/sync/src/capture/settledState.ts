import type { Folder } from '@vantora/studio-contracts/units.ts';
import { isProjectLocked } from '@vantora/studio-server/files/projectLock.ts';
import { isTurnOpen } from '@vantora/studio-server/history/turnNotice.ts';
import type { SettledState } from '../records.ts';

/** Whether somebody is in the middle of writing to the project, also another copy of the app. */
export async function settledState(project: Folder): Promise<SettledState> {
  const [agentTurnOpen, projectLocked] = await Promise.all([isTurnOpen(project), isProjectLocked(project)]);
  return { agentTurnOpen, projectLocked };
}
