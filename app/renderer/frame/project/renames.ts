import type { RecentProject } from '@vantora/studio-contracts/projects/recentProject.ts';
import { currentProject, setProject } from './projectSession.ts';
import { refreshProjects } from './recentProjects.ts';

/** State that a concern keeps by project path must follow the folder. */
export interface PathKeyed {
  move: (from: string, to: RecentProject) => void;
  /** The path was given up and may be another project's next. */
  free?: (path: string) => void;
}

/** Renames that this window began: their own event must not apply them a second time. */
const pending = new Map<string, RecentProject | 'under way'>();

/** Runs a rename of this window and applies it once, whichever of answer and event comes first. Answers the project as it is then. */
export async function renameFrom(
  path: string,
  rename: () => Promise<RecentProject>,
  stores: PathKeyed[],
): Promise<RecentProject> {
  pending.set(path, 'under way');
  try {
    const answer = await rename();
    const heard = pending.get(path);
    const project = !heard || heard === 'under way' ? answer : heard;
    applyRename(path, project, stores);
    return project;
  } finally {
    pending.delete(path);
  }
}

export function followRenames(stores: PathKeyed[]): () => void {
  const stops = [
    desktop.projects.onNamed(({ path, name }) => {
      if (pending.has(path)) return;
      refresh();
      const open = currentProject();
      if (open?.path === path) setProject({ ...open, name }, 'rename');
    }),
    desktop.projects.onRenamed(({ from, project }) => {
      if (pending.has(from)) pending.set(from, project);
      else applyRename(from, project, stores);
    }),
    desktop.projects.onFreed(({ path }) => {
      for (const store of stores) store.free?.(path);
    }),
  ];
  return () => stops.forEach((stop) => stop());
}

function applyRename(from: string, project: RecentProject, stores: PathKeyed[]) {
  for (const store of stores) store.move(from, project);
  const open = currentProject();
  if (open?.path === from) {
    const { previewPaused, sealed } = open;
    setProject({ ...project, ...(previewPaused && { previewPaused }), ...(sealed && { sealed }) }, 'rename');
  }
  refresh();
}

function refresh() {
  refreshProjects().catch((failure: unknown) => console.warn('[rename] could not refresh projects', failure));
}
