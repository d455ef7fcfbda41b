/*
 * Filters projects by title alike for the lists and the counts on the tabs.
 */
import type { CloudProject, CloudWorkspace } from '@vantora/studio-contracts/sync/cloudProjects.ts';

/** Where the projects lie that a list shows. */
export type Place = 'all' | 'here' | 'cloud' | 'shared';

/**
 * A blank query matches every title; case is ignored.
 */
export const matches = (title: string, query: string): boolean =>
  title.toLowerCase().includes(query.trim().toLowerCase());

export const found = ({ projects }: CloudWorkspace, query: string): CloudProject[] =>
  projects.filter(({ title }) => matches(title, query));
