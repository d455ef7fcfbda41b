/** When each slide is shown, and whatever is wrong with the manifest. Never fails. */
import type { Hotspot, Slide, SlideshowManifest } from './slideshowManifest.ts';

/**
 * The scene's own window runs from `start` to `start + duration`.
 */
export interface SlideScene {
  id: string;
  start: number;
  duration: number;
}

/**
 * A slide with its window settled. `startTime` and `endTime` stay as the manifest gave them, so
 * read `start` and `end` instead.
 */
interface ResolvedSlide extends Slide {
  start: number;
  end: number;
  fragments: number[];
  hotspots: Hotspot[];
}

/**
 * Slides with faults stay in `resolved`; `errors` only tells of them.
 */
export interface ResolvedSlideshow {
  resolved: {
    slides: ResolvedSlide[];
    sequences: Record<string, { id: string; label: string; slides: ResolvedSlide[] }>;
  };
  errors: string[];
}

export function resolveSlideshow(manifest: SlideshowManifest, scenes: readonly SlideScene[]): ResolvedSlideshow {
  const errors: string[] = [];
  const byId = new Map(scenes.map((scene) => [scene.id, scene]));
  const resolve = (slide: Slide) => resolveSlide(slide, byId.get(slide.sceneId), errors);

  const sequences = new Map<string, ResolvedSlideshow['resolved']['sequences'][string]>();
  // A repeated id replaces the earlier slides, yet what was wrong with those has already been
  // added to `errors`.
  for (const { id, label, slides } of manifest.slideSequences ?? []) {
    if (sequences.has(id)) errors.push(`duplicate slideSequence id "${id}": only the last definition is kept`);
    sequences.set(id, { id, label, slides: slides.map(resolve) });
  }
  const slides = manifest.slides.map(resolve);

  // Runs once all sequences are known, so a hotspot may lead to one that is defined further down.
  for (const { hotspots } of [...slides, ...[...sequences.values()].flatMap((sequence) => sequence.slides)]) {
    for (const { id, target } of hotspots) {
      const sequence = sequences.get(target);
      if (!sequence) errors.push(`hotspot "${id}" targets unknown sequence "${target}"`);
      else if (sequence.slides.length === 0) errors.push(`hotspot "${id}" targets empty sequence "${target}"`);
    }
  }
  // Sorted as a copy, since the result keeps the manifest's order. Touching is allowed: 0 to 5 and
  // then 5 to 8 passes, while 4 to 8 after 0 to 5 is told.
  const inOrder = slides.toSorted((a, b) => a.start - b.start);
  for (const [index, slide] of inOrder.entries()) {
    const before = inOrder[index - 1];
    if (before && slide.start < before.end)
      errors.push(`main-line slides "${before.sceneId}" and "${slide.sceneId}" overlap`);
  }
  return { resolved: { slides, sequences: Object.fromEntries(sequences) }, errors };
}

function resolveSlide(slide: Slide, scene: SlideScene | undefined, errors: string[]): ResolvedSlide {
  const { sceneId, startTime, endTime } = slide;
  const { start, end } = windowOf(slide, scene, errors);
  if (startTime !== undefined && endTime !== undefined && end <= start)
    errors.push(`slide "${sceneId}" has endTime (${end}) <= startTime (${start})`);
  // `new Set(undefined)` is empty, so a slide without fragments gets an empty list; [3, 1, 3]
  // becomes [1, 3].
  const fragments = [...new Set(slide.fragments)].toSorted((a, b) => a - b);
  for (const time of fragments) {
    // Both edges count as inside. A fragment outside is told but kept.
    if (time < start || time > end)
      errors.push(`slide "${sceneId}" has a fragment (${time}) outside ${start} to ${end}`);
  }
  return { ...slide, start, end, fragments, hotspots: slide.hotspots ?? [] };
}

/**
 * The slide's own times come first, and with both of them no scene is needed. Otherwise the scene
 * fills the gap: one from 4 lasting 3, with `startTime` 5, gives 5 to 7.
 */
function windowOf({ sceneId, startTime, endTime }: Slide, scene: SlideScene | undefined, errors: string[]) {
  if (startTime !== undefined && endTime !== undefined) return { start: startTime, end: endTime };
  if (scene) return { start: startTime ?? scene.start, end: endTime ?? scene.start + scene.duration };
  const given = startTime ?? endTime;
  const missing = startTime === undefined ? 'startTime' : 'endTime';
  errors.push(
    given === undefined
      ? `slide references unresolved sceneId "${sceneId}"`
      : `slide "${sceneId}" has no ${missing}, and no scene to take it from`,
  );
  // Without a scene the window has no length: it lies at the one time given, or at 0.
  return { start: given ?? 0, end: given ?? 0 };
}
