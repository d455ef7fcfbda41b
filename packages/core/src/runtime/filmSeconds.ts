/*
 * Gathers what the page can tell about a film's length and leaves the choice to
 * chooseCompositionDuration: the root's own attribute, its registered timeline, and what the media
 * and nested compositions yield.
 */
import { COMPOSITION_ATTRIBUTES as names } from '../contract/names.ts';
import { parseNumeric } from '../contract/startExpression.ts';
import {
  chooseCompositionDuration,
  derivedDuration,
  mediaFloor,
  subCompositionFloor,
} from '../timing/compositionDuration.ts';
import { lengthOfTimeline } from '../timing/startTimeResolver.ts';
import type { Stage } from './stage.ts';
import type { TimelineRegistry } from './timelines.ts';

/** The length of the film in the running page; 0 while nothing tells it. */
export function filmSeconds(stage: Stage, registry: TimelineRegistry): number {
  const root = stage.root();
  if (!root) return 0;
  const page = root.ownerDocument;
  const resolver = stage.resolver();
  return chooseCompositionDuration({
    declared: parseNumeric(root.getAttribute(names.duration)),
    // From here on the sources are functions, so their work is done only if the chooser calls
    // them.
    timeline: () => lengthOfTimeline(registry[root.getAttribute(names.compositionId) ?? '']),
    floors: () => [mediaFloor(page, resolver), subCompositionFloor(page, root, resolver)],
    derived: () => derivedDuration(page, root, resolver).seconds,
  }).seconds;
}
