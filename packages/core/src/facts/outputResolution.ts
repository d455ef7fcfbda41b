/** The sizes that a film can be rendered at. */

export const CANVAS_DIMENSIONS = {
  landscape: { width: 1920, height: 1080 },
  portrait: { width: 1080, height: 1920 },
  square: { width: 1080, height: 1080 },
  'landscape-4k': { width: 3840, height: 2160 },
  'portrait-4k': { width: 2160, height: 3840 },
  'square-4k': { width: 2160, height: 2160 },
} as const;

export type CanvasResolution = keyof typeof CANVAS_DIMENSIONS;

/**
 * The order of the table matters: within each shape the smaller preset stands before its 4k one,
 * and `suggestMatchingPreset` relies on that when it takes the first or the last match.
 */
export const VALID_CANVAS_RESOLUTIONS = Object.keys(CANVAS_DIMENSIONS) as CanvasResolution[];

/** Sizes that say nothing of the shape, each with the ending of its presets. */
const ALIASES = { '1080p': '', hd: '', '4k': '-4k', uhd: '-4k' } as const;

export type ResolutionWord = CanvasResolution | keyof typeof ALIASES;
/**
 * Every word that `presetNamed` accepts: the presets themselves, then the words that leave the
 * shape open.
 */
export const RESOLUTION_WORDS = [...VALID_CANVAS_RESOLUTIONS, ...Object.keys(ALIASES)] as ResolutionWord[];

/** The preset that a word of the command line means for a film: "4k" is "portrait-4k" for an upright one. */
export function presetNamed(word: ResolutionWord, film: { width: number; height: number }): CanvasResolution {
  if (!Object.hasOwn(ALIASES, word)) return word as CanvasResolution;
  // Each of the three shapes has a preset under its bare name and one ending in "-4k", so the
  // joined name is always a key of the table. For 1080 × 1920, "hd" gives "portrait" and "4k"
  // gives "portrait-4k".
  return `${orientationOf(film.width, film.height)}${ALIASES[word as keyof typeof ALIASES]}`;
}

/**
 * The largest difference between two width-to-height ratios that still counts as the same shape.
 * 1366 × 768 (1.779) matches 1920 × 1080 (1.778), while 1920 × 1200 (1.6) does not.
 */
const ASPECT_TOLERANCE = 0.01;

export interface FilmSize {
  compositionWidth: number;
  compositionHeight: number;
}

/**
 * Only a mismatch of shape carries a suggestion, and that is null where no preset suits the film.
 */
export type OutputCheck =
  | { ok: true }
  | { ok: false; kind: 'hdr-incompatible' | 'non-integer-scale'; message: string }
  | { ok: false; kind: 'aspect-mismatch'; message: string; suggestedResolution: CanvasResolution | null };

/**
 * The tests run in a fixed order, and the first that fails gives the answer: HDR, then shape, then
 * scale. Without a preset there is nothing to check, so an HDR request alone passes.
 */
export function checkOutputResolutionCompatibility(
  request: FilmSize & { outputResolution?: CanvasResolution; hdrRequested?: boolean },
): OutputCheck {
  const { compositionWidth: width, compositionHeight: height, outputResolution: preset, hdrRequested } = request;
  if (preset === undefined) return { ok: true };
  if (hdrRequested) {
    const message =
      "outputResolution cannot be combined with hdrMode='force-hdr'. HDR rendering composites at composition dimensions " +
      'and does not yet support supersampling. Pick one or render in two passes.';
    return { ok: false, kind: 'hdr-incompatible', message };
  }
  const size = CANVAS_DIMENSIONS[preset];
  if (Math.abs(size.width / size.height - width / height) > ASPECT_TOLERANCE) {
    const suggestedResolution = suggestMatchingPreset(width, height);
    const advice = suggestedResolution
      ? `The composition is ${orientationOf(width, height)}, so use --resolution ${suggestedResolution} instead.`
      : "Pick a preset whose orientation matches, or omit --resolution to render at the composition's native dimensions.";
    const message = `outputResolution ${preset} (${size.width}×${size.height}) does not match the aspect ratio of the composition (${width}×${height}). ${advice}`;
    return { ok: false, kind: 'aspect-mismatch', message, suggestedResolution };
  }
  // The shapes are known to agree by now, so the widths alone give the scale.
  const scale = size.width / width;
  // Only enlarging by a fraction is refused. A 3840 wide film at "landscape" has a scale of 0.5
  // and passes, whereas `outputResolutionForSize` turns smaller sizes away itself.
  if (scale < 1 || Number.isInteger(scale)) return { ok: true };
  const message =
    `outputResolution ${preset} requires a non-integer device scale factor (${scale}×) to upsample from ` +
    `${width}×${height}. Pick a preset that's an integer multiple, or rescale the composition.`;
  return { ok: false, kind: 'non-integer-scale', message };
}

/** The preset for a size that was asked for; none where it is the film's own. */
export function outputResolutionForSize(
  request: FilmSize & { width: number; height: number },
): { ok: true; outputResolution?: CanvasResolution } | { ok: false; message: string } {
  const { compositionWidth: ownWidth, compositionHeight: ownHeight, width, height } = request;
  // The film's own size needs no preset, so `outputResolution` is left out, even where a preset
  // has that very size.
  if (width === ownWidth && height === ownHeight) return { ok: true };
  const own = `${ownWidth}×${ownHeight}`;
  if (width < ownWidth || height < ownHeight) {
    const message = `${width}×${height} is smaller than the composition (${own}). Use the composition's size, or a whole-number multiple of it.`;
    return { ok: false, message };
  }
  const preset = VALID_CANVAS_RESOLUTIONS.find((name) => {
    const size = CANVAS_DIMENSIONS[name];
    return size.width === width && size.height === height;
  });
  const scale = width / ownWidth;
  const fits = preset && checkOutputResolutionCompatibility({ ...request, outputResolution: preset }).ok;
  // The height is compared exactly because the shape check leaves some room. A film of 1920 × 1084
  // passes that check for 3840 × 2160, but twice its height is 2168, so the size is refused.
  if (preset && fits && Number.isInteger(scale) && height === ownHeight * scale)
    return { ok: true, outputResolution: preset };

  const sizes = Object.values(CANVAS_DIMENSIONS).map((size) => `${size.width}×${size.height}`);
  const message =
    `${width}×${height} is not a whole-number multiple of the composition (${own}) at a supported size. Use ${own}, or a ` +
    `multiple such as ${2 * ownWidth}×${2 * ownHeight} when that is a preset size (${sizes.join(', ')}).`;
  return { ok: false, message };
}

/** The smallest preset of the film's own shape that is a whole multiple of it, else the largest that is smaller. */
function suggestMatchingPreset(width: number, height: number): CanvasResolution | null {
  const own = VALID_CANVAS_RESOLUTIONS.filter((name) => {
    const size = CANVAS_DIMENSIONS[name];
    return Math.abs(size.width / size.height - width / height) <= ASPECT_TOLERANCE;
  });
  const widthOf = (name: CanvasResolution) => CANVAS_DIMENSIONS[name].width;
  // A remainder of 0 means a whole multiple. A width of 1280 skips 1920 (remainder 640) and takes
  // 3840. A width of 2560 divides neither, so the largest narrower preset, 1920, is taken. Null is
  // left for a film that is narrower than its presets and divides none of them.
  return own.find((name) => widthOf(name) % width === 0) ?? own.findLast((name) => widthOf(name) < width) ?? null;
}

/**
 * A square needs exactly equal sides: 1080 × 1081 is already upright.
 */
export function orientationOf(width: number, height: number): 'landscape' | 'portrait' | 'square' {
  if (width === height) return 'square';
  return width > height ? 'landscape' : 'portrait';
}
