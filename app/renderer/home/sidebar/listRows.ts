import type { ProjectGroup } from '@vantora/studio-contracts/projects/homeList.ts';
import type { RecentProject } from '@vantora/studio-contracts/projects/recentProject.ts';

export type ListItem =
  | { kind: 'project'; key: string; project: RecentProject; folder?: ProjectGroup }
  | { kind: 'folder'; key: string; folder: ProjectGroup; projects: RecentProject[] }
  | { kind: 'more'; key: string; folder: ProjectGroup };

/** A folder holds back the rest until it is asked for them. */
const shownInFolder = 6;

interface Inputs {
  /** Not archived, in the order in which they are listed. */
  projects: readonly RecentProject[];
  folders: readonly ProjectGroup[];
  /** Folders that show all their projects. */
  showingAll: readonly string[];
}

/** The rows of both sections: folders first, each with its projects while it is open. */
export function listRows({ folders, projects, showingAll }: Inputs): Record<'pinned' | 'projects', ListItem[]> {
  const loose = new Map(projects.map((project) => [project.path, project]));
  // A pinned project stands with the pinned ones, wherever else it belongs.
  const pinned = projects.filter((project) => project.pinned && loose.delete(project.path));
  const blocks = (wanted: boolean) =>
    folders
      .filter((folder) => Boolean(folder.pinned) === wanted)
      .flatMap((folder): ListItem[] => {
        const inside = projects.filter(({ path }) => folder.paths.includes(path) && loose.delete(path));
        const rows = folder.open ? inside : [];
        const shown = showingAll.includes(folder.id) ? rows : rows.slice(0, shownInFolder);
        return [
          { kind: 'folder', key: `folder:${folder.id}`, folder, projects: inside },
          ...shown.map((project): ListItem => ({ kind: 'project', key: project.id, project, folder })),
          ...(rows.length > shownInFolder ? [{ kind: 'more', key: `more:${folder.id}`, folder } as const] : []),
        ];
      });
  const row = (project: RecentProject): ListItem => ({ kind: 'project', key: project.id, project });
  return {
    pinned: [...blocks(true), ...pinned.map(row)],
    projects: [...blocks(false), ...[...loose.values()].map(row)],
  };
}
