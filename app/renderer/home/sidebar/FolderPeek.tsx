/*
 * Shows what is inside a folder without opening it: the name and number on top, then a button for
 * each project that leads to it. The order is made here at each render, on a copy, so the list
 * handed in stays as it is. A project's edit time serves both as its place in the order and as the
 * words below its name.
 */
import type { RecentProject } from '@vantora/studio-contracts/projects/recentProject.ts';
import { navigateTo } from '../../frame/navigation/navigateTo.ts';
import { ProjectPicture } from '../../frame/project/ProjectPicture.tsx';
import { relativeTime } from '../../frame/relativeTime.ts';
import { editedAt } from '../projects/sortProjects.ts';

interface FolderPeekProps {
  name: string;
  /**
   * In any order. When empty, the number 0 stands above a hint to drop projects here.
   */
  projects: readonly RecentProject[];
  onChosen: () => void;
}

/** The projects of a closed folder, the one edited last first. */
export function FolderPeek({ name, onChosen, projects }: FolderPeekProps) {
  return (
    <>
      <p className="flex items-baseline justify-between gap-2 px-2 pt-1 pb-1.5 text-tool">
        <b className="truncate font-strong">{name}</b>
        <span className="figures text-ink-3">{projects.length}</span>
      </p>
      {projects.length === 0 && <p className="px-2 pb-2 text-tool text-ink-3">Drop projects here</p>}
      <ul className="min-h-0 overflow-y-auto">
        {projects
          .toSorted((one, other) => editedAt(other) - editedAt(one))
          .map((project) => (
            <li key={project.id}>
              <button
                type="button"
                data-peek-project={project.path}
                onClick={() => {
                  // Tells the owner first, which lets FolderRow close the peek before the view
                  // changes.
                  onChosen();
                  void navigateTo({ kind: 'project', path: project.path });
                }}
                className="flex h-11 w-full items-center gap-2.5 rounded-control px-2 text-left transition-colors hover:bg-hover active:bg-press"
              >
                <ProjectPicture project={project} />
                <span className="min-w-0 flex-1">
                  <span className="block truncate text-read">{project.name}</span>
                  <span className="block text-micro text-ink-3">{relativeTime(editedAt(project))}</span>
                </span>
              </button>
            </li>
          ))}
      </ul>
    </>
  );
}
