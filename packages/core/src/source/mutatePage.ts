import { Refusal } from '@vantora/studio-contracts/refusal.ts';
import type { DocumentView } from '../contract/elements.ts';
import { tweenIn } from '../gsap/editFrames.ts';
import { applyGsapMutations, type GsapMutation } from '../gsap/mutations.ts';
import { editTimelineScript, ensurePathPlugin, ensureTimelineScript } from './timelineScript.ts';
import { parseComposition } from '../contract/parseComposition.ts';

const NEEDS_TIMELINE = new Set<GsapMutation['type']>(['add', 'add-with-keyframes', 'add-label']);

/**
 * One edit of a page's animations, with the timeline and the plugin that it needs. The page itself where nothing applies;
 * a refusal where the edit would lose what is written.
 */
export function mutatePage(html: string, mutations: readonly GsapMutation[], view?: DocumentView): string {
  const page = mutations.some(({ type }) => NEEDS_TIMELINE.has(type)) ? ensureTimelineScript(html) : html;
  const after = editTimelineScript(page, (script) => {
    const changed = applyGsapMutations(script, mutations, view ?? parseComposition(page));
    if (mutations.some((mutation) => wasNotConverted(changed, mutation)))
      throw new Refusal(
        'This animation takes no keyframes: some of its values are worked out as the film plays. Ask the agent to change it.',
      );
    return changed;
  });
  return after === page ? html : ensurePathPlugin(after);
}

/** An entrance that has got keyframes is a "to" tween. The end that a "from" leaves unwritten needs them as well. */
function wasNotConverted(after: string, mutation: GsapMutation): boolean {
  if (mutation.type !== 'convert-to-keyframes' && mutation.type !== 'update-keyframe') return false;
  const tween = tweenIn(after, mutation.animationId);
  if (!tween?.method.startsWith('from') || tween.keyframes) return false;
  if (mutation.type === 'convert-to-keyframes') return true;
  const hasValues = Object.keys(mutation.properties).length > 0; // an ease alone needs no end
  return tween.method === 'from' && mutation.percentage === 100 && hasValues;
}
