/*
 * Holds the motion choice in a store seeded from localStorage as the module loads; the setter
 * writes both, so components using the hook follow at once.
 */
import { useReducedMotion } from '@vantora/kit/surfaces/useReducedMotion.ts';
import { create } from 'zustand';

/** Videos of the page play by themselves, only under the pointer, or stand still. */
export type MotionPreference = 'full' | 'light' | 'still';

const place = 'vna-motion';
const stored = localStorage.getItem(place);

/**
 * Anything but 'light' or 'still', null included, starts as 'full'.
 */
const useMotion = create<{ preference: MotionPreference }>(() => ({
  preference: stored === 'light' || stored === 'still' ? stored : 'full',
}));

export function useMotionPreference(): MotionPreference {
  const preference = useMotion((motion) => motion.preference);
  // Outranks the choice without overwriting it: a kept 'full' returns once this turns false.
  return useReducedMotion() ? 'still' : preference;
}

export function setMotionPreference(preference: MotionPreference): void {
  localStorage.setItem(place, preference);
  useMotion.setState({ preference });
}

/**
 * Asks the system alone, at the moment of the call: a chosen 'still' does not make it true.
 */
export function reducedMotion(): boolean {
  return matchMedia('(prefers-reduced-motion: reduce)').matches;
}
