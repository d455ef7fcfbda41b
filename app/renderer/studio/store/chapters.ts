import type { Seconds } from '@vantora/studio-contracts/units.ts';
import { create } from 'zustand';

/** Where the film turns to something else, in its order; told by whoever knows its notes. */
export const useChapters = create<{ times: readonly Seconds[] }>(() => ({ times: [] }));
