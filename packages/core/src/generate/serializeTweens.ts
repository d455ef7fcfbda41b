/** Tweens as a script of their own, for pages that are generated. Authored scripts are only ever patched. */
import { RAW_PREFIX, type GsapAnimation } from '../gsap/types.ts';
import { keyframesText, motionPathText, tweenStatementText } from '../gsap/writtenForms.ts';

/**
 * Also joins the lines of a preamble that is handed over as one string, since only the first of
 * those is indented here.
 */
export const INDENT = '    ';

interface ScriptFrame {
  /**
   * Replaces the line that declares the timeline, so it has to declare that variable itself.
   */
  preamble?: string;
  postamble?: string;
  /** For pages without the runtime, which does this itself. */
  includeMediaSync?: boolean;
  /**
   * Added only when a clip is moved to its time. Above 0.1 the clip would count as off again right
   * after the move.
   */
  mediaElementLeadSeconds?: number;
}

export function serializeGsapAnimations(
  tweens: readonly GsapAnimation[],
  timeline = 'tl',
  frame: ScriptFrame = {},
): string {
  // Positions that are not numbers and have no resolved start go last, in the order they were
  // given.
  const startOf = ({ resolvedStart, position }: GsapAnimation) =>
    resolvedStart ?? (typeof position === 'number' ? position : Number.MAX_VALUE);
  const lines = [
    frame.preamble ?? `const ${timeline} = gsap.timeline({ paused: true });`,
    ...tweens.toSorted((a, b) => startOf(a) - startOf(b)).map((tween) => statementOf(tween, timeline)),
    ...(frame.includeMediaSync ? mediaSync(timeline, frame.mediaElementLeadSeconds ?? 0) : []),
    ...(frame.postamble ? [frame.postamble] : []),
  ];
  return `\n${lines.map((line) => INDENT + line).join('\n')}\n  `;
}

function statementOf(tween: GsapAnimation, timeline: string): string {
  const { keyframes, arcPath } = tween;
  // A copy, as keyframes and path are added below and the caller's tween must stay as it is.
  const properties = { ...tween.properties };
  // Keyframes that came from a motion path are not written as such; their points go into the path
  // below.
  if (keyframes && !keyframes.fromMotionPath) {
    properties.keyframes = RAW_PREFIX + keyframesText(keyframes.keyframes, keyframes.easeEach);
  }
  if (arcPath?.enabled) {
    // Keyframes without a numeric x and y are no points of the path and are left out.
    const waypoints = (keyframes?.keyframes ?? []).flatMap(({ properties: { x, y } }) =>
      typeof x === 'number' && typeof y === 'number' ? [{ x, y }] : [],
    );
    properties.motionPath = RAW_PREFIX + motionPathText({ ...arcPath, waypoints });
  }
  return tweenStatementText(timeline, { ...tween, properties }, false);
}

/**
 * Split into lines so that each gets its indent. A clip's own time is its offset plus the film
 * time since its start, times its rate: start 2, offset 5 and rate 2 give 5 + (3 - 2) * 2 = 7 at
 * second 3.
 */
const mediaSync = (timeline: string, leadSeconds: number) =>
  `${timeline}.eventCallback("onUpdate", function () {
  const time = ${timeline}.time();
  document.querySelectorAll("video[data-start], audio[data-start]").forEach(function (media) {
    const { start: written, end, playbackStart, mediaStart, playbackRate } = media.dataset;
    const start = parseFloat(written) || 0;
    const rate = parseFloat(playbackRate) > 0 ? parseFloat(playbackRate) : 1;
    const mediaTime = (parseFloat(playbackStart ?? mediaStart) || 0) + (time - start) * rate;
    if (time >= start && time < (parseFloat(end) || Infinity)) {
      if (Math.abs(media.currentTime - mediaTime) > 0.1) media.currentTime = mediaTime + ${leadSeconds};
      media.playbackRate = rate;
      if (media.paused && !${timeline}.paused()) media.play().catch(function () {});
    } else if (!media.paused) media.pause();
  });
});`.split('\n');
