import { fileInput } from '@vantora/ffmpeg/inputs.ts';
import type { MediaFacts } from '@vantora/ffmpeg/probe.ts';
import { runFfmpeg } from '@vantora/ffmpeg/runFfmpeg.ts';
import type { SoundClip } from '../page/messages.ts';
import { type HeardClip, soundGraph } from './soundGraph.ts';

export interface MixParts {
  seconds: number;
  fileOf: (clip: SoundClip) => string;
  factsOf: (clip: SoundClip) => Promise<MediaFacts | null>;
  signal: AbortSignal;
}

/** Writes all that is heard into one file, as long as the film. False when there is nothing to hear. */
export async function mixSound(
  clips: readonly SoundClip[],
  output: string,
  { seconds, fileOf, factsOf, signal }: MixParts,
): Promise<boolean> {
  const facts = await Promise.all(clips.map(factsOf));
  const heard: HeardClip[] = clips.flatMap((clip, index) => {
    const audio = facts[index]?.audio;
    return audio && clip.end > clip.start ? { ...clip, stream: audio.number } : [];
  });
  if (heard.length === 0) return false;
  const inputs = heard.flatMap((clip) => fileInput(fileOf(clip), ...(clip.loops ? ['-stream_loop', '-1'] : [])));
  const graph = ['-filter_complex', soundGraph(heard, seconds), '-map', '[mix]'];
  await runFfmpeg([...inputs, ...graph, '-c:a', 'pcm_s16le', '-rf64', 'auto', output], { signal, silenceMs: 300_000 });
  return true;
}
