import { cutEdges, type TimelineClip } from '@vantora/footage/seams/cutEdges.ts';
import { type HardCut, planSeams, type Seam } from '@vantora/footage/seams/planSeams.ts';
import type { FrameRate } from '@vantora/studio-contracts/exports/frameRate.ts';
import type { EpisodeRows } from '@vantora/studio-contracts/podcast/episode.ts';
import type { ProjectPath, Seconds, Size } from '@vantora/studio-contracts/units.ts';
import { mostOf } from '../framing/frameFace.ts';

/** What is known of a camera's file. */
export interface SeamFile extends Size {
  /** Of its content. */
  id: string;
  fps: FrameRate;
}

interface SeamParts {
  episode: Pick<EpisodeRows, 'rows' | 'keep' | 'words'>;
  files: ReadonlyMap<ProjectPath, SeamFile>;
  /** The frame rate that the blends are made for. */
  fps: FrameRate;
  /** Of the blends' pictures, which have the shape of the film. */
  frame: Size;
  /** How long a blend lasts at most. */
  span: Seconds;
  model: string;
  /** Cuts that the person wants to stay hard. */
  hand: readonly Seam['cut'][];
}

/** Times on the page are rounded one by one. */
const slip: Seconds = 0.002;

/** The cuts of an episode at which one camera goes on, and its picture would jump. */
export function episodeSeams({ episode, files, fps, frame, hand, model, span }: SeamParts): {
  seams: Seam[];
  /** Those within one camera that stay hard. */
  hard: HardCut[];
} {
  let at = 0;
  const cuts = episode.keep.map(({ end, start }) => Math.round((at += end - start) * 1000) / 1000);
  const onCut = (time: Seconds) => cuts.find((cut) => Math.abs(cut - time) < slip) ?? time;
  const clips = episode.rows.flatMap((row): TimelineClip[] => {
    const file = files.get(row.src);
    if (row.kind !== 'video' || row.portrait || row.split || row.join !== undefined || !file) return [];
    const crop = row.crop ?? cover(file, frame);
    return [
      {
        ...{ start: onCut(row.start), end: onCut(row.start + row.duration), track: row.track, rel: row.src },
        ...{ fps: file.fps, mediaStart: row.mediaStart, ...(crop && { crop }) },
      },
    ];
  });
  const { height, width } = frame;
  const ids = new Map([...files].map(([src, { id }]) => [src, id]));
  const { words } = episode;
  const plan = planSeams(cutEdges(episode.keep, clips), { span, words, model, fps, width, height, ids, hand });
  return { seams: plan.seams, hard: plan.hard.filter(({ why }) => why !== 'another camera') };
}

/** What a frame of another shape shows of a picture. */
function cover(picture: Size, frame: Size) {
  const { height, width } = mostOf(picture, frame.width / frame.height);
  return width > 0.995 && height > 0.995 ? undefined : { x: (1 - width) / 2, y: (1 - height) / 2, width, height };
}
