import { COMPOSITION_ATTRIBUTES as names } from '../contract/names.ts';
import { parseNumeric } from '../contract/startExpression.ts';
import { readClipTiming } from '../timing/clipTiming.ts';
import { isTransitionName, type TransitionName } from './transitions.data.ts';
import { meets, transitionSeconds } from './transitionTimes.ts';

/** Seconds of the film. */
interface Shown {
  element: Element;
  start: number;
  end: number;
}

/** Begins where the first clip ends, and lies on the second: so neither a picture nor a sound has to begin earlier. */
export interface Transition {
  name: TransitionName;
  outgoing: Shown;
  incoming: Shown;
  start: number;
  end: number;
}

/** The transitions that are written on clips. One whose clip follows no other of its track is none, until it does again. */
export function findTransitions(shown: readonly Shown[]): Transition[] {
  return shown.flatMap((incoming) => {
    const name = incoming.element.getAttribute(names.transition);
    if (!isTransitionName(name)) return [];
    const outgoing = shown.find(
      (other) => meets(other.end, incoming.start) && isBeside(other.element, incoming.element),
    );
    if (!outgoing) return [];
    const wanted = parseNumeric(incoming.element.getAttribute(names.transitionSeconds));
    const seconds = transitionSeconds(wanted, outgoing.end - outgoing.start, incoming.end - incoming.start);
    return [{ name, outgoing, incoming, start: incoming.start, end: incoming.start + seconds }];
  });
}

/** When a thing that ends at `end` is last seen: what leaves in a transition stays, with all in it, until that is over. */
export function seenUntil(transitions: readonly Transition[], element: Element, end: number): number {
  const leaving = transitions.find(({ outgoing }) => outgoing.element.contains(element) && meets(end, outgoing.end));
  return leaving?.end ?? end;
}

function isBeside(one: Element, other: Element): boolean {
  const around = (element: Element) => element.parentElement?.closest(`[${names.compositionId}]`);
  return (
    one !== other &&
    one.localName !== 'audio' &&
    around(one) === around(other) &&
    readClipTiming(one).trackIndex === readClipTiming(other).trackIndex
  );
}
