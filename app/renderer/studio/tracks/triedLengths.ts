import type { Seconds } from '@vantora/studio-contracts/units.ts';
import { create } from 'zustand';

/** How long clips would be at the speed in the hand, by their keys; nothing of it is written. */
export const useTriedLengths = create<{ lengths: ReadonlyMap<string, Seconds> }>(() => ({ lengths: new Map() }));
