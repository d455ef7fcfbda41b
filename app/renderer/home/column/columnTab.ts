import { create } from 'zustand';

export type ColumnTab = 'projects' | 'inspiration';

/** Which list of films stands beside the prompt. */
export const useColumn = create<{ tab: ColumnTab }>(() => ({ tab: 'projects' }));
