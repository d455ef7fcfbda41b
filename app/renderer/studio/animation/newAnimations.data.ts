import type { GsapMutation } from '@vantora/core/gsap/mutations.ts';
import type { Point } from '@vantora/studio-contracts/units.ts';

type Spec = Omit<Extract<GsapMutation, { type: 'add' }>, 'type' | 'targetSelector' | 'position'>;

export type NewAnimation = 'from' | 'to' | 'fromTo' | 'set';

/** What an animation does that a person has just added, until it is changed; given where its layer is. */
export const newAnimations: Record<NewAnimation, (place: Point) => Spec & { label: string }> = {
  from: ({ y }) => ({
    label: 'Bring in',
    method: 'from',
    duration: 0.6,
    ease: 'power2.out',
    properties: { y: y + 40, opacity: 0 },
  }),
  to: () => ({ label: 'Take out', method: 'to', duration: 0.5, ease: 'power1.in', properties: { opacity: 0 } }),
  fromTo: ({ x, y }) => ({
    label: 'Animate',
    method: 'fromTo',
    duration: 1,
    ease: 'power1.inOut',
    fromProperties: { x, y },
    properties: { x: x + 100, y },
  }),
  set: ({ x, y }) => ({ label: 'Place', method: 'set', properties: { x, y } }),
};
