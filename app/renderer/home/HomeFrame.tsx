/*
 * Sets the project sidebar beside whatever page it is given and adds the grid of all projects
 * while the list view has it open.
 */
import type { ReactNode } from 'react';
import { PanelBoundary } from '../frame/screens/PanelBoundary.tsx';
import { ProjectsGrid } from './grid/ProjectsGrid.tsx';
import { TrashDialog } from './projects/TrashDialog.tsx';
import { useListView } from './projects/listView.ts';
import { Sidebar } from './sidebar/Sidebar.tsx';

/** The list of projects with a page beside it: Home, and every page in its place. */
export function HomeFrame({ children }: { children: ReactNode }) {
  // Opening the grid makes sidebar and page inert but leaves them mounted, so what they hold in
  // state is still there afterwards.
  const gridOpen = useListView((view) => view.gridOpen);
  return (
    <div className="flex h-full">
      <div inert={gridOpen} className="contents">
        <PanelBoundary name="sidebar">
          <Sidebar />
        </PanelBoundary>
        {children}
      </div>
      {gridOpen && (
        <PanelBoundary name="all projects" layout="window">
          <ProjectsGrid />
        </PanelBoundary>
      )}
      <TrashDialog />
    </div>
  );
}
