import type { LookAt } from '@vantora/footage/faces/face.ts';
import type { EpisodeSpan } from '@vantora/studio-contracts/podcast/clocks.ts';
import { cutStyles, usualStyle } from '@vantora/studio-contracts/podcast/cutStyles.data.ts';
import type { EpisodePlan, EpisodeRow, EpisodeRows } from '@vantora/studio-contracts/podcast/episode.ts';
import type { CameraRecord } from '@vantora/studio-contracts/podcast/recordingSession.ts';
import type { Folder, Seconds, Size } from '@vantora/studio-contracts/units.ts';
import { roundTime } from '@vantora/studio-contracts/words/wordTime.ts';
import { clipsInStep } from '../episode/rowsOfEpisode.ts';
import { type CloseUp, styleOf } from '../framing/closeups.ts';
import { clipFrame, episodeFaces, wideCloseups } from '../framing/episodeFaces.ts';
import { facesOf } from '../framing/faceCache.ts';
import { type FaceTrack, frameFace } from '../framing/frameFace.ts';
import { madeWide } from '../framing/madeWide.ts';
import { planShots } from '../framing/planShots.ts';
import type { FaceSample, SeenFace } from '../framing/seenFaces.ts';
import type { PlannedShot } from '../framing/shots.ts';
import { mediaFileOf } from '../mediaFile.ts';
import { turnsFromWords } from '../people/seatsOfTurns.ts';
import { without } from '../plan/pauses.ts';
import { cameraCopy } from '../projectPaths.ts';
import { rowsIn } from './clipRows.ts';

export interface UprightOrder {
  project: Folder;
  cameras: CameraRecord;
  plan: Pick<EpisodePlan, 'shots'>;
  rows: EpisodeRows;
  /** Nothing where no faces can be looked at: the middle of each picture is shown. */
  lookAt: LookAt | undefined;
  signal: AbortSignal;
}

/** Where a face is in the upright picture, as shares of its height. */
export interface FaceBand extends EpisodeSpan {
  top: number;
  bottom: number;
}

/** Above the camera of everybody, which stands below where nobody is seen from near by. */
const [belowTrack, track] = [1, 2];
const hole: Seconds = 0.02;

/** What is seen of a stretch in an upright picture: whoever talks, from near by. */
export async function uprightRows(
  order: UprightOrder,
  range: EpisodeSpan,
): Promise<{ rows: EpisodeRow[]; faces: FaceBand[] }> {
  const { cameras, lookAt, plan, project, rows, signal } = order;
  const { analysis, labels, nudges } = cameras;
  const wide = labels?.wide ?? null;
  const sizes = new Map(analysis.cameras.map(({ name, size }) => [name, size]));
  const faces = {
    ...{ project, lookAt, signal, wide, sizes, keep: rows.keep, clips: clipsInStep(analysis, nudges) },
    pathOf: (rel: string) => mediaFileOf(project, cameraCopy(cameras, rel)),
  };
  const shotsIn = (shots: readonly PlannedShot[]) =>
    shots
      .filter(({ end, start }) => start < range.end && end > range.start)
      .map((shot) => ({ ...shot, start: Math.max(shot.start, range.start), end: Math.min(shot.end, range.end) }));
  let planned = shotsIn((plan.shots ?? []).map(({ cause, ...shot }) => ({ ...shot, why: cause })));
  // Upright there is no room for pictures side by side: whoever talks is shown.
  if (planned.length > 0 && planned.every(({ camera }) => camera === madeWide))
    planned = shotsIn(
      planShots({
        turns: turnsFromWords(rows.words),
        keep: [{ start: 0, end: rows.duration }],
        cameras: { wide, labels: labels?.labels ?? [] },
        style: cutStyles[usualStyle],
      }),
    );
  const { portrait } = await episodeFaces({ ...faces, planned, words: rows.words, frame: clipFrame });
  const shown = portrait.length ? portrait : await wideCloseups(faces, [range]);
  const seenIn = await facesOf(project);
  const framed = shown.map((piece) => withFace(piece, seenIn(piece.rel), sizes.get(piece.camera)));

  const near = framed.map(({ piece: { camera, crop, duration, mediaStart, rel, seat, start, style } }): EpisodeRow => ({
    ...{ kind: 'video', src: cameraCopy(cameras, rel), track, camera, seat, style, crop, portrait: true },
    ...{ start: roundTime(start), duration: roundTime(duration), mediaStart: roundTime(mediaStart) },
  }));
  const open = without(
    range,
    near.map(({ duration, start }) => ({ start, end: start + duration })),
  );
  const below = open.filter(({ end, start }) => end - start > hole).flatMap((span) => belowRows(rows.rows, span));
  return { rows: [...below, ...near], faces: framed.flatMap(({ band }) => band ?? []) };
}

/** An upright picture has room for one: of several people it shows the one who is largest, not the gap between them. */
function withFace(
  piece: CloseUp,
  samples: readonly FaceSample[],
  picture: Size | undefined,
): { piece: CloseUp; band?: FaceBand } {
  const range = { start: piece.mediaStart, end: piece.mediaStart + piece.duration };
  const followed = largestTrack(samples);
  const aspect = clipFrame.width / clipFrame.height;
  const crop = piece.crop ?? (picture && frameFace({ track: followed, range, picture, aspect })) ?? null;
  if (!crop) return { piece };
  const near = followed.toSorted((a, b) => awayFrom(range, a.t) - awayFrom(range, b.t))[0];
  const band = near && {
    ...{ start: piece.start, end: piece.start + piece.duration },
    top: (near.y - crop.y) / crop.height,
    bottom: (near.y + near.h - crop.y) / crop.height,
  };
  return { piece: piece.crop ? piece : { ...piece, crop, style: styleOf(crop) }, ...(band && { band }) };
}

const awayFrom = ({ end, start }: EpisodeSpan, t: Seconds) => Math.max(start - t, t - end, 0);

/** A picture on a wall may be taken for a face, but not with such certainty. */
const surely = 0.6;

/** The largest face, followed from look to look. */
function largestTrack(samples: readonly FaceSample[]): FaceTrack {
  const middle = ({ h, w, x, y }: FaceBox) => [x + w / 2, y + h / 2] as const;
  let last: SeenFace | undefined;
  return samples.flatMap(({ faces, t }) => {
    const apart = (face: SeenFace) => {
      const [[x, y], [fromX, fromY]] = [middle(face), middle(last ?? face)];
      return Math.hypot(x - fromX, y - fromY);
    };
    const byArea = faces.filter(({ score }) => score >= surely).toSorted((a, b) => b.w * b.h - a.w * a.h);
    const face = last ? byArea.toSorted((a, b) => apart(a) - apart(b))[0] : byArea[0];
    if (!face) return [];
    last = face;
    return [{ t, x: face.x, y: face.y, w: face.w, h: face.h }];
  });
}
type FaceBox = Pick<SeenFace, 'x' | 'y' | 'w' | 'h'>;

/** The episode's own pictures fill whatever the near ones leave open. */
const belowRows = (rows: readonly EpisodeRow[], span: EpisodeSpan): EpisodeRow[] =>
  rowsIn(
    rows.filter((row) => row.kind === 'video' && row.join === undefined),
    span,
  ).map(({ crop: _crop, style: _style, ...row }) => ({
    ...{ ...row, start: roundTime(row.start + span.start) },
    ...{ track: belowTrack, portrait: true as const },
  }));
