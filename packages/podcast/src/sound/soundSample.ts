import { fileInput } from '@vantora/ffmpeg/inputs.ts';
import { runFfmpeg } from '@vantora/ffmpeg/runFfmpeg.ts';
import type { FileSeconds } from '@vantora/studio-contracts/podcast/clocks.ts';
import type { Seconds } from '@vantora/studio-contracts/units.ts';

const sampleSeconds: Seconds = 4;
const snippetSeconds: Seconds = 4;

const addressOf = (kind: string, bytes: Buffer) => `data:${kind};base64,${bytes.toString('base64')}`;

/** A few seconds of one sound, as an address that a page can play. Quiet microphones are brought up. */
export async function soundSample(file: string, start: FileSeconds): Promise<string | null> {
  const from = ['-ss', start.toFixed(3), '-t', String(sampleSeconds)];
  const sound = ['-vn', '-ac', '1', '-af', 'dynaudnorm=p=0.7,afade=d=0.05', '-c:a', 'libmp3lame', '-b:a', '96k'];
  const { output } = await runFfmpeg([...fileInput(file, ...from), ...sound, '-f', 'mp3', 'pipe:1']);
  return output.length > 0 ? addressOf('audio/mpeg', output) : null;
}

/** A few seconds of a camera's working copy around a moment, with its sound; null where it has none there. */
export async function pictureSnippet(file: string, at: FileSeconds): Promise<string | null> {
  const from = ['-ss', Math.max(0, at - snippetSeconds / 2).toFixed(3), '-t', String(snippetSeconds)];
  const picture = ['-vf', 'scale=480:-2,format=yuv420p', '-c:v', 'libx264', '-preset', 'veryfast', '-crf', '28'];
  const parts = ['-c:a', 'aac', '-b:a', '96k', '-movflags', 'frag_keyframe+empty_moov+default_base_moof', '-f', 'mp4'];
  const found = await runFfmpeg([...fileInput(file, ...from), ...picture, ...parts, 'pipe:1']).catch(() => undefined);
  return found?.output.includes('moof') ? addressOf('video/mp4', found.output) : null;
}
