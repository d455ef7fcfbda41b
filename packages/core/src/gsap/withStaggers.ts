import type { DocumentView } from '../contract/elements.ts';
import { methodStart, readScript } from './locateTweens.ts';
import { readLabels, resolveStarts } from './positions.ts';
import { elementsFoundBy } from './targetMatcher.ts';
import { DEFAULT_TWEEN_SECONDS, type GsapAnimation, type GsapWriteParse } from './types.ts';

/**
 * A tween that staggers lasts the longer, the more elements it finds, so that only the page tells when those begin that
 * follow it. Answers them with their starts; what scripts add to the page is not known here.
 */
export function withStaggers(script: string, parse: GsapWriteParse, page?: DocumentView): GsapWriteParse {
  const read = page && parse.located.some(({ animation }) => staggerOf(animation)) ? readScript(script) : null;
  if (!read) return parse;
  const found = elementsFoundBy(page);
  const located = parse.located.map((tween) => {
    const animation = { ...tween.animation, resolvedStart: undefined };
    const seconds = staggerSeconds(animation, found(animation.targetSelector).length);
    if (seconds !== null) {
      animation.duration = (animation.duration ?? DEFAULT_TWEEN_SECONDS) + seconds;
      delete (animation.extras = { ...animation.extras }).stagger;
    }
    return { ...tween, animation: animation as GsapAnimation };
  });
  const inOrder = located.map(({ animation, call }) => ({ animation, at: methodStart(call) }));
  resolveStarts(
    inOrder.toSorted((one, other) => one.at - other.at),
    readLabels(read),
  );
  return { ...parse, located };
}

const staggerOf = ({ extras }: Pick<GsapAnimation, 'extras'>) => extras?.stagger;

/** How much later the last one begins than the first; null where that cannot be told. */
function staggerSeconds(
  { extras, inspectionTiming }: Pick<GsapAnimation, 'extras' | 'inspectionTiming'>,
  count: number,
) {
  const stagger = inspectionTiming?.stagger;
  const isEven = !/\b(?:from|ease)\b(?!\s*:\s*["'](?:start|end)["'])/.test(String(staggerOf({ extras })));
  if (!staggerOf({ extras }) || !stagger || !isEven || count === 0 || inspectionTiming.repeat !== 0) return null;
  if ('amount' in stagger) return count > 1 ? stagger.amount : 0;
  return stagger.each * (count - 1);
}
