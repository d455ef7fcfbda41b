import type { EpisodeSpan, RecordingSeconds, RecordingSpan } from '@vantora/studio-contracts/podcast/clocks.ts';
import type { EpisodeRow } from '@vantora/studio-contracts/podcast/episode.ts';
import type { CameraLabels, PlacedClip, SessionAnalysis } from '@vantora/studio-contracts/podcast/recordingSession.ts';
import type { ProjectPath, Seconds } from '@vantora/studio-contracts/units.ts';
import { SEAM_FADES } from '@vantora/studio-contracts/words/cutRecords.ts';
import { roundTime } from '@vantora/studio-contracts/words/wordTime.ts';
import type { CloseUp } from '../framing/closeups.ts';
import { shotsToPieces } from '../framing/shotsToPieces.ts';
import { clipsOverKeep } from '../plan/clipsOverKeep.ts';
import { silencedClips } from '../plan/silencedClips.ts';
import { without } from '../plan/pauses.ts';

export interface RowParts {
  analysis: SessionAnalysis;
  labels: CameraLabels | undefined;
  keep: readonly RecordingSpan[];
  /** Where the sound is silenced. */
  mutes: readonly RecordingSpan[];
  /** Who is seen from near by, and when. */
  closeups: readonly CloseUp[];
  /** The recorder's files, on the recording's clock. */
  sounds: readonly { rel: string; start: RecordingSeconds; duration: Seconds }[];
  /** The project's copy of a recorded file. */
  srcOf: (kind: 'video' | 'audio', rel: string) => ProjectPath;
  /** Whether the sound is quiet at a moment that is cut. */
  isQuietAt: (at: RecordingSeconds) => boolean;
}

/** Below all pictures. Each camera has a track of its own, the one of everybody the lowest. */
const soundTrack = 0;
const wideTrack = 1;

export const lengthOfKeep = (keep: readonly RecordingSpan[]): Seconds =>
  roundTime(keep.reduce((sum, { start, end }) => sum + end - start, 0));

/** The recorded clips, each moment of them where the file's own clock has it. */
export function clipsInStep({ cameras, session }: SessionAnalysis, nudges: Record<string, number> = {}): PlacedClip[] {
  const speeds = new Map(cameras.flatMap(({ runs }) => runs.flat().map(({ rel, s }) => [rel, s] as const)));
  return session.clips.flatMap((clip) => {
    const speed = speeds.get(clip.rel) ?? 1;
    const start = clip.start + (nudges[clip.camera] ?? 0) / 1000;
    // A clock that runs wrong by a ten-thousandth is a frame off after seven minutes: then the clip is set right anew.
    const parts = Math.max(1, Math.ceil((Math.abs(speed - 1) * clip.duration) / mostDrift));
    const duration = clip.duration / parts;
    return Array.from({ length: parts }, (_, part) => ({
      ...clip,
      start: start + part * duration,
      duration,
      mediaStart: clip.mediaStart + part * duration * speed,
    }));
  });
}
const mostDrift: Seconds = 0.008;

/** What the page plays: the recorder's sound, and at each moment one picture. */
export function rowsOfEpisode(parts: RowParts & { clips: readonly PlacedClip[] }): EpisodeRow[] {
  const { analysis, closeups, clips, keep, labels, srcOf } = parts;
  const total = lengthOfKeep(keep);
  const wide = labels?.wide ?? null;
  const others = analysis.cameras.map(({ name }) => name).filter((name) => name !== wide);
  const trackOf = (camera: string) => (camera === wide ? wideTrack : wideTrack + 1 + others.indexOf(camera));

  const rows = closeups.map(({ camera, crop, rel, seat, split, style, ...times }): EpisodeRow => ({
    ...{ kind: 'video', src: srcOf('video', rel), ...rounded(times), track: trackOf(camera) },
    ...{ camera, seat, style, crop, ...(split && { split }) },
  }));
  // Where nobody is seen from near by, everybody is; and where that camera stood still, whichever ran.
  for (const camera of [...(wide === null ? [] : [wide]), ...others]) {
    const open = without({ start: 0, end: total }, rows.map(spanOf)).filter(
      ({ start, end }) => end - start > shortestHole,
    );
    if (open.length === 0) break;
    const shots = open.map((span) => ({ ...span, camera, seat: null, zoom: 1 }));
    for (const { rel, seat, zoom: _, ...piece } of shotsToPieces({ shots, wide, clips, keep, includeWide: true }))
      rows.push({ kind: 'video', src: srcOf('video', rel), ...piece, ...rounded(piece), track: trackOf(camera), seat });
  }
  rows.sort((a, b) => a.start - b.start);
  return [...soundRows(parts), ...rows];
}
const shortestHole: Seconds = 0.02;

const spanOf = ({ start, duration }: { start: Seconds; duration: Seconds }): EpisodeSpan => ({
  start,
  end: start + duration,
});

/** Ends are rounded, not lengths: else a thousand pieces drift apart. */
function rounded({ start, duration, mediaStart }: { start: Seconds; duration: Seconds; mediaStart: Seconds }) {
  const from = roundTime(start);
  return { start: from, duration: roundTime(roundTime(start + duration) - from), mediaStart: roundTime(mediaStart) };
}

function soundRows({ sounds, keep, mutes, srcOf, isQuietAt }: RowParts): EpisodeRow[] {
  const clips = sounds.map((sound) => ({ ...sound, mediaStart: 0 }));
  const silenced = silencedClips(clips, mutes, { fade: SEAM_FADES.quiet });
  const fadeAt = (time: RecordingSeconds) => (isQuietAt(time) ? SEAM_FADES.quiet : SEAM_FADES.loud);
  return clipsOverKeep(silenced, keep, { fade: SEAM_FADES.loud }).map(
    ({ rel, silent, fadeIn, fadeOut, ...times }): EpisodeRow => {
      const from = sounds.find((sound) => sound.rel === rel)!.start + times.mediaStart;
      const fade = (asked: Seconds | undefined, at: RecordingSeconds) =>
        asked === undefined ? undefined : roundTime(Math.min(asked, fadeAt(at)));
      const [into, out] = [fade(fadeIn, from), fade(fadeOut, from + times.duration)];
      return {
        ...{ kind: 'audio', src: srcOf('audio', rel), ...rounded(times), track: soundTrack },
        ...(into !== undefined && { fadeIn: into }),
        ...(out !== undefined && { fadeOut: out }),
        ...(silent && { silent }),
      };
    },
  );
}
