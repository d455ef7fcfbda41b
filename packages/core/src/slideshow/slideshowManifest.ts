/** The slides of a composition that is shown as a slideshow: JSON in a script element of its page. */

const SLIDESHOW_TYPE = 'application/vantora-slideshow+json';

/** Every such element, with its text as the first group. */
const slideshowIslandPattern =
  /<script\b[^>]*\btype\s*=\s*["']?application\/vantora-slideshow\+json["']?[^>]*>([^]*?)<\/script\s*>/gi;

export interface Hotspot {
  id: string;
  /** The sequence that it leads to. */
  target: string;
}

export interface Slide {
  sceneId: string;
  /** Seconds; what is missing comes from the scene. */
  startTime?: number;
  endTime?: number;
  /** Moments at which the slide waits. */
  fragments?: number[];
  hotspots?: Hotspot[];
  notes?: string;
}

interface SlideSequence {
  id: string;
  label: string;
  slides: Slide[];
}

export interface SlideshowManifest {
  slides: Slide[];
  slideSequences?: SlideSequence[];
}

export function buildSlideshowIsland(manifest: SlideshowManifest): string {
  const json = JSON.stringify(manifest, null, 2).replaceAll('<', String.raw`\u003c`);
  return `<script type="${SLIDESHOW_TYPE}">\n${json}\n</script>`;
}

/** The page with these slides in place of those that it had. */
export function writeSlideshow(html: string, manifest: SlideshowManifest): string {
  const island = buildSlideshowIsland(manifest);
  try {
    parseSlideshowManifest(island);
  } catch (failure) {
    const { message } = failure as Error;
    throw new Error(`refusing to persist invalid slideshow manifest: ${message}`, { cause: failure });
  }
  // With its line, or each save would leave an empty one.
  const rest = html.replaceAll(new RegExp(`${slideshowIslandPattern.source}\\n?`, 'gi'), '');
  const end = [...rest.matchAll(/<\/body\s*>/gi)].at(-1)?.index;
  if (end === undefined) return `${rest}${rest.endsWith('\n') ? '' : '\n'}${island}`;
  return `${rest.slice(0, end)}${island}\n${rest.slice(end)}`;
}

/**
 * Reads a page, such an element, or its JSON. Null where there is none; fails with a sentence where it cannot be used.
 * Members of other programs stay in it.
 */
export function parseSlideshowManifest(text: string): SlideshowManifest | null {
  const json = text.trim().startsWith('{') ? text : [...text.matchAll(slideshowIslandPattern)].at(-1)?.[1];
  if (json === undefined || json.trim() === '') return null;
  let manifest: unknown;
  try {
    manifest = JSON.parse(json);
  } catch (failure) {
    throw new Error(`The slideshow manifest is not valid JSON: ${(failure as Error).message}`, { cause: failure });
  }
  const wrong = whatIsWrong(manifest);
  if (wrong) throw new Error(`The slideshow manifest cannot be used: ${wrong}.`);
  return manifest as SlideshowManifest;
}

function whatIsWrong(manifest: unknown): string | null {
  if (!isRecord(manifest)) return 'it is not an object';
  const { slides, slideSequences = [] } = manifest;
  if (!Array.isArray(slideSequences)) return 'slideSequences is not a list';
  for (const [index, sequence] of slideSequences.entries()) {
    const isNamed = isRecord(sequence) && typeof sequence.id === 'string' && typeof sequence.label === 'string';
    if (!isNamed) return `slideSequences[${index}] has no id and label`;
  }
  const lists: [string, unknown][] = [
    ['slides', slides],
    ...slideSequences.map((sequence, index): [string, unknown] => [
      `slideSequences[${index}].slides`,
      (sequence as Record<string, unknown>).slides,
    ]),
  ];
  for (const [path, list] of lists) {
    if (!Array.isArray(list)) return `${path} is not a list`;
    const index = list.findIndex((slide) => !isSlide(slide));
    if (index !== -1) return `${path}[${index}] is not a slide`;
  }
  return null;
}

function isSlide(value: unknown): value is Slide {
  if (!isRecord(value) || typeof value.sceneId !== 'string') return false;
  const { startTime, endTime, fragments, hotspots, notes } = value;
  return (
    [startTime, endTime].every((time) => time === undefined || Number.isFinite(time)) &&
    (fragments === undefined || (Array.isArray(fragments) && fragments.every(Number.isFinite))) &&
    (hotspots === undefined || (Array.isArray(hotspots) && hotspots.every(isHotspot))) &&
    (notes === undefined || typeof notes === 'string')
  );
}

function isHotspot(value: unknown): value is Hotspot {
  return isRecord(value) && typeof value.id === 'string' && typeof value.target === 'string';
}

function isRecord(value: unknown): value is Record<string, unknown> {
  return typeof value === 'object' && value !== null && !Array.isArray(value);
}
