/** From what was said, and by whom, to an episode: what stays, who is seen, and the page that plays it. */
import type { RecordingSpan } from '@vantora/studio-contracts/podcast/clocks.ts';
import type { EpisodeSettings, RecordedWord } from '@vantora/studio-contracts/podcast/cutPlan.ts';
import type { EpisodePlan, EpisodeRows, Seating } from '@vantora/studio-contracts/podcast/episode.ts';
import type { CameraRecord } from '@vantora/studio-contracts/podcast/recordingSession.ts';
import type { Seconds, Size } from '@vantora/studio-contracts/units.ts';
import { roundTime } from '@vantora/studio-contracts/words/wordTime.ts';
import type { CloseUp } from '../framing/closeups.ts';
import type { EpisodeFaces } from '../framing/episodeFaces.ts';
import { seatCameras } from '../framing/madeWide.ts';
import type { PlannedShot } from '../framing/shots.ts';
import type { SpeakerTurn } from '../people/seatsOfTurns.ts';
import { spansIn } from '../plan/snapCut.ts';
import type { AskEpisodeWork } from './episodeWork.ts';
import { buildEpisodePage, type EpisodePageParts } from './episodePage.ts';
import { clipsInStep, lengthOfKeep, rowsOfEpisode, type RowParts } from './rowsOfEpisode.ts';

export interface EpisodeOrder extends Pick<RowParts, 'sounds' | 'srcOf'> {
  title: string;
  cameras: CameraRecord;
  settings: EpisodeSettings;
  /** With the seat of whoever says them, in order. */
  words: readonly RecordedWord[];
  seating?: Seating | undefined;
  turns: readonly SpeakerTurn[];
  /** Two people talk at once. */
  overlaps: readonly RecordingSpan[];
  laughs: readonly RecordingSpan[];
  /** Where the recorder's sound is quiet, in order. */
  gaps: readonly RecordingSpan[];
  grades: EpisodePageParts['grades'];
  /** Frames the shots on the people whom they show. */
  faces: (asked: {
    planned: readonly PlannedShot[];
    words: EpisodeRows['words'];
    keep: readonly RecordingSpan[];
    clips: ReturnType<typeof clipsInStep>;
    frame: Size;
  }) => Promise<EpisodeFaces>;
}

export interface MadeEpisode {
  plan: EpisodePlan;
  /** Without the page's fingerprint: others may lay something over it first. */
  rows: EpisodeRows;
  html: string;
}

const longSide = 1920;

/** The film has the shape of the camera that shows everybody, and no more pixels than pages play. */
function frameOf({ analysis, labels }: CameraRecord): Size {
  // Side by side there is room for people, however each was filmed.
  if (seatCameras(labels, analysis.session.clips).length > 0) return { width: longSide, height: 1080 };
  const camera = analysis.cameras.find(({ name }) => name === labels?.wide) ?? analysis.cameras[0];
  const { width, height } = camera?.size ?? { width: longSide, height: 1080 };
  const scale = longSide / Math.max(width, height, 1);
  const even = (pixels: number) => Math.round((pixels * scale) / 2) * 2;
  return { width: even(width), height: even(height) };
}

/** `ask`: has long work done, on a thread of its own where the process must go on. */
export async function makeEpisode(order: EpisodeOrder, ask: AskEpisodeWork): Promise<MadeEpisode> {
  const { cameras, faces, gaps, grades, laughs, overlaps, seating, settings, srcOf, sounds, title, turns, words } =
    order;
  const { analysis, labels } = cameras;
  const { duration } = analysis.session;
  const clips = clipsInStep(analysis, cameras.nudges);
  const asked = { words, settings, duration, laughs, gaps, clips, turns, overlaps, labels };
  const { note, plan, planned, played } = await ask('shots', asked);
  const { keep } = plan;
  const frame = frameOf(cameras);
  const framed = await faces({ planned, words: played, keep, clips, frame });
  const { faceless = [] } = framed;
  const middle = `No face was found on ${faceless.join(', ')}: side by side, the middle of that picture is shown.`;
  const told = [note, faceless.length > 0 && middle].filter(Boolean).join(' ');
  const isQuietAt = (at: Seconds) => spansIn(gaps, { start: at - 0.005, end: at + 0.005 }).length > 0;
  const rowsIn = (closeups: readonly CloseUp[]) =>
    rowsOfEpisode({ analysis, labels, keep, mutes: plan.mutes, closeups, sounds, srcOf, isQuietAt, clips });
  const rows = rowsIn(framed.closeups);
  return {
    plan: {
      ...plan,
      ...settings,
      shots: framed.shots,
      recording: duration,
      ...(seating && { seating: seatingIn(keep, seating) }),
      ...(told && { note: told }),
    },
    rows: { schema: 1, rows, words: played, duration: lengthOfKeep(keep), keep, shift: 0 },
    html: buildEpisodePage({
      title,
      rows,
      keep,
      recording: duration,
      size: frame,
      grades,
      labelOf: (camera) => nameOn(cameras, camera),
    }),
  };
}

/** The doubtful stretches of the recording as the episode plays them. */
function seatingIn(keep: readonly RecordingSpan[], seating: Seating): Seating {
  if (seating.by !== 'one-mix' || !seating.linked || !seating.unsure) return seating;
  const { unsure, ...others } = seating;
  const playedBefore = (time: Seconds) =>
    keep.reduce((sum, { start, end }) => sum + Math.max(0, Math.min(end, time) - start), 0);
  const played = unsure
    .map(({ start, end }) => ({ start: roundTime(playedBefore(start)), end: roundTime(playedBefore(end)) }))
    .filter(({ start, end }) => end > start);
  return { ...others, ...(played.length > 0 && { unsure: played }) };
}

/** The person whom a camera shows, as far as that is known. */
function nameOn({ labels }: Pick<CameraRecord, 'labels'>, camera: string): string {
  if (labels?.wide === camera) return 'Wide';
  const seat = labels?.labels.find((label) => label.camera === camera)?.seat;
  const name = typeof seat === 'number' ? labels?.people?.[seat]?.trim() : undefined;
  return name || camera;
}
