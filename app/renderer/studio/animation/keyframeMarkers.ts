import { KEYFRAME_TOLERANCE, type TweenValues } from '@vantora/core/gsap/types.ts';
import type { TimelineElement } from '@vantora/studio-contracts/timeline/timelineElement.ts';
import type { LayerAnimation } from './layerAnimations.ts';

/** One sign on a clip: the keyframes of all its animations that fall on one moment. */
export interface KeyframeMarker {
  /** Where it stands in the clip's own time. */
  percentage: number;
  properties: TweenValues;
  /** What a drag or an ease is written to; the first is the one that the marker speaks of. */
  places: { animationId: string; percentage: number; ease?: string }[];
}

type Window = Pick<TimelineElement, 'start' | 'duration' | 'parentCompositionStart'>;

export function keyframeMarkers(animations: readonly LayerAnimation[], clip: Window): KeyframeMarker[] {
  const markers: KeyframeMarker[] = [];
  const start = clip.start - (clip.parentCompositionStart ?? 0);
  for (const { id: animationId, keyframes } of animations.filter((one) => one.start !== null && one.duration > 0)) {
    for (const { time, percentage: inTween, properties, ease } of keyframes) {
      const percentage = ((time - start) / clip.duration) * 100;
      const place = { animationId, percentage: inTween, ...(ease && { ease }) };
      const there = markerAt(markers, percentage);
      if (there)
        Object.assign(there, { properties: { ...there.properties, ...properties }, places: [...there.places, place] });
      else markers.push({ percentage, properties, places: [place] });
    }
  }
  return markers.toSorted((one, other) => one.percentage - other.percentage);
}

export const markerAt = (markers: readonly KeyframeMarker[], percentage: number): KeyframeMarker | undefined =>
  markers.find((marker) => Math.abs(marker.percentage - percentage) < KEYFRAME_TOLERANCE);
