import type { Folder } from '@vantora/studio-contracts/units.ts';
import { useRuns } from '../runs/runList.ts';

/** An agent is at work on the project, or about to be. */
export function useAgentWorks(path: Folder): boolean {
  return useRuns(
    ({ project, runs }) =>
      project === path && [...runs.values()].some(({ status }) => status === 'queued' || status === 'running'),
  );
}
