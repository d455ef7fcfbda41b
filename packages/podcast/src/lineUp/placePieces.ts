import type { FileSeconds, RecordingSeconds } from '@vantora/studio-contracts/podcast/clocks.ts';
import type { SessionFile } from '@vantora/studio-contracts/podcast/recordingSession.ts';
import type { FittedClock } from './fitClock.ts';

/** A piece plays at its own speed, so it may be off by this much at either end. */
const mostOff: FileSeconds = 0.003;

const rounded = (seconds: number) => Math.round(seconds * 1e5) / 1e5;

/**
 * A file as pieces that lie right on the recording's clock. Each plays as it was filmed; a clock that runs differently
 * makes a new piece before anybody could notice. Pieces of one stretch follow each other without a gap.
 */
export function placePieces(
  { drift, stretches }: Pick<FittedClock, 'drift' | 'stretches'>,
  duration: FileSeconds,
): SessionFile['segments'] {
  const pieces = stretches.flatMap(({ from, offset }, at) => {
    const to = stretches[at + 1]?.from ?? duration;
    const inRecording = (time: FileSeconds): RecordingSeconds => time + offset + drift * time;
    const count = Math.max(1, Math.ceil(((to - from) * Math.abs(drift)) / (2 * mostOff)));
    const edge = (piece: number) => from + ((to - from) * piece) / count;
    return Array.from({ length: count }, (_, piece) => {
      const [start, end] = [rounded(inRecording(edge(piece))), rounded(inRecording(edge(piece + 1)))];
      // Right in its middle. Before the file's first frame, and after its last, there is nothing to play.
      const mediaStart = (edge(piece) + edge(piece + 1) - end + start) / 2;
      const early = Math.max(0, -mediaStart);
      const late = Math.max(0, mediaStart + end - start - duration);
      return {
        start: rounded(start + early),
        mediaStart: rounded(mediaStart + early),
        duration: rounded(end - start - early - late),
      };
    });
  });
  // Where the recorder lost a moment, the camera has it twice.
  return pieces.map((piece, at) => {
    const next = pieces[at + 1]?.start ?? Infinity;
    return { ...piece, duration: rounded(Math.min(piece.duration, next - piece.start)) };
  });
}
