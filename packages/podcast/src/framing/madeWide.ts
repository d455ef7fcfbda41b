/**
 * Where no camera shows everybody, the pictures of all are shown side by side. They are pieces of the page like any other:
 * nothing is rendered for them, and each has the colours of its camera.
 */
import type { CameraLabels, PlacedClip, Seat } from '@vantora/studio-contracts/podcast/recordingSession.ts';
import type { Box, Size } from '@vantora/studio-contracts/units.ts';
import { type CloseUp, type CloseUpOrder, closeups } from './closeups.ts';
import { mostOf } from './frameFace.ts';
import type { LookAtFaces } from './seenFaces.ts';
import type { PlannedShot } from './shots.ts';
import { shotsToPieces, type ShotOrderOfPieces } from './shotsToPieces.ts';

/** Stands for a camera in shots, and says to agents what it is. */
export const madeWide = 'everybody, side by side';

export interface SeatCamera {
  seat: Seat;
  camera: string;
}

/** One camera for each person, as a person has said; none where there is a wide one, or not enough of them. */
export function seatCameras(
  labels: CameraLabels | undefined,
  clips: readonly Pick<PlacedClip, 'camera'>[],
): SeatCamera[] {
  if (!labels || labels.wide !== null || labels.labels.some(({ wide }) => wide)) return [];
  const known = labels.labels.flatMap(({ by, camera, seat }) =>
    by === 'person' && seat !== null && clips.some((clip) => clip.camera === camera) ? [{ seat, camera }] : [],
  );
  const own = known.filter(({ seat }) => known.filter((other) => other.seat === seat).length === 1);
  return own.length >= 2 && own.length <= 8 ? own.toSorted((a, b) => a.seat - b.seat) : [];
}

const even = (side: number) => 2 * Math.floor(side / 2);

/** Places for 2 to 8 pictures; a row that is not full stands in the middle. */
export function splitTiles(count: number, frame: Size): Box[] {
  const columns = count === 2 ? 2 : Math.ceil(Math.sqrt(count));
  const rows = Math.ceil(count / columns);
  const [width, height] = [even(frame.width / columns), even(frame.height / rows)];
  return Array.from({ length: count }, (_, at) => {
    const row = Math.floor(at / columns);
    const inRow = Math.min(columns, count - row * columns);
    return {
      x: even((frame.width - inRow * width) / 2) + (at % columns) * width,
      y: row * height,
      width,
      height,
    };
  });
}

/** Side by side a head that is larger than the others looks wrong. */
const faceShare = 0.34;

/** The pieces that show everybody at once, each on its person's face; and the cameras on which none was found. */
export async function splitCloseups(
  order: Omit<CloseUpOrder, 'pieces' | 'hasWide'> & Pick<ShotOrderOfPieces, 'clips' | 'keep'>,
  planned: readonly PlannedShot[],
  cameras: readonly SeatCamera[],
): Promise<{ closeups: CloseUp[]; faceless: string[] }> {
  const shots = planned.filter(({ camera }) => camera === madeWide);
  const { frame, sizes } = order;
  const [shown, faceless]: [CloseUp[], string[]] = [[], []];
  for (const [at, tile] of splitTiles(cameras.length, frame).entries()) {
    const { camera, seat } = cameras[at]!;
    const own = shots.map(({ end, start }) => ({ start, end, camera, seat, zoom: 1 }));
    const pieces = shotsToPieces({ ...order, shots: own, wide: null });
    const seen: boolean[] = [];
    const look: LookAtFaces = async (rel, t) => {
      const faces = await order.look!(rel, t);
      if (faces) seen.push(faces.length > 0);
      return faces;
    };
    const framed = await closeups({
      ...{ ...order, look: order.look && look, pieces, frame: tile, hasWide: false, faceShare },
    });
    if (seen.length > 0 && !seen.includes(true)) faceless.push(camera);
    const size = sizes.get(camera) ?? frame;
    for (const piece of framed) {
      const crop = piece.crop ?? middleOf(mostOf(size, tile.width / tile.height));
      shown.push({ ...piece, crop, style: tileStyle(crop, tile, frame), split: true });
    }
  }
  return { closeups: shown.toSorted((a, b) => a.start - b.start), faceless };
}

const middleOf = ({ height, width }: Size): Box => ({ x: (1 - width) / 2, y: (1 - height) / 2, width, height });

/** The whole picture, so large that its part fills the tile, and nothing beside that part. */
function tileStyle({ height, width, x, y }: Box, tile: Box, frame: Size): string {
  const share = (value: number) => `${Math.round(value * 10_000) / 100}%`;
  const [wide, tall] = [tile.width / frame.width / width, tile.height / frame.height / height];
  return [
    'position:absolute',
    `left:${share(tile.x / frame.width - x * wide)}`,
    `top:${share(tile.y / frame.height - y * tall)}`,
    `width:${share(wide)}`,
    `height:${share(tall)}`,
    'object-fit:fill',
    `clip-path:inset(${[y, 1 - x - width, 1 - y - height, x].map(share).join(' ')})`,
  ].join(';');
}
