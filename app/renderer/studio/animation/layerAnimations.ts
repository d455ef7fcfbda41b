import { gsapTweenProps } from '@vantora/core/gsap/tweenValues.ts';
import {
  DEFAULT_KEYFRAME_EASE,
  DEFAULT_TWEEN_EASE,
  DEFAULT_TWEEN_SECONDS,
  type ArcPath,
  type GsapKeyframe,
  type TweenMethod,
} from '@vantora/core/gsap/types.ts';
import type { PatchTarget } from '@vantora/studio-contracts/edits/patchTarget.ts';
import { roundForSource } from '@vantora/studio-contracts/roundForSource.ts';
import type { Seconds } from '@vantora/studio-contracts/units.ts';
import { REFUSALS } from './handEditRules.data.ts';
import { readLayerTweens, valuesNamedBy, type LayerTween } from './layerTweens.ts';
import { readRunEase } from './runEase.ts';
import { whyFixed } from './scriptedLayer.ts';

interface AnimationKeyframe extends GsapKeyframe {
  /** On the clock of the file that the animation is written in. */
  time: Seconds;
}

/** One animation of a layer, as lanes and inspectors show it. */
export interface LayerAnimation {
  id: string;
  method: TweenMethod;
  /** Null where the script alone knows. */
  start: Seconds | null;
  duration: Seconds;
  ease?: string;
  /** How it comes to each keyframe that says nothing of its own. */
  usualEase: string;
  /** What it changes: `x`, `opacity` … */
  values: string[];
  /** A plain tween shows its two ends; the first edit between them makes them real. */
  keyframes: AnimationKeyframe[];
  isKeyframed: boolean;
  path?: ArcPath;
  /** Why its keyframes stay as they are, to follow the layer's name; null where they can be changed. */
  fixed: string | null;
  /** A loop or a helper of the script makes it; written out, it can be changed. */
  isGenerated: boolean;
}

/** What moves an element, in the order of the script. */
export function readLayerAnimations(html: string, of: PatchTarget): LayerAnimation[] {
  return readLayerTweens(html, of).map(describeTween);
}

export function describeTween(tween: LayerTween): LayerAnimation {
  const { id, method, ease, arcPath, keyframes, resolvedStart } = tween;
  const values = [...valuesNamedBy(tween)];
  const duration = method === 'set' ? 0 : (tween.duration ?? DEFAULT_TWEEN_SECONDS);
  const run = readRunEase(keyframes && !keyframes.fromMotionPath ? (keyframes.ease ?? ease) : undefined);
  const start = resolvedStart ?? null;
  const reason = whyFixed(tween);
  return {
    id,
    method,
    start,
    duration,
    ...(ease !== undefined && { ease }),
    usualEase: usualEaseOf(tween),
    values,
    keyframes: (keyframes?.keyframes ?? endsOf(tween)).map((frame) => ({
      ...frame,
      time: roundForSource((start ?? 0) + run.time(frame.percentage / 100) * duration),
    })),
    isKeyframed: keyframes !== undefined,
    ...(arcPath && { path: arcPath }),
    fixed: reason && REFUSALS[reason][1],
    isGenerated: reason === 'unroll-required',
  };
}

/** Where nothing is written, the library has an ease of its own for each form. */
function usualEaseOf({ arcPath, ease, keyframes }: LayerTween): string {
  if (!keyframes || arcPath) return ease ?? DEFAULT_TWEEN_EASE;
  return keyframes.easeEach ?? (keyframes.format === 'object-array' ? 'none' : DEFAULT_KEYFRAME_EASE);
}

function endsOf(tween: LayerTween): GsapKeyframe[] {
  const { from, to } = gsapTweenProps(tween);
  if (tween.method === 'set') return [{ percentage: 0, properties: to }];
  return [
    { percentage: 0, properties: from },
    { percentage: 100, properties: to },
  ];
}

/** Half a frame of most films. */
const NEAR: Seconds = 0.017;
export const isAtMoment = (time: Seconds, moment: Seconds): boolean => Math.abs(time - moment) <= NEAR;
