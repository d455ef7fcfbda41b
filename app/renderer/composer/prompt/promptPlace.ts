import type { RecentProject } from '@vantora/studio-contracts/projects/recentProject.ts';
import type { ProjectPath } from '@vantora/studio-contracts/units.ts';

/** Where a prompt is written. */
export interface PromptPlace {
  /** None on Home: there it is for a project that is yet to be made. */
  project: Pick<RecentProject, 'id' | 'path'> | null;
  fileAddress: (path: ProjectPath) => string | undefined;
  /** Chooses among what is dropped, pasted or picked from the computer, where not everything belongs there. */
  takes?: TakesFiles | undefined;
}

export type TakesFiles = <Some extends { name: string; kind?: string }>(files: readonly Some[]) => Some[];

export const homePlace: PromptPlace = { project: null, fileAddress: () => undefined };
