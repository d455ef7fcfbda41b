/** Where to cut a camera's picture so that a face stands well in it. Boxes are shares of that picture. */
import type { FileSeconds } from '@vantora/studio-contracts/podcast/clocks.ts';
import type { Box, Seconds, Size } from '@vantora/studio-contracts/units.ts';
import { medianOf, type SeenFace } from './seenFaces.ts';

/** One person's face over time. */
export type FaceTrack = readonly ({ t: FileSeconds } & Pick<SeenFace, 'x' | 'y' | 'w' | 'h'>)[];

interface FaceOrder {
  track: FaceTrack;
  range: { start: FileSeconds; end: FileSeconds };
  /** The camera's picture. */
  picture: Size;
  /** Width over height of what is cut out. */
  aspect: number;
  /** 1: as much as the picture has. */
  zoom?: number;
  /** In place of `zoom`: how much of the height the face takes, as far as the picture has room. */
  faceShare?: number;
}

/** Eyes belong in the upper half. */
const faceHeight = 0.42;
/** Of the height that the picture has: from closer by it shows its pixels. */
const closest = 0.5;
/** For a moment at which nobody has looked, the nearest look counts. */
const holdsFor: Seconds = 6;

/** Nothing where no face is known. */
export function frameFace({ aspect, faceShare, picture, range, track, zoom = 1 }: FaceOrder): Box | undefined {
  const face = summaryOf(track, range);
  if (!face) return undefined;
  const most = mostOf(picture, aspect);
  const scale = faceShare ? Math.min(1, Math.max(closest, face.h / faceShare / most.height)) : 1 / zoom;
  const [width, height] = [most.width * scale, most.height * scale];
  return {
    x: rounded(within(face.x + face.w / 2 - width / 2, 1 - width)),
    y: rounded(within(face.y + face.h / 2 - height * faceHeight, 1 - height)),
    width: rounded(width),
    height: rounded(height),
  };
}

const rounded = (share: number) => Math.round(share * 10_000) / 10_000;

const within = (value: number, most: number) => Math.min(Math.max(0, value), Math.max(0, most));

/** The largest part of a picture with these sides to each other. */
export function mostOf({ height, width }: Size, aspect: number): Size {
  const own = width / height;
  return aspect < own ? { width: aspect / own, height: 1 } : { width: 1, height: own / aspect };
}

function summaryOf(track: FaceTrack, { end, start }: FaceOrder['range']) {
  const away = (t: FileSeconds) => Math.max(start - t, t - end, 0);
  const nearest = Math.min(...track.map(({ t }) => away(t)));
  if (nearest > holdsFor) return undefined;
  const faces = track.filter(({ t }) => away(t) <= nearest);
  const middle = (side: 'x' | 'y' | 'w' | 'h') => medianOf(faces.map((face) => face[side]));
  const [x, y, w, h] = [middle('x'), middle('y'), middle('w'), middle('h')];
  return x === undefined || y === undefined || !w || !h ? undefined : { x, y, w, h };
}
