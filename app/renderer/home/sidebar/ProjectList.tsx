import { ContextMenu } from '@vantora/kit/popups/ContextMenu.tsx';
import type { RecentProject } from '@vantora/studio-contracts/projects/recentProject.ts';
import { useState } from 'react';
import { RunMark } from '../../runs/RunMark.tsx';
import { navigateTo } from '../../frame/navigation/navigateTo.ts';
import { ProjectPicture } from '../../frame/project/ProjectPicture.tsx';
import { useRecentProjects } from '../../frame/project/recentProjects.ts';
import { shortAge } from '../../frame/relativeTime.ts';
import { VirtualList } from '../../frame/VirtualList.tsx';
import { SidebarRow } from '../../frame/SidebarRow.tsx';
import { useRenaming } from '../projects/projectActions.ts';
import { ProjectMenuItems } from '../projects/ProjectMenuItems.tsx';
import { ProjectRenameField } from '../projects/ProjectRenameField.tsx';

export function ProjectList({ folded }: { folded: boolean }) {
  const { at, projects } = useRecentProjects();
  const [scroller, setScroller] = useState<HTMLElement | null>(null);
  const active = projects.filter(({ archived }) => !archived);
  const sections = [
    { title: 'Pinned projects', rows: active.filter(({ pinned }) => pinned) },
    { title: 'Projects', rows: active.filter(({ pinned }) => !pinned) },
  ];
  return (
    <div ref={setScroller} className="-mx-1 min-h-0 flex-1 overflow-y-auto px-1 [scrollbar-width:none]">
      {sections.map(({ title, rows }) =>
        rows.length === 0 ? null : (
          <section key={title} aria-label={title}>
            {!folded && <h2 className="mt-2.5 flex h-7 items-center pl-2 text-tool text-ink-3">{title}</h2>}
            <VirtualList items={rows} keyOf={({ id }) => id} scroller={scroller} rowHeight={33} className="grid gap-px">
              {(project) => <ProjectRow project={project} folded={folded} />}
            </VirtualList>
          </section>
        ),
      )}
      {!folded && at === 'ready' && active.length === 0 && (
        <p className="px-2 pt-4 text-read text-ink-3">Your films will be listed here.</p>
      )}
    </div>
  );
}

function ProjectRow({ project, folded }: { project: RecentProject; folded: boolean }) {
  const { name, path, folderGone, editedAt, openedAt } = project;
  const isRenamed = useRenaming((renaming) => renaming.path === path);
  if (isRenamed && !folded) return <ProjectRenameField project={project} />;
  return (
    <ContextMenu
      aria-label={`Actions for ${name}`}
      trigger={
        <div>
          <SidebarRow
            icon={<ProjectPicture project={project} />}
            label={name}
            note={
              folderGone ? 'Missing' : <RunMark project={project}>{shortAge(editedAt ?? Date.parse(openedAt))}</RunMark>
            }
            folded={folded}
            onPress={() => void navigateTo({ kind: 'project', path })}
          />
        </div>
      }
    >
      <ProjectMenuItems project={project} />
    </ContextMenu>
  );
}
