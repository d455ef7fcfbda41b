import { pipeInput } from '@vantora/ffmpeg/inputs.ts';
import { runFfmpeg } from '@vantora/ffmpeg/runFfmpeg.ts';
import type { Size } from '@vantora/studio-contracts/units.ts';

/** Makes up the frames between two. All are red, green and blue bytes. */
export interface JoinEngine {
  /** Another one makes other frames. */
  model: string;
  between: (
    ends: Size & { a: Uint8Array; b: Uint8Array; count: number },
    signal?: AbortSignal,
  ) => Promise<Uint8Array[]>;
}

/** Follows what has moved, with FFmpeg alone: enough for a head that has turned a little. */
export const motionEngine: JoinEngine = {
  model: 'motion-1',
  async between({ a, b, count, width, height }, signal) {
    const size = width * height * 3;
    // The filter looks two frames ahead.
    const input = pipeInput('-f', 'rawvideo', '-pix_fmt', 'rgb24', '-s', `${width}x${height}`, '-r', '1');
    const follow = `minterpolate=fps=${count + 1}:mi_mode=mci:mc_mode=aobmc:me_mode=bidir:vsbmc=1:scd=none`;
    const picture = ['-vf', `format=yuv444p,${follow},format=rgb24`, '-frames:v', String(count + 1)];
    const { output } = await runFfmpeg([...input, ...picture, '-f', 'rawvideo', 'pipe:1'], {
      ...{ signal, background: true },
      input: Buffer.concat([a, b, b, b]),
    });
    // The first one is the frame before them.
    return Array.from({ length: Math.floor(output.length / size) - 1 }, (_, at) =>
      output.subarray((at + 1) * size, (at + 2) * size),
    );
  },
};
