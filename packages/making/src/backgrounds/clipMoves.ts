import { cameraPathOf } from '@vantora/ffmpeg/pieces/cameraPath.ts';
import { grayFrames, spacedGrayFrames } from '@vantora/ffmpeg/pieces/grayFrames.ts';
import type { Seconds } from '@vantora/studio-contracts/units.ts';
import { setImmediate as turn } from 'node:timers/promises';
import type { Move } from './plate.ts';

/** So much of a clip is looked at for one camera move. */
export const windowSeconds: Seconds = 15;
const sampleSeconds: Seconds = 2;
const pairsEachSecond = 6;
/** Slower, it is a hand that breathes. */
const leastRate = 0.02;

/** Only the axis on which the picture moves most counts. */
async function moveIn(file: string, start: Seconds, signal: AbortSignal): Promise<Record<Move['axis'], number>> {
  const seen = await grayFrames(file, { start, seconds: sampleSeconds, rate: pairsEachSecond, signal });
  const sum = { x: 0, y: 0, z: 0 };
  const pairs = Math.max(1, seen.frames.length - 1);
  for (let at = 1; at < seen.frames.length; at++) {
    // Two pictures at a time: comparing them all would hold everything else up.
    const { x, y, z } = cameraPathOf({ ...seen, frames: seen.frames.slice(at - 1, at + 1) });
    sum.x += x[1]! / seen.w;
    sum.y += y[1]! / seen.w;
    sum.z += z[1]! - 1;
    await turn();
    signal.throwIfAborted();
  }
  const each = pairsEachSecond / pairs;
  return { x: sum.x * each, y: sum.y * each, z: sum.z * each };
}

/** How the camera moves in each stretch of a clip; null where it stands. Nothing when it never moves. */
export async function clipMoves(
  file: string,
  { seconds, start }: { start: Seconds; seconds: Seconds },
  signal: AbortSignal,
): Promise<(Move | null)[] | null> {
  const moves: (Move | null)[] = [];
  for (let at = 0; at < seconds; at += windowSeconds) {
    const length = Math.min(windowSeconds, seconds - at);
    const rates = await moveIn(file, start + at + Math.max(0, length - sampleSeconds) / 2, signal);
    const axis = (['x', 'y', 'z'] as const).toSorted((one, other) => Math.abs(rates[other]) - Math.abs(rates[one]))[0]!;
    moves.push(Math.abs(rates[axis]) < leastRate ? null : { axis, rate: rates[axis] });
  }
  return moves.some(Boolean) ? moves : null;
}

/** How fast a take moves along an axis. */
export async function takeRate(
  file: string,
  axis: Move['axis'],
  { part, seconds }: { part: 'start' | 'middle' | 'end'; seconds: Seconds },
  signal: AbortSignal,
): Promise<number> {
  const last = Math.max(0, seconds - sampleSeconds);
  return (await moveIn(file, { start: 0, middle: last / 2, end: last }[part], signal))[axis];
}

export async function opensDark(file: string, signal: AbortSignal): Promise<boolean> {
  const { frames } = await spacedGrayFrames(file, { count: 1, signal });
  const [first] = frames;
  return first !== undefined && first.reduce((sum, value) => sum + value, 0) / first.length < 16;
}
