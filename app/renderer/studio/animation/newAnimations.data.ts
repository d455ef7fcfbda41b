import type { GsapMutation } from '@vantora/core/gsap/mutations.ts';

type Spec = Omit<Extract<GsapMutation, { type: 'add' }>, 'type' | 'targetSelector' | 'position'>;

export type NewAnimation = 'from' | 'to' | 'fromTo' | 'set';

/** What an animation does that a person has just added, until it is changed. */
export const newAnimations: Record<NewAnimation, Spec & { label: string }> = {
  from: { label: 'Bring in', method: 'from', duration: 0.6, ease: 'power2.out', properties: { y: 40, opacity: 0 } },
  to: { label: 'Take out', method: 'to', duration: 0.5, ease: 'power1.in', properties: { opacity: 0 } },
  fromTo: {
    label: 'Animate',
    method: 'fromTo',
    duration: 1,
    ease: 'power1.inOut',
    fromProperties: { x: 0, y: 0 },
    properties: { x: 100, y: 0 },
  },
  set: { label: 'Place', method: 'set', properties: { x: 0, y: 0 } },
};
