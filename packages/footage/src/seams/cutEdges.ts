import type { FrameRate } from '@vantora/studio-contracts/exports/frameRate.ts';
import type { Box, ProjectPath, Seconds, Span } from '@vantora/studio-contracts/units.ts';

/** What plays a camera's file, on the film's clock. */
export interface TimelineClip extends Span {
  /** A higher one covers those below. */
  track: number;
  rel: ProjectPath;
  fps: FrameRate;
  /** The second of the file that it begins with. */
  mediaStart: Seconds;
  /** The part of the picture that shows, as shares of it. */
  crop?: Box;
}

/** A whole number, so that a sum of many pieces stays exact. */
type Microseconds = number;

interface EdgeClip extends TimelineClip {
  from: Microseconds;
  to: Microseconds;
}

/** Where two kept pieces meet. */
export interface CutEdge {
  at: Microseconds;
  /** Plays just before, and just after. */
  out: EdgeClip | undefined;
  in: EdgeClip | undefined;
  /** Others that show there as well. */
  rivals: EdgeClip[];
}

const micros = (seconds: Seconds): Microseconds => Math.round(seconds * 1e6);

/** `pieces`: what was kept of a recording, one after another in the film; one edge fewer. */
export function cutEdges(pieces: readonly Span[], clips: readonly TimelineClip[], begin: Seconds = 0): CutEdge[] {
  const placed = clips.map((clip): EdgeClip => ({ ...clip, from: micros(clip.start), to: micros(clip.end) }));
  let end = begin;
  const ends = pieces.map((piece) => {
    end += piece.end - piece.start;
    return Math.round(end * 1000) * 1000;
  });
  const topOf = (found: EdgeClip[]) => found.toSorted((a, b) => b.track - a.track)[0];
  return ends.slice(0, -1).map((at, index) => {
    const out = topOf(placed.filter(({ from, to }) => from < at && to >= at));
    const next = topOf(placed.filter(({ from, to }) => from <= at && to > at));
    const track = Math.min(out?.track ?? Infinity, next?.track ?? Infinity);
    const [since, until] = [ends[index - 1] ?? micros(begin), ends[index + 1]!];
    const rivals = placed.filter(
      (clip) => clip !== out && clip !== next && clip.track >= track && clip.from < until && clip.to > since,
    );
    return { at, out, in: next, rivals };
  });
}
