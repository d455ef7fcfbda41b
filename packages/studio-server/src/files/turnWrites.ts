import { withProjectLock } from './projectLock.ts';
import type { ProjectWrites } from './projectWrites.ts';

/** What an agent brings in while it works is no step of its own: the step of its turn takes it up. */
export const turnWrites: Pick<ProjectWrites, 'change'> = {
  change: async (project, _info, _paths, work) => ({
    result: (await withProjectLock(project, work)).result,
    step: null,
  }),
};
