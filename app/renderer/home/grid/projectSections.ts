/*
 * Splits an already sorted list of projects into the sections drawn under headings. Sorting by
 * name gives one section, the recent and custom orders give pinned and other projects, and the
 * remaining orders group the others by date through `dateGroup`. The order within a section is
 * that of the input, and empty sections are dropped.
 */
import type { ProjectSort } from '@vantora/studio-contracts/projects/homeList.ts';
import type { RecentProject } from '@vantora/studio-contracts/projects/recentProject.ts';
import type { Epoch } from '@vantora/studio-contracts/units.ts';
import { createdAt, editedAt } from '../projects/sortProjects.ts';

export interface ProjectSection {
  key: string;
  /**
   * Left out when a single section needs no heading.
   */
  label?: string;
  list: RecentProject[];
}

/** `projects`: in the order in which they are listed. */
export function projectSections(
  projects: readonly RecentProject[],
  by: ProjectSort['by'],
  { now = Date.now(), pinnedFirst = true } = {},
): ProjectSection[] {
  // Returns before pinned projects are set apart, so these keep their place in the alphabet.
  if (by === 'name') return filled([{ key: 'az', label: 'A to Z', list: [...projects] }]);
  // With `pinnedFirst` off nothing is set apart, and pinned projects stay among the rest.
  const isFirst = ({ pinned }: RecentProject) => pinnedFirst && pinned === true;
  const pinned = { key: 'pinned', label: 'Pinned', list: projects.filter(isFirst) };
  const rest = projects.filter((project) => !isFirst(project));
  if (by === 'recent' || by === 'custom') {
    // Spreading false adds nothing, so the heading appears only beneath a pinned section.
    const label = pinned.list.length > 0 && { label: 'Projects' };
    return filled([pinned, { key: 'projects', ...label, list: rest }]);
  }
  // A Map keeps the order of insertion, so the groups stand in the order in which their first
  // projects come.
  const groups = new Map<string, ProjectSection>();
  for (const project of rest) {
    const group = dateGroup(by === 'edited' ? editedAt(project) : createdAt(project), now);
    const { list } = groups.get(group.key) ?? { list: [] };
    groups.set(group.key, { ...group, list: [...list, project] });
  }
  return filled([pinned, ...groups.values()]);
}

const filled = (sections: ProjectSection[]) => sections.filter(({ list }) => list.length > 0);

/** By the person's calendar, whose days are not all 24 hours long. */
export function dateGroup(time: Epoch, now: Epoch): { key: string; label: string } {
  const today = new Date(now);
  const [year, month, day] = [today.getFullYear(), today.getMonth(), today.getDate()];
  // Midnight by the local calendar. `Date` carries days below 1 into the month before, so day 0 of
  // March is the last of February.
  const startOf = (date: number) => new Date(year, month, date).getTime();
  // From newest to oldest, and the first match wins. A time in the future counts as today.
  if (time >= startOf(day)) return { key: 'today', label: 'Today' };
  if (time >= startOf(day - 1)) return { key: 'yesterday', label: 'Yesterday' };
  // `getDay` counts from Sunday as 0; this shift makes Monday 0 and Sunday 6. On Wednesday the
  // 15th, (3 + 6) % 7 is 2, and the week starts on the 13th.
  if (time >= startOf(day - ((today.getDay() + 6) % 7))) return { key: 'week', label: 'This week' };
  if (time >= startOf(1)) return { key: 'month', label: 'Earlier this month' };
  const then = new Date(time);
  const name = then.toLocaleDateString('en-GB', { month: 'long' });
  const isThisYear = then.getFullYear() === year;
  // The year keeps the same month of two years apart. Months count from 0, so May 2025 is
  // “m2025-4”.
  return {
    key: `m${then.getFullYear()}-${then.getMonth()}`,
    label: isThisYear ? name : `${name} ${then.getFullYear()}`,
  };
}
