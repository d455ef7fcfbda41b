import { fileInput } from '@vantora/ffmpeg/inputs.ts';
import type { MediaFacts } from '@vantora/ffmpeg/probe.ts';
import { runFfmpeg } from '@vantora/ffmpeg/runFfmpeg.ts';
import { METER, readLoudness } from '@vantora/studio-server/media/loudness.ts';
import { rm } from 'node:fs/promises';
import type { SoundClip } from '../page/messages.ts';
import { levelSound } from './levelSound.ts';
import { type HeardClip, soundGraph } from './soundGraph.ts';

export interface MixParts {
  seconds: number;
  fileOf: (clip: SoundClip) => string;
  factsOf: (clip: SoundClip) => Promise<MediaFacts | null>;
  signal: AbortSignal;
}

/**
 * Writes all that is heard into one file, as long as the film and as loud as films are heard. Answers by how many decibels
 * that made it quieter; nothing when there is nothing to hear.
 */
export async function mixSound(
  clips: readonly SoundClip[],
  output: string,
  { seconds, fileOf, factsOf, signal }: MixParts,
): Promise<number | undefined> {
  const facts = await Promise.all(clips.map(factsOf));
  const heard: HeardClip[] = clips.flatMap((clip, index) => {
    const audio = facts[index]?.audio;
    return audio && clip.end > clip.start ? { ...clip, stream: audio.number } : [];
  });
  if (heard.length === 0) return undefined;
  const inputs = heard.flatMap((clip) => fileInput(fileOf(clip), ...(clip.loops ? ['-stream_loop', '-1'] : [])));
  const graph = ['-filter_complex', `${soundGraph(heard, seconds)};[mix]${METER}[heard]`, '-map', '[heard]'];
  // Sounds that are too loud together lose nothing in floating point.
  const mix = `${output}.mix`;
  const coding = ['-loglevel', 'info', '-c:a', 'pcm_f32le', '-rf64', 'auto', '-f', 'wav', mix];
  const { log } = await runFfmpeg([...inputs, ...graph, ...coding], { signal, silenceMs: 300_000 });
  const lowered = await levelSound(mix, output, { seconds, heard: readLoudness(log), signal });
  await rm(mix);
  return lowered;
}
