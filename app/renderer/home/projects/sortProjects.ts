/*
 * Orders the projects of the list and holds the label of each order. `sortProjects` picks the
 * comparison by `by` and answers a new array, so the list passed in keeps its order. Equal
 * projects stay in the order they came in, as `toSorted` is stable.
 */
import type { ProjectSort } from '@vantora/studio-contracts/projects/homeList.ts';
import type { RecentProject } from '@vantora/studio-contracts/projects/recentProject.ts';
import type { Epoch } from '@vantora/studio-contracts/units.ts';

/**
 * Digits compare as numbers, so "Film 2" comes before "Film 10"; case and accents make no
 * difference.
 */
const names = new Intl.Collator(undefined, { numeric: true, sensitivity: 'base' });

export const byName = (one: { name: string }, other: { name: string }): number => names.compare(one.name, other.name);

/** Of a project that was never edited: when it was opened last. */
export const editedAt = ({ editedAt: edited, openedAt }: RecentProject): Epoch => edited ?? Date.parse(openedAt);
export const createdAt = ({ createdAt: created, openedAt }: RecentProject): Epoch => created ?? Date.parse(openedAt);

export const sortLabels: Record<ProjectSort['by'], string> = {
  recent: 'Last opened',
  edited: 'Last edited',
  created: 'Newest',
  name: 'Name',
  custom: 'Your own order',
};

/** `projects` as the list comes: the one opened last first. */
export function sortProjects(projects: readonly RecentProject[], { by, custom }: ProjectSort): RecentProject[] {
  switch (by) {
    case 'recent':
      return [...projects];
    case 'name':
      return projects.toSorted(byName);
    case 'created':
      // The later time minus the earlier one puts the newest first.
      return projects.toSorted((one, other) => createdAt(other) - createdAt(one));
    case 'edited':
      return projects.toSorted((one, other) => editedAt(other) - editedAt(one));
    case 'custom': {
      // Those not placed yet come first.
      const places = new Map(custom.map((path, place) => [path, place]));
      // With `custom` as `/b`, `/a` and the list `/new`, `/a`, `/b`, the places are -1, 1 and 0,
      // which gives `/new`, `/b`, `/a`.
      return projects.toSorted((one, other) => (places.get(one.path) ?? -1) - (places.get(other.path) ?? -1));
    }
  }
}
