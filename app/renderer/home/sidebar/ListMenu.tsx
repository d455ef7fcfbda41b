import { ContextMenu } from '@vantora/kit/popups/ContextMenu.tsx';
import type { RecentProject } from '@vantora/studio-contracts/projects/recentProject.ts';
import { useState, type ReactElement } from 'react';
import { recentProjects } from '../../frame/project/recentProjects.ts';
import { ProjectMenuItems } from '../projects/ProjectMenuItems.tsx';

/** A secondary click on a project's row opens its menu: one for the whole list, for a menu in each row costs much. */
export function ListMenu({ children }: { children: ReactElement }) {
  const [project, setProject] = useState<RecentProject>();
  return (
    <div
      className="contents"
      onContextMenuCapture={(event) => {
        const row = (event.target as Element).closest<HTMLElement>('[data-session-row]');
        const pressed = recentProjects().find(({ path }) => path === row?.dataset.sessionRow);
        if (pressed) setProject(pressed);
        else event.stopPropagation();
      }}
    >
      <ContextMenu aria-label={`Actions for ${project?.name}`} trigger={children}>
        {project && <ProjectMenuItems project={project} />}
      </ContextMenu>
    </div>
  );
}
