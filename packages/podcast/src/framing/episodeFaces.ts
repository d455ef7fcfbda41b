import type { LookAt } from '@vantora/footage/faces/face.ts';
import type { EpisodeSpan, RecordingSpan } from '@vantora/studio-contracts/podcast/clocks.ts';
import type { PlanShot } from '@vantora/studio-contracts/podcast/cutPlan.ts';
import type { PodcastProgress } from '@vantora/studio-contracts/podcast/podcastStatus.ts';
import type { PlacedClip } from '@vantora/studio-contracts/podcast/recordingSession.ts';
import type { Folder, Size } from '@vantora/studio-contracts/units.ts';
import { type CloseUp, type CloseUpOrder, closeups } from './closeups.ts';
import { withFaces } from './faceCache.ts';
import { madeWide, type SeatCamera, splitCloseups } from './madeWide.ts';
import type { LookAtFaces } from './seenFaces.ts';
import { type Framing, hair, type PlannedShot } from './shots.ts';
import { shotsToPieces } from './shotsToPieces.ts';
import { shotsWithCauses } from './shotsWithCauses.ts';

interface FaceOrder {
  project: Folder;
  /** Nothing where no faces can be looked at: everything is shown as it was filmed. */
  lookAt: LookAt | undefined;
  /** The file to read for a file of the recording. */
  pathOf: (rel: string) => string | Promise<string>;
  wide: string | null;
  clips: readonly PlacedClip[];
  keep: readonly RecordingSpan[];
  sizes: ReadonlyMap<string, Size>;
  signal: AbortSignal;
  onProgress?: (progress: PodcastProgress) => void;
}

export interface EpisodeFaces {
  /** Over the camera of everybody. */
  closeups: CloseUp[];
  /** For upright clips: somebody is always seen from near by. */
  portrait: CloseUp[];
  /** What is shown in the end. */
  shots: PlanShot[];
  /** Cameras of pictures side by side on which no face was found. */
  faceless?: string[];
}

/** Of upright clips. */
export const clipFrame: Size = { width: 1080, height: 1920 };

/** Frames an episode's shots on the people whom they show. `words`: as the episode plays them. */
export async function episodeFaces(
  order: FaceOrder & {
    planned: readonly PlannedShot[];
    words: readonly EpisodeSpan[];
    frame: Size;
    /** Whose pictures stand in for a camera that shows everybody. */
    seats?: readonly SeatCamera[];
  },
): Promise<EpisodeFaces> {
  const { frame, planned, seats = [], wide, words } = order;
  const boundaries = words.flatMap(({ end, start }) => [start, end]).toSorted((a, b) => a - b);
  return withLook(order, async (look) => {
    const pieces = shotsToPieces({ ...order, shots: planned, includeWide: wide === null });
    const near = await closeups({ ...closeUpOrder(order, look), pieces, frame, boundaries });
    const upright = shotsToPieces({ ...order, shots: followNearest(planned, wide) });
    const portrait = await closeups({
      ...closeUpOrder(order, look),
      ...{ pieces: upright, frame: clipFrame, boundaries, followNearest: true },
    });
    const all = await splitCloseups({ ...order, look, boundaries: [] }, planned, seats);
    const shots = shotsWithCauses(planned, near, wide);
    return { closeups: [...near, ...all.closeups], portrait, shots, faceless: all.faceless };
  });
}

/** For upright clips out of stretches that only the camera of everybody shows. */
export async function wideCloseups(order: FaceOrder, ranges: readonly EpisodeSpan[]): Promise<CloseUp[]> {
  const { lookAt, wide } = order;
  if (!lookAt || wide === null || !ranges.length) return [];
  const shots = ranges.map(({ end, start }) => ({ start, end, camera: wide, seat: null, zoom: 1 }));
  const pieces = shotsToPieces({ ...order, shots, includeWide: true });
  if (!pieces.length) return [];
  return withLook(order, (look) =>
    closeups({ ...closeUpOrder(order, look), pieces, frame: clipFrame, followNearest: true, hasWide: false }),
  );
}

const withLook = <Result>(
  { lookAt, pathOf, project, signal }: FaceOrder,
  work: (look: LookAtFaces | undefined) => Promise<Result>,
) => (lookAt ? withFaces(project, { lookAt, pathOf, signal }, work) : work(undefined));

const closeUpOrder = (
  { onProgress, signal, sizes, wide }: FaceOrder,
  look: LookAtFaces | undefined,
): Pick<CloseUpOrder, 'hasWide' | 'look' | 'onProgress' | 'signal' | 'sizes'> => {
  return { look, sizes, signal, onProgress, hasWide: wide !== null };
};

/** Upright there is no room for everybody: the person before is shown on, or else the one after. */
function followNearest(planned: readonly PlannedShot[], wide: string | null): Omit<PlannedShot, 'why'>[] {
  const isNear = ({ camera }: Framing) => camera !== wide && camera !== madeWide;
  const followed: Omit<PlannedShot, 'why'>[] = [];
  for (const [at, { why: _why, ...shot }] of planned.entries()) {
    const other = isNear(shot) ? undefined : (planned.slice(0, at).findLast(isNear) ?? planned.slice(at).find(isNear));
    if (!isNear(shot) && !other) return [];
    const now = other ? { ...shot, camera: other.camera, seat: other.seat, zoom: 1 } : shot;
    const last = followed.at(-1);
    if (last && last.camera === now.camera && last.zoom === now.zoom && now.start - last.end < hair) last.end = now.end;
    else followed.push({ ...now });
  }
  return followed;
}
