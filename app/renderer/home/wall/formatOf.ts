import type { RecentProject } from '@vantora/studio-contracts/projects/recentProject.ts';

export const formats = [
  { key: 'wide', label: 'Wide', icon: 'wide' },
  { key: 'tall', label: 'Tall', icon: 'tall' },
  { key: 'square', label: 'Square', icon: 'square' },
] as const;

/** The shape of a project's picture; undefined until its film has been read. */
export function formatOf({ compositionHeight: height, compositionWidth: width }: RecentProject) {
  if (!width || !height) return undefined;
  return formats[width > height ? 0 : width < height ? 1 : 2];
}
