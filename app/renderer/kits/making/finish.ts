import { between, easeInOut, within } from '../../guide/easings.ts';
import type { Box, Place } from './sphere.ts';

type Size = Pick<Box, 'height' | 'width'>;

/** Turns a second: the ring begins fast and calms down. */
const [FAST, SLOW] = [0.85, 0.07];
const CALMS_IN = 0.9;
const TILT = 0.5;
const GATHER = 0.9;
const COLLAPSE = { from: 3.2, lasts: 0.55 };
const CHECK = { from: 4, lasts: 0.6 };
/** Seconds after the end of a scan at which its kit is told to be ready. */
export const READY = 4.9;

const blend = (from: Place, to: Place, share: number): Place => ({
  x: between(from.x, to.x, share),
  y: between(from.y, to.y, share),
  scale: between(from.scale, to.scale, share),
  blur: between(from.blur, to.blur, share),
  opacity: between(from.opacity, to.opacity, share),
  z: Math.round(between(from.z, to.z, share)),
});

/** On the ring around the middle, `time` seconds after the end. */
function onRing(phase: number, time: number, { height, width }: Size): Place {
  const [wide, high] = [Math.min(0.26 * width, 360), Math.min(0.39 * height, 300)];
  const passed = Math.max(0, time);
  const turns = SLOW * passed + (FAST - SLOW) * CALMS_IN * (1 - Math.exp(-passed / CALMS_IN));
  const turned = phase - turns;
  const angle = 2 * Math.PI * (turned - Math.floor(turned)) - Math.PI / 2;
  const [x, y] = [wide * Math.cos(angle), high * Math.sin(angle)];
  const along = (x * Math.sin(TILT) + y * Math.cos(TILT)) / Math.hypot(wide * Math.sin(TILT), high * Math.cos(TILT));
  const near = within((along + 1) / 2);
  return {
    x: width / 2 + x,
    y: height / 2 + y,
    scale: 0.85 * between(0.28, 1.12, near ** 1.25),
    blur: (1 - near) * 2.2,
    opacity: 1,
    z: Math.round(420 * near - 210),
  };
}

/** `since`: seconds since the scan was done, -1 before. First a ring, then all is drawn into the middle. */
export function finishPlace(index: number, since: number, resting: Place, size: Size): Place {
  const share = since < 0 ? 0 : easeInOut(within((since - 0.006 * index) / GATHER));
  const phase = (0.618 * index) % 1;
  const place = share > 0 ? blend(resting, onRing(phase, since, size), share) : resting;
  if (since <= COLLAPSE.from) return place;
  const drawn = within((since - COLLAPSE.from - 0.02 * (index % 7)) / COLLAPSE.lasts) ** 2.2;
  return {
    ...place,
    x: between(place.x, size.width / 2, drawn),
    y: between(place.y, size.height / 2, drawn),
    scale: place.scale * (1 - 0.82 * drawn),
    blur: place.blur + 4 * drawn,
    opacity: place.opacity * (1 - within((drawn - 0.7) / 0.3)),
  };
}

interface LogoPlace {
  place: Place;
  /** Of the logo in it. */
  mark: { opacity: number; scale: number };
  /** How much of the check mark is drawn. */
  check: number;
}

const pulse = (share: number) => Math.sin(Math.PI * within(share));

/** The logo takes the middle and turns into a check mark. */
export function logoPlace(since: number, resting: Place, size: Size): LogoPlace {
  if (since < 0) return { place: resting, mark: { opacity: 1, scale: 1 }, check: 0 };
  const turned = within((since - CHECK.from) / CHECK.lasts);
  const caught = pulse((since - COLLAPSE.from - 0.8 * COLLAPSE.lasts) / 0.3);
  const scale = 1.15 * (1 + 0.08 * caught + 0.05 * pulse((turned - 0.5) / 0.5));
  const middle = { x: size.width / 2, y: size.height / 2, scale, blur: 0, opacity: 1, z: 900 };
  const gone = within(turned / 0.45);
  return {
    place: blend(resting, middle, easeInOut(within(since / GATHER))),
    mark: { opacity: 1 - gone, scale: 1 - 0.45 * easeInOut(gone) },
    check: easeInOut(within((turned - 0.38) / 0.62)),
  };
}

/** For those who want nothing to move: pieces fade where they are, the logo appears in the middle. */
export const stillPlace = (since: number, resting: Place): Place =>
  since < 0 ? resting : { ...resting, opacity: resting.opacity * (1 - within(since / 0.4)) };

const SWAP = 0.45;

export function stillLogoPlace(since: number, resting: Place, size: Size): LogoPlace {
  const isThere = since >= SWAP;
  const place = isThere
    ? { x: size.width / 2, y: size.height / 2, scale: 1.15, blur: 0, opacity: within((since - SWAP) / 0.35), z: 900 }
    : { ...resting, opacity: resting.opacity * (since < 0 ? 1 : 1 - within(since / 0.3)) };
  return { place, mark: { opacity: isThere ? 0 : 1, scale: 1 }, check: isThere ? 1 : 0 };
}

/** How far the words have come with which the scene ends. */
export const captionShown = (since: number, still: boolean): number => within((since - (still ? 0.8 : READY)) / 0.35);
