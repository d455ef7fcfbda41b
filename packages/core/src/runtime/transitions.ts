import type { Transition } from '../transitions/findTransitions.ts';
import { playTransition } from '../transitions/playTransition.ts';

interface Played {
  key: string;
  animations: Animation[];
}

/**
 * Lets one clip give way to the next. Each transition is made of animations of the page, which the runtime puts to the
 * film's moment like all others; no style is written, so whoever reads or edits the clips finds them as their file has them.
 */
export function createTransitions() {
  let played = new Map<Element, Played>();

  return {
    resolve(transitions: readonly Transition[]) {
      const next = new Map<Element, Played>();
      for (const transition of transitions) {
        const { name, incoming, outgoing, start, end } = transition;
        const isInFront = liesInFront(incoming.element, outgoing.element);
        const key = [name, isInFront, start, end, outgoing.start].join(' ');
        const before = played.get(incoming.element);
        const isSame = before?.key === key && before.animations.every(({ effect }) => targetsOne(effect, transition));
        next.set(incoming.element, isSame ? before : { key, animations: playTransition(transition, isInFront) });
      }
      for (const [element, one] of played)
        if (next.get(element) !== one) for (const animation of one.animations) animation.cancel();
      played = next;
    },
  };
}

const targetsOne = (effect: AnimationEffect | null, { incoming, outgoing }: Transition) =>
  [incoming.element, outgoing.element].includes((effect as KeyframeEffect).target!);

function liesInFront(one: Element, other: Element): boolean {
  const [level, otherLevel] = [one, other].map((element) => Number(getComputedStyle(element).zIndex) || 0);
  if (level !== otherLevel) return level! > otherLevel!;
  return (one.compareDocumentPosition(other) & Node.DOCUMENT_POSITION_PRECEDING) !== 0;
}
