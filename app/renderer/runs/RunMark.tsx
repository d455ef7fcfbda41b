import { Badge } from '@vantora/kit/marks/Badge.tsx';
import { LiveDiamond } from '@vantora/kit/marks/LiveDiamond.tsx';
import type { RecentProject } from '@vantora/studio-contracts/projects/recentProject.ts';
import type { ReactNode } from 'react';
import { useRollUp } from './projectRuns.ts';

/** What a project's agents are at, at the end of its row; `children` while there is nothing to say. */
export function RunMark({ project, children }: { project: RecentProject; children: ReactNode }) {
  switch (useRollUp(project)) {
    case 'needs':
      return <Badge tone="waiting">Asks you</Badge>;
    case 'failed':
      return <Badge tone="failed">Failed</Badge>;
    case 'working':
      return (
        <span role="img" aria-label="An agent works on it" className="flex px-1">
          <LiveDiamond />
        </span>
      );
    case 'queued':
      return 'In line';
    case 'done':
      return <span className="text-ink">Done</span>;
    case undefined:
      return children;
  }
}
