/*
 * Keeps what the project grid is narrowed to, defines the filters, and opens and closes the grid.
 * `useGrid` holds the narrowing and the layout, `usePicking` holds the function that waits for a
 * chosen project, and whether the grid is open lies in `useListView`. A pick opens the grid and
 * ends either with a project or, through `closeGrid`, with null.
 */
import type { IconName } from '@vantora/kit/icons/icons.data.ts';
import type { RecentProject } from '@vantora/studio-contracts/projects/recentProject.ts';
import type { Folder } from '@vantora/studio-contracts/units.ts';
import { create } from 'zustand';
import { persist } from 'zustand/middleware';
import { navigateTo } from '../../frame/navigation/navigateTo.ts';
import type { Place } from '../../sharing/cloud/places.ts';
import { useListView } from '../projects/listView.ts';
import { formatOf, formats } from '../wall/formatOf.ts';
import type { CardLayout } from '../wall/ProjectCard.tsx';

interface Filter {
  key: string;
  label: string;
  icon: IconName;
  test: (project: RecentProject, working: readonly Folder[]) => boolean;
}

export const stateFilters: Filter[] = [
  { key: 'pinned', label: 'Pinned', icon: 'pin', test: ({ pinned = false }) => pinned },
  { key: 'working', label: 'Agent at work', icon: 'terminal', test: ({ path }, working) => working.includes(path) },
  { key: 'exported', label: 'Exported', icon: 'export', test: ({ exports = 0 }) => exports > 0 },
];
export const formatFilters = formats.map(({ icon, key, label }): Filter => ({
  key,
  label,
  icon,
  // A project for which no format is found passes none of these.
  test: (project) => formatOf(project)?.key === key,
}));
export const allFilters = [...stateFilters, ...formatFilters];

interface Narrowed {
  query: string;
  /** Keys of the filters that are on; a project passes all of them. */
  filters: readonly string[];
  /** The chosen folder's id. */
  folder: string | null;
  /**
   * Matters only while no folder, filter, archive or pick is in force.
   */
  place: Place;
}

/**
 * Leaves out the layout. As `setState` merges, setting this clears the narrowing and keeps the
 * layout.
 */
export const notNarrowed: Narrowed = { query: '', filters: [], folder: null, place: 'all' };

/** What the grid of all projects shows. It forgets all but the layout when it closes. */
export const useGrid = create<Narrowed & { layout: CardLayout }>()(
  persist((): Narrowed & { layout: CardLayout } => ({ ...notNarrowed, layout: 'grid' }), {
    name: 'vna-project-grid',
    // Only the layout is stored, so words and filters do not come back after a restart.
    partialize: ({ layout }) => ({ layout }),
  }),
);

export function closeGrid(): void {
  useListView.setState({ gridOpen: false });
  // Closing without a choice settles a waiting pick with null. After a choice there is no answer
  // left to call.
  usePicking.getState().answer?.(null);
  useGrid.setState(notNarrowed);
}

/** From wherever the person is. */
export async function showAllProjects(): Promise<void> {
  // The grid opens only if the way to Home was really taken.
  if (await navigateTo({ kind: 'home' })) useListView.setState({ gridOpen: true });
}

/** Somebody waits for one of the projects, rather than for it to be opened. */
export const usePicking = create<{ answer: ((project: RecentProject | null) => void) | null }>(() => ({
  answer: null,
}));

/** Asks for one of the person's projects; null when they go without. */
export function pickProject(): Promise<RecentProject | null> {
  // An earlier pick is settled with null first; replacing its answer would leave its promise
  // waiting for good.
  closeGrid();
  return new Promise((settle) => {
    const answer = (project: RecentProject | null) => {
      // Cleared before settling, so that the `closeGrid` which follows a choice finds nobody
      // waiting.
      usePicking.setState({ answer: null });
      settle(project);
    };
    usePicking.setState({ answer });
    useListView.setState({ gridOpen: true, archivedShown: false });
  });
}

export function toggleFilter(key: string): void {
  useGrid.setState(({ filters }) => ({
    filters: filters.includes(key) ? filters.filter((one) => one !== key) : [...filters, key],
  }));
}

export function passing(
  projects: readonly RecentProject[],
  { filters, query }: Pick<Narrowed, 'filters' | 'query'>,
  working: readonly Folder[],
): RecentProject[] {
  // Empty words are part of every name, so an empty query lets all projects through.
  const words = query.trim().toLowerCase();
  // Keys that belong to no filter are skipped, and with no tests left `every` is true.
  const tests = allFilters.filter(({ key }) => filters.includes(key));
  return projects.filter(
    (project) => project.name.toLowerCase().includes(words) && tests.every(({ test }) => test(project, working)),
  );
}
