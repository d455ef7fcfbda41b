import type { ReactNode } from 'react';
import { PanelBoundary } from '../frame/screens/PanelBoundary.tsx';
import { Sidebar } from './sidebar/Sidebar.tsx';

/** The list of projects with a page beside it: Home, and every page in its place. */
export function HomeFrame({ children }: { children: ReactNode }) {
  return (
    <div className="flex h-full">
      <PanelBoundary name="sidebar">
        <Sidebar />
      </PanelBoundary>
      {children}
    </div>
  );
}
