import { fileInput } from '@vantora/ffmpeg/inputs.ts';
import { runFfmpeg } from '@vantora/ffmpeg/runFfmpeg.ts';
import type { Folder } from '@vantora/studio-contracts/units.ts';
import { createReadStream, createWriteStream } from 'node:fs';
import { join } from 'node:path';
import { pipeline } from 'node:stream/promises';
import type { ScreenStudioTrack } from './readScreenStudioProject.ts';

/** A track as one file that plays anywhere. One that is kept in pieces is put together in `scratch`. */
export async function placeableTrack(
  { file, parts }: ScreenStudioTrack,
  { scratch, name, signal }: { scratch: Folder; name: string; signal: AbortSignal },
): Promise<string> {
  if (!parts) return file;
  const joined = join(scratch, `${name}-joined.mp4`);
  const whole = join(scratch, `${name}.mp4`);
  // Fragments of such a file are valid behind each other as they are.
  for (const [at, part] of parts.entries())
    await pipeline(createReadStream(part), createWriteStream(joined, { flags: at ? 'a' : 'wx' }), { signal });
  await runFfmpeg([...fileInput(joined), '-c', 'copy', '-movflags', '+faststart', whole], { signal });
  return whole;
}
