/*
 * Turns the levels of a recording's microphones into a list of who speaks when. Frame by frame,
 * the microphone that is well above its own quiet and clearly ahead of the next one gets the
 * frame. Frames of one seat are joined over short gaps, and only then are runs that are too short
 * dropped.
 */
import type { RecordingSeconds } from '@vantora/studio-contracts/podcast/clocks.ts';
import type { Seat } from '@vantora/studio-contracts/podcast/recordingSession.ts';
import type { Seconds } from '@vantora/studio-contracts/units.ts';
import type { SpeakerTurn } from '../people/seatsOfTurns.ts';

/** One microphone on the recording's clock. */
export interface SpeakerTrack {
  seat: Seat;
  start: RecordingSeconds;
  hop: Seconds;
  /** In decibels. */
  levels: readonly number[];
}

/** Decibels over a microphone's own quiet. */
const rise = 10;
/** Decibels over the next one: the others hear them too. */
const lead = 3;
const bridged: Seconds = 0.5;
const shortest: Seconds = 0.6;

/** Who speaks when, by the microphones of one recording: whoever is clearly the loudest. */
export function turnsOf(tracks: readonly SpeakerTrack[]): SpeakerTurn[] {
  const [first] = tracks;
  if (!first) return [];
  // The clock of the first track is used for all, so the tracks must share their start and hop.
  const { hop, start } = first;
  // A microphone's quiet is the level that a fifth of its frames lie below: with 120 frames, the
  // one at index 24 when sorted.
  const floors = tracks.map(({ levels }) => levels.toSorted((a, b) => a - b)[Math.floor(levels.length * 0.2)] ?? 0);
  const runs: { seat: Seat; from: number; to: number }[] = [];
  const frames = Math.min(...tracks.map(({ levels }) => levels.length));
  for (let frame = 0; frame < frames; frame++) {
    let [top, next] = [-1, -1];
    // No track counts as -Infinity, so a microphone that alone is above its quiet leads by any
    // measure.
    const levelOf = (track: number) => (track < 0 ? -Infinity : tracks[track]!.levels[frame]!);
    for (const [track, floor] of floors.entries()) {
      const level = levelOf(track);
      if (level < floor + rise) continue;
      if (level > levelOf(top)) [top, next] = [track, top];
      else if (level > levelOf(next)) next = track;
    }
    // The check for no top comes first: -Infinity less -Infinity is NaN, which would pass the
    // second test.
    if (top < 0 || levelOf(top) - levelOf(next) < lead) continue;
    const { seat } = tracks[top]!;
    const last = runs.at(-1);
    // `to` is exclusive, so at a hop of 0.1 five empty frames are still bridged; half a hop
    // absorbs rounding. Only the last run is looked at, so a run of another seat in between ends
    // the turn.
    if (last?.seat === seat && (frame - last.to) * hop <= bridged + hop / 2) last.to = frame + 1;
    else runs.push({ seat, from: frame, to: frame + 1 });
  }
  // Rounded to milliseconds, as sums like 100 + 3 * 0.1 may not come out even.
  const at = (frame: number) => Math.round((start + frame * hop) * 1000) / 1000;
  return runs
    .filter(({ from, to }) => (to - from) * hop >= shortest - 1e-9)
    .map(({ from, seat, to }) => ({ seat, start: at(from), end: at(to) }));
}
