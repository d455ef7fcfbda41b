import type { RecentProject } from '@vantora/studio-contracts/projects/recentProject.ts';

/** A film that came with the app, until something in it is changed: from then on it is the person's own. */
export const isExample = ({ changed = false, film }: RecentProject): boolean => film !== undefined && !changed;
