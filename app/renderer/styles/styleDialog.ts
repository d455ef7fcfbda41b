import type { RecentProject } from '@vantora/studio-contracts/projects/recentProject.ts';
import { create } from 'zustand';

/** The film whose style the person wants to save. */
export const useStyleDialog = create<{ project: RecentProject | null }>(() => ({ project: null }));
