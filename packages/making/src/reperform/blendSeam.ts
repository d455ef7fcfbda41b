/*
 * Makes a clip of `seamFrames` pictures that leads from one take into the next. Both takes are
 * decoded to raw RGB for the same stretch of the timeline and paired picture by picture, and the
 * motion engine supplies a picture between each pair. The results are encoded to a file in
 * `folder`, whose path is returned.
 */
import { abilities } from '@vantora/ffmpeg/abilities.ts';
import { fileInput, pipeInput } from '@vantora/ffmpeg/inputs.ts';
import { runFfmpeg } from '@vantora/ffmpeg/runFfmpeg.ts';
import { motionEngine } from '@vantora/footage/seams/joinEngine.ts';
import type { Size } from '@vantora/studio-contracts/units.ts';
import { join } from 'node:path';
import { planRate } from './planFrames.ts';
import { type Segment, seamFrames } from './seamPlan.ts';

/** The same way there and back: nothing is made of what a file says about its colours. */
const matrix = 'color_matrix=bt601';

/** From one take into the next, frame by frame: each lies a little nearer to the second. */
export async function blendSeam(
  before: Segment,
  after: Segment,
  { folder, picture, signal, size }: { folder: string; picture: string; size: Size; signal: AbortSignal },
): Promise<string> {
  if (!(await abilities()).filters.has('minterpolate')) throw new Error('this FFmpeg makes up no frames');
  const bytes = size.width * size.height * 3;
  async function read({ file, offset, start }: Segment): Promise<Uint8Array[]> {
    // `after.from` lies on the shared timeline; taking off the segment's start and adding its
    // offset gives the frame inside its file. With from 100, start 40 and offset 5, reading begins
    // at frame 65.
    const first = Math.max(0, after.from - start + offset);
    const cut = `fps=${planRate},trim=start_frame=${first}:end_frame=${first + seamFrames},${picture}`;
    const { output } = await runFfmpeg(
      [
        ...[...fileInput(file), '-an', '-vf', `${cut},scale=in_${matrix}:in_range=tv,format=rgb24`],
        ...['-f', 'rawvideo', 'pipe:1'],
      ],
      { signal },
    );
    const count = Math.floor(output.length / bytes);
    if (!count) throw new Error('a take has no picture at its seam');
    // A take that ends early repeats its last whole picture: with 3 decoded, positions 3 and up
    // show picture 2. Both lists thus have the same length for the pairing.
    return Array.from({ length: seamFrames }, (_, at) => {
      const from = Math.min(at, count - 1) * bytes;
      return output.subarray(from, from + bytes);
    });
  }
  const [from, to] = await Promise.all([read(before), read(after)]);
  const frames = await Promise.all(
    from.map(async (a, at) => {
      // Of the `seamFrames` steps asked for each pair, only the one at the pair's own position is
      // used, so the blend advances with time.
      const between = await motionEngine.between({ a, b: to[at]!, count: seamFrames, ...size }, signal);
      return between[at] ?? a;
    }),
  );
  const output = join(folder, `seam-${after.name}.mp4`);
  const input = pipeInput(
    ...['-f', 'rawvideo', '-pix_fmt', 'rgb24', '-s', `${size.width}x${size.height}`, '-r', String(planRate)],
  );
  await runFfmpeg(
    [
      ...[...input, '-vf', `scale=out_${matrix}:out_range=tv,format=yuv420p`, '-c:v', 'libx264', '-crf', '12'],
      ...['-f', 'mp4', output],
    ],
    { signal, input: Buffer.concat(frames) },
  );
  return output;
}
