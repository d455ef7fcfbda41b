import { fileInput } from '@vantora/ffmpeg/inputs.ts';
import { runFfmpeg } from '@vantora/ffmpeg/runFfmpeg.ts';
import type { Seconds } from '@vantora/studio-contracts/units.ts';
import { planRate } from './planFrames.ts';
import { difference, type Signature } from './seamPlan.ts';

const [width, height] = [48, 27];

/** What a stretch of a video looks like, without its details. */
export async function readSignature(
  file: string,
  { seconds, start = 0 }: { start?: Seconds; seconds: Seconds },
  signal?: AbortSignal,
): Promise<Signature> {
  const picture = `fps=${planRate},scale=${width}:${height}:flags=area,format=gray`;
  const input = fileInput(file, '-ss', start.toFixed(4), '-t', seconds.toFixed(4));
  const { output } = await runFfmpeg([...input, '-an', '-vf', picture, '-f', 'rawvideo', 'pipe:1'], { signal });
  const size = width * height;
  return Array.from({ length: Math.floor(output.length / size) }, (_, at) =>
    output.subarray(at * size, (at + 1) * size),
  );
}

/** How far a take shows another place than the source: 0 for the same, up to 255. */
export function sceneDifference(source: Signature, take: Signature): number {
  const length = Math.min(source.length, take.length);
  if (!length) return 0;
  let sum = 0;
  for (let at = 0; at < length; at++) sum += difference(source[at]!, take[at]!);
  return Math.round((sum / length) * 10) / 10;
}
