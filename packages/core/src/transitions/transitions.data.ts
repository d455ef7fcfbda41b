/** How one clip can give way to the next, by the name that a film is written with. */
export const TRANSITIONS = {
  'cross-fade': 'Cross fade',
  wipe: 'Wipe',
  push: 'Push',
  'through-white': 'Through white',
  'through-black': 'Through black',
  'lamp-sweep': 'Lamp sweep',
  blur: 'Blur',
  iris: 'Iris',
  slats: 'Slats',
} as const;

export type TransitionName = keyof typeof TRANSITIONS;

export const isTransitionName = (name: string | null | undefined): name is TransitionName =>
  name !== null && name !== undefined && Object.hasOwn(TRANSITIONS, name);
