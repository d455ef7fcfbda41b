import type { EpisodeSeconds } from '@vantora/studio-contracts/podcast/clocks.ts';
import type { PodcastProgress } from '@vantora/studio-contracts/podcast/podcastStatus.ts';
import type { Box, Size } from '@vantora/studio-contracts/units.ts';
import { eachAtOnce } from '@vantora/sync/sending/eachAtOnce.ts';
import { cameraPerson, followedFace } from './cameraPerson.ts';
import { faceStretches } from './faceStretches.ts';
import { type FaceTrack, frameFace } from './frameFace.ts';
import { type FaceSample, type LookAtFaces, lookTimes } from './seenFaces.ts';
import { hair } from './shots.ts';
import type { ShotPiece } from './shotsToPieces.ts';

/** How a video shows in the film's frame. */
export interface CloseUp extends Omit<ShotPiece, 'zoom'> {
  style: string;
  /** As shares of the camera's picture; null: all that fits the frame. */
  crop: Box | null;
  /** One of several pictures side by side. */
  split?: true;
}

export interface CloseUpOrder {
  pieces: readonly ShotPiece[];
  /** Everybody shows below, where a piece is left out. */
  hasWide: boolean;
  /** Of the cameras' pictures, by camera. */
  sizes: ReadonlyMap<string, Size>;
  /** The film's. */
  frame: Size;
  /** Without it everything is shown as it was filmed. */
  look: LookAtFaces | undefined;
  /** Beginnings and ends of words, in order. */
  boundaries?: readonly EpisodeSeconds[];
  /** So much of the height the face takes, in place of a piece's own zoom. */
  faceShare?: number;
  /** A camera that is led from one person to the next is framed as well. */
  followNearest?: boolean;
  signal: AbortSignal;
  onProgress?: ((progress: PodcastProgress) => void) | undefined;
}

export const fullFrame = 'position:absolute;left:0;top:0;width:100%;height:100%;object-fit:cover';

/** Reading a frame and looking at it are two processes' work. */
const looksAtOnce = 3;
const toldEvery = 20;
/** A head may move by so much of the picture that is shown before that picture follows. */
const stillWithin = 0.12;

/** Frames each piece on the person whom its camera shows, and leaves out where they are not seen. */
export async function closeups(order: CloseUpOrder): Promise<CloseUp[]> {
  const { boundaries = [], faceShare, followNearest = false, frame, pieces, sizes } = order;
  const aspect = frame.width / frame.height;
  const samples = await lookAtAll(order);
  const cameras = new Map(
    [...new Set(pieces.map(({ camera }) => camera))].map((camera) => {
      const files = new Set(pieces.flatMap((piece) => (piece.camera === camera ? [piece.rel] : [])));
      const whom = cameraPerson([...files].flatMap((rel) => samples.get(rel) ?? []));
      const person = whom?.clear ? whom.person : undefined;
      const tracks = new Map([...files].map((rel) => [rel, trackOf(samples.get(rel) ?? [], person)]));
      return [camera, { isFramed: whom?.clear || (followNearest && whom?.aimed), person, tracks }] as const;
    }),
  );
  const shown = new Map<string, Box>();

  return pieces.flatMap((piece) => {
    const { zoom, ...rest } = piece;
    const { isFramed, person, tracks } = cameras.get(piece.camera)!;
    const size = sizes.get(piece.camera);
    const times = new Set(lookTimes(piece));
    const own = (samples.get(piece.rel) ?? []).filter(({ t }) => times.has(t));
    const parts = order.hasWide ? faceStretches(rest, own, person, boundaries) : [rest];
    return parts.map((part) => {
      const range = { start: part.mediaStart, end: part.mediaStart + part.duration };
      const box =
        size && isFramed
          ? frameFace({
              track: tracks.get(piece.rel)!,
              range,
              picture: size,
              aspect,
              zoom,
              ...(faceShare && { faceShare }),
            })
          : undefined;
      if (!box) return { ...part, style: fullFrame, crop: null };
      const key = `${piece.camera}\n${zoom}`;
      const crop = heldStill(shown.get(key), box);
      shown.set(key, crop);
      const isAll = crop.width > 1 - hair && crop.height > 1 - hair;
      return { ...part, ...(isAll ? { style: fullFrame, crop: null } : { style: styleOf(crop), crop }) };
    });
  });
}

/** By file, in order of time: each moment once, however many pieces ask for it. */
async function lookAtAll({ look, onProgress, pieces, signal }: CloseUpOrder): Promise<Map<string, FaceSample[]>> {
  const samples = new Map<string, FaceSample[]>();
  if (!look) return samples;
  const moments = pieces.flatMap((piece) => lookTimes(piece).map((t) => ({ rel: piece.rel, t })));
  const wanted = [...new Map(moments.map((moment) => [`${moment.rel}\n${moment.t}`, moment])).values()];
  let done = 0;
  await eachAtOnce(wanted, looksAtOnce, signal, async ({ rel, t }) => {
    const faces = await look(rel, t);
    if (faces) samples.set(rel, [...(samples.get(rel) ?? []), { t, faces }]);
    if (++done % toldEvery === 0 || done === wanted.length)
      onProgress?.({ step: 'closeups', done, total: wanted.length, label: 'faces' });
  });
  return new Map([...samples].map(([rel, seen]) => [rel, seen.toSorted((a, b) => a.t - b.t)]));
}

const trackOf = (samples: readonly FaceSample[], person: readonly number[] | undefined): FaceTrack =>
  samples.flatMap(({ faces, t }) => {
    const face = followedFace(faces, person);
    return face ? [{ t, x: face.x, y: face.y, w: face.w, h: face.h }] : [];
  });

/** A picture that follows each nod is restless. */
function heldStill(last: Box | undefined, next: Box): Box {
  if (!last) return next;
  const [across, down] = [Math.abs(next.x - last.x) / last.width, Math.abs(next.y - last.y) / last.height];
  return across <= stillWithin && down <= stillWithin ? last : next;
}

/** Shows that part of a camera's picture in the whole frame. */
export function styleOf({ height, width, x, y }: Box): string {
  const share = (value: number) => `${Math.round(value * 10_000) / 100}%`;
  return [
    'position:absolute',
    `left:${share(-x / width)}`,
    `top:${share(-y / height)}`,
    `width:${share(1 / width)}`,
    `height:${share(1 / height)}`,
    'object-fit:fill',
  ].join(';');
}
