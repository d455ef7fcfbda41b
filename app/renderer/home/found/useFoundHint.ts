import { useRecentProjects } from '../../frame/project/recentProjects.ts';
import { useListView } from '../projects/listView.ts';
import { useNotImported } from './foundProjects.ts';
import { type FoundProject } from './foundStore.ts';

/** The found projects that stand in the list itself: only while it is open and has nothing of its own. */
export function useFoundHint(folded: boolean): FoundProject[] {
  const { at, projects } = useRecentProjects();
  const outside = useNotImported();
  const isBare = useListView(
    ({ archivedShown, folders, foundHidden, shut }) =>
      !archivedShown && !foundHidden && folders.length === 0 && !shut.includes('projects'),
  );
  const hasOwn = at !== 'ready' || projects.some(({ archived }) => !archived);
  return folded || !isBare || hasOwn ? [] : outside;
}
