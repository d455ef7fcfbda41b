import type { ProjectGroup } from '@vantora/studio-contracts/projects/homeList.ts';
import type { RecentProject } from '@vantora/studio-contracts/projects/recentProject.ts';
import type { ListSection } from '../projects/listView.ts';

export type ListItem =
  | { kind: 'project'; key: string; project: RecentProject; folder?: ProjectGroup }
  | { kind: 'folder'; key: string; folder: ProjectGroup; projects: RecentProject[] }
  | { kind: 'more'; key: string; folder: ProjectGroup }
  /** Keeps the place of a project that is not known yet. */
  | { kind: 'held'; key: string };

/** A folder holds back the rest until it is asked for them. */
const shownInFolder = 6;

interface Inputs {
  /** Not archived, in the order in which they are listed. */
  projects: readonly RecentProject[];
  folders: readonly ProjectGroup[];
  /** Folders that show all their projects. */
  showingAll: readonly string[];
  /** Sections whose rows are not shown. */
  shut?: readonly ListSection[];
  /** How many rows fit. What the person has put somewhere is listed in any case, the rest as far as there is room. */
  room?: number;
  /** Which projects there are is still being read. */
  isReading?: boolean;
}

interface ListRows extends Record<ListSection, ListItem[]> {
  /** Those that the list does not show. */
  aside: RecentProject[];
}

/** The rows of both sections: folders first, each with its projects while it is open. */
export function listRows({
  folders,
  isReading = false,
  projects,
  room = Infinity,
  showingAll,
  shut = [],
}: Inputs): ListRows {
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
        const held = isReading && folder.open ? folder.paths.slice(0, shownInFolder) : [];
        return [
          { kind: 'folder', key: `folder:${folder.id}`, folder, projects: inside },
          ...held.map((path): ListItem => ({ kind: 'held', key: `held:${path}` })),
          ...shown.map((project): ListItem => ({ kind: 'project', key: project.id, project, folder })),
          ...(rows.length > shownInFolder ? [{ kind: 'more', key: `more:${folder.id}`, folder } as const] : []),
        ];
      });
  const row = (project: RecentProject): ListItem => ({ kind: 'project', key: project.id, project });

  const sections = { pinned: [...blocks(true), ...pinned.map(row)], projects: blocks(false) };
  const used = (shut.includes('pinned') ? 0 : sections.pinned.length) + sections.projects.length;
  const left = used === 0 ? Math.max(1, room) : Math.max(0, room - used);
  sections.projects.push(...[...loose.values()].slice(0, left).map(row));

  const shown = new Set(
    (['pinned', 'projects'] as const)
      .filter((section) => !shut.includes(section))
      .flatMap((section) => sections[section])
      .map((item) => item.kind === 'project' && item.project),
  );
  return { ...sections, aside: projects.filter((project) => !shown.has(project)) };
}
