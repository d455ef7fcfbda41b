import type { RecentProject } from '@vantora/studio-contracts/projects/recentProject.ts';
import { useAccount } from '../account/accountStore.ts';
import { useFlag } from '../frame/flags.ts';
import { isExample } from '../frame/project/isExample.ts';

/** Whether a film's style can be saved. A model of the maker's reads the film, and an example is nobody's own. */
export function useOffersStyles(project: RecentProject): boolean {
  const hasServices = useAccount(({ account }) => account !== null);
  return useFlag('desktop-style-extract') && hasServices && !isExample(project);
}
