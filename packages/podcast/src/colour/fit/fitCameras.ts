/*
 * Makes one colour cube per camera out of a few stills. `firstRoute` sorts out cameras that are to
 * be left alone and gives the others a first map to an ordinary picture. The mapped pictures are
 * then matched to a reference camera by channel gains, and one look is measured on all matched
 * pictures together. A cube is these maps chained in that order, as each step is measured on what
 * the earlier ones yield. Results keep the order of the cameras given.
 */
import { cubeText } from '@vantora/core/grading/bakeCube.ts';
import { clamp, curveThrough } from '@vantora/core/grading/curveTables.ts';
import { type Color, mix } from '@vantora/core/grading/cubeLut.ts';
import { type Grader, lumaOf } from '@vantora/core/grading/gradeColor.ts';
import type { Box } from '@vantora/studio-contracts/units.ts';
import { chromaOf, lightnessOf } from './lab.ts';
import { castOf, cloudOf, gainsBetween, type Gains, likeness, noGains, withGains } from './matchCameras.ts';
import { each, inBox, joined, mapped, meanOf, type Picture, quantiles } from './pictures.ts';
import { faceLight, skinFixOf, skinIn, skinMap, whiteOf, whitener } from './skinAndWhite.ts';
import { levelsMap, lightnessMap, logMap, readsAsLog, toneOf, toner } from './tone.ts';

/**
 * Tells how a camera was read, not whether it was changed: one on `face` or `levels` can still end
 * without a cube.
 */
type Route = 'none' | 'flat' | 'mono' | 'log' | 'face' | 'levels';

export interface CameraStill {
  picture: Picture;
  /** As shares of the picture. */
  faces: readonly Box[];
}

/**
 * Exactly one of `cube` and `reason` is null.
 */
export interface FittedCamera {
  route: Route;
  /** The text of a `.cube` file; null: it stays as it was shot. */
  cube: string | null;
  /** Why it does. */
  reason: string | null;
}

const reasons = {
  none: 'There is too little to see in its pictures to grade them.',
  bright: 'Its pictures are bright throughout, and stay as they were shot.',
  mono: 'It films in black and white, and stays so.',
  fine: 'Its colours are right as they were shot.',
};
/** So many colours are enough to measure a camera. */
const enough = 60_000;
const same: Grader = (color) => color;

/**
 * Corrects all cameras of a room together. First each is brought to the one that is most like the others, then all get one
 * look: a cut from camera to camera must not be seen in the colours.
 */
export function fitCameras(cameras: readonly (readonly CameraStill[])[], { tone = true } = {}): FittedCamera[] {
  const read = cameras.map((stills) => ({ stills, ...firstRoute(stills) }));
  // Holds the same objects as `read`, which the `indexOf` further down depends on; copies would
  // not be found.
  const graded = read.filter((camera) => camera.before !== undefined);
  const gains = gainsToReference(
    graded.map(({ before, stills }) =>
      joined(
        stills.map(({ picture }) => mapped(picture, before!)),
        enough,
      ),
    ),
    graded.map(({ before, stills }) => meanOf(mapAll(facesIn(stills), before!))),
  );
  const matched = graded.map(({ before, stills }, at) => {
    // `gainsToReference` hands out the `noGains` object itself, so comparing by identity is enough
    // to skip the step.
    const map = chain(before!, gains[at] === noGains ? same : withGains(gains[at]!));
    // The face boxes stay valid, being shares of a picture whose size does not change.
    return { map, stills: stills.map((still) => ({ ...still, picture: mapped(still.picture, map) })) };
  });
  // Measured once for all cameras: a look for each would pull apart what the gains have just
  // brought together.
  const look = tone ? lookOf(matched.flatMap(({ stills }) => stills)) : undefined;
  return read.map((camera): FittedCamera => {
    const { before, reason, route } = camera;
    if (before === undefined) return { route, cube: null, reason };
    const { map } = matched[graded.indexOf(camera)]!;
    const whole = look ? chain(map, look) : map;
    return changes(whole)
      ? { route, cube: cubeText(whole), reason: null }
      : { route, cube: null, reason: reasons.fine };
  });
}

/** `before`: what makes an ordinary picture of it; nothing for a camera that is left alone. */
function firstRoute(stills: readonly CameraStill[]): { route: Route; before?: Grader; reason: string | null } {
  const pixels = joined(
    stills.map(({ picture }) => picture),
    enough,
  );
  // The outer hundredths are left out, so a few black or blown pixels do not pass for contrast.
  const [black, white] = quantiles(each(pixels, lumaOf), [0.01, 0.99]) as [number, number];
  if (white - black < 0.02) return { route: 'none', reason: reasons.none };
  if (quantiles(each(pixels, lightnessOf), [0.01])[0]! > 72) return { route: 'none', reason: reasons.bright };
  if (stills.every(({ picture }) => isColourless(picture))) return { route: 'mono', reason: reasons.mono };
  // Asked before the flat check, as log pictures can be low in contrast too and would be taken for
  // flat ones.
  if (readsAsLog(pixels)) return { route: 'log', before: logMap(pixels), reason: null };
  if (white - black < 0.5) return { route: 'flat', before: toner(toneOf(pixels, true)), reason: null };
  // `before` must be set even though it changes nothing, since a camera without it is left out of
  // the matching.
  return { route: stills.some(({ faces }) => faces.length) ? 'face' : 'levels', before: same, reason: null };
}

/**
 * Fewer than one colour in a hundred may reach a chroma of 5: of 1600 pixels, 15 at most.
 */
const isColourless = ({ pixels }: Picture): boolean => {
  const colours = each(pixels, chromaOf);
  return colours.reduce((sum, chroma) => sum + Number(chroma >= 5), 0) < colours.length * 0.01;
};

/**
 * The reference has the highest mean likeness to the others less its cast: 0.7 - 0.1 wins over
 * 0.65 - 0.2. A single camera has no others, and dividing by at least 1 keeps its score a number.
 */
function gainsToReference(cameras: readonly Float32Array[], skins: readonly (Color | undefined)[]): Gains[] {
  const clouds = cameras.map(cloudOf);
  const known = clouds.filter((cloud) => cloud !== undefined);
  const suits = known.map((cloud) => {
    const others = known.filter((other) => other !== cloud).map((other) => likeness(cloud, other));
    return (
      others.reduce((sum, alike) => sum + alike, 0) / Math.max(1, others.length) -
      castOf(cloud, skins[clouds.indexOf(cloud)])
    );
  });
  // With no cloud at all the index is -1 and the reference undefined, so all cameras get
  // `noGains`.
  const reference = known[suits.indexOf(Math.max(...suits))];
  return clouds.map(
    (cloud) => (cloud && reference && cloud !== reference && gainsBetween(cloud, reference)) || noGains,
  );
}

/** What all cameras get once they match. Nothing where they look right. */
function lookOf(stills: readonly CameraStill[]): Grader | undefined {
  if (!stills.length) return undefined;
  const pixels = joined(
    stills.map(({ picture }) => picture),
    enough,
  );
  const faces = facesIn(stills);
  const strict = skinIn(faces);
  // The length counts channel values, so 300 are 100 colours.
  const skin = strict.length >= 300 ? strict : skinIn(faces, false);
  if (!skin.length) return levelsMap(pixels);

  const tone = toneOf(pixels, false);
  const toned = toner(tone);
  // White is measured on toned colours, and the skin fix on colours that are toned and whitened;
  // `byRoom` has to apply them in the same order.
  const white = whitener(whiteOf(pixels, toned, mapAll(skin, toned)));
  const fix = skinFixOf(mapAll(skin, chain(toned, white)));
  const byRoom = chain(toned, white, fix ? skinMap(fix) : same);
  const light = faceLight(skin)!;
  // Moves the faces half the way into the range from 50 to 74: a lightness of 40 becomes 45, 80
  // becomes 77, and 60 stays. The outer clamps keep the middle point between the two ends of the
  // curve.
  const byFaces = lightnessMap(
    curveThrough([
      [0, 0],
      [clamp(light, 5, 95), clamp(light + (clamp(light, 50, 74) - light) / 2, 6, 94)],
      [100, 100],
    ]),
  );
  // The room decides as far as its light is even: beside a window, the faces do.
  const [p50, p99] = quantiles(each(pixels, lightnessOf), [0.5, 0.99]) as [number, number];
  const clipped = skin.length
    ? each(skin, (color) => Math.max(...color)).reduce((sum, value) => sum + Number(value > 0.98), 0) /
      (skin.length / 3)
    : 0;
  // Three factors, each able to bring it to 0: highlights at 40 or below, a median 70 or more away
  // from the faces, or a fifth of the skin clipped. With p99 at 90, p50 at 40, faces at 75 and 5%
  // clipped it is 1 * 0.7 * 0.75 = 0.525.
  const weight =
    clamp((p99 - 40) / 40, 0, 1) * clamp(1.4 - Math.abs(p50 - light) / 50, 0, 1) * (1 - clamp(clipped * 5, 0, 1));
  // Little skin is weak evidence: 200 colours give 0.1, and 2000 the full strength, but it never
  // falls below the weight of the room.
  const strength = Math.max(clamp(skin.length / 3 / 2000, 0, 1), weight);
  return (color) => {
    const [room, own] = [byRoom(color), byFaces(color)];
    return color.map((value, at) => mix(value, mix(own[at]!, room[at]!, weight), strength)) as Color;
  };
}

const facesIn = (stills: readonly CameraStill[]): Float32Array =>
  joinAll(stills.flatMap(({ faces, picture }) => faces.map((box) => inBox(picture, middleOf(box)))));

/** Without hair and what stands behind. */
const middleOf = ({ height, width, x, y }: Box): Box => ({
  x: x + width / 4,
  y: y + height / 4,
  width: width / 2,
  height: height / 2,
});

const joinAll = (parts: readonly Float32Array[]): Float32Array => {
  const all = new Float32Array(parts.reduce((sum, part) => sum + part.length, 0));
  let at = 0;
  for (const part of parts) {
    all.set(part, at);
    at += part.length;
  }
  return all;
};

/**
 * A bare list of colours has no shape, so the size is 0 and only the pixels of the result are
 * used.
 */
const mapAll = (pixels: Float32Array, map: Grader) => mapped({ width: 0, height: 0, pixels }, map).pixels;

/**
 * The first map given is applied first.
 */
const chain =
  (...maps: readonly Grader[]): Grader =>
  (color) =>
    maps.reduce((now, map) => map(now), color);

/** Whether anybody would see it. */
function changes(map: Grader): boolean {
  const steps = [0.1, 0.3, 0.5, 0.7, 0.9];
  // Tries 125 colours; one channel of one of them moving by more than about 0.0059 is enough.
  return steps.some((r) =>
    steps.some((g) =>
      steps.some((b) => map([r, g, b]).some((value, at) => Math.abs(value - [r, g, b][at]!) > 1.5 / 255)),
    ),
  );
}
