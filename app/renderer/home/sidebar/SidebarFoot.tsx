/*
 * Draws the rows that stay put below the scrolling list: all projects, import, archive, pages,
 * settings and the account. Counts come from the recent projects, and the news from those that the
 * list above leaves aside. Two rows write to the list view store: one opens the grid, the other
 * switches the list between active and archived projects.
 */
import { Icon } from '@vantora/kit/icons/Icon.tsx';
import { Badge } from '@vantora/kit/marks/Badge.tsx';
import { AccountFoot } from '../../account/AccountFoot.tsx';
import { navigateTo } from '../../frame/navigation/navigateTo.ts';
import { useRecentProjects } from '../../frame/project/recentProjects.ts';
import { useAppParts } from '../../frame/screens/AppPartsContext.ts';
import { PageRows } from './PageRows.tsx';
import { SidebarRow } from '../../frame/SidebarRow.tsx';
import { canImport } from '../found/foundProjects.ts';
import { ImportRow } from '../found/ImportRow.tsx';
import { useProjectsWithNews } from '../../runs/projectRuns.ts';
import { useListView } from '../projects/listView.ts';
import type { SidebarList } from './useSidebarList.ts';

export function SidebarFoot({ folded, list }: { folded: boolean; list: SidebarList }) {
  const { projects } = useRecentProjects();
  // While the archive is shown its row stays even at a count of zero, since it is then the way
  // back to the active projects.
  const archivedShown = useListView((view) => view.archivedShown);
  // Only reported to assistive technology here; pressing the row sets it to true and does not
  // toggle it.
  const gridOpen = useListView((view) => view.gridOpen);
  /** In projects that have no place in the list above. */
  const news = useProjectsWithNews(list.rows.aside);
  // Serves both counts: of 12 projects with 3 archived, 'All projects' shows 9 and 'Archived'
  // shows 3.
  const archived = projects.filter((project) => project.archived).length;
  // Without a `settings` part in the app, its row is left out.
  const { settings } = useAppParts();
  return (
    <div className="flex flex-none flex-col gap-px pt-1.5">
      {projects.length > 0 && (
        <SidebarRow
          data-all-projects
          icon={<Icon name="grid" />}
          label="All projects"
          spoken={news > 0 ? `${news} new` : undefined}
          note={
            <span className="flex items-center gap-1.5">
              {news > 0 && <Badge>{news} new</Badge>}
              {projects.length - archived}
            </span>
          }
          aria-expanded={gridOpen}
          folded={folded}
          onPress={() => useListView.setState({ gridOpen: true })}
        />
      )}
      {canImport() && !archivedShown && <ImportRow folded={folded} listed={list.found.length > 0} />}
      {(archived > 0 || archivedShown) && !folded && (
        <SidebarRow
          icon={<Icon name={archivedShown ? 'chevronLeft' : 'archive'} />}
          label={archivedShown ? 'Back to active projects' : 'Archived'}
          note={archivedShown ? undefined : archived}
          aria-label={archivedShown ? undefined : 'Archived projects'}
          aria-pressed={archivedShown}
          folded={folded}
          onPress={() => useListView.setState({ archivedShown: !archivedShown })}
        />
      )}
      <PageRows place="foot" folded={folded} />
      {settings && (
        <SidebarRow
          icon={<Icon name="settings" />}
          label="Settings"
          folded={folded}
          onPress={() => void navigateTo({ kind: 'settings' })}
        />
      )}
      <AccountFoot folded={folded} />
    </div>
  );
}
