import { fileInput } from '@vantora/ffmpeg/inputs.ts';
import { runFfmpeg } from '@vantora/ffmpeg/runFfmpeg.ts';
import { METER, readLoudness } from '@vantora/studio-server/media/loudness.ts';
import { rm, writeFile } from 'node:fs/promises';
import type { OpenFilm } from '../film/openFilm.ts';
import type { SoundClip } from '../page/messages.ts';
import { levelSound } from './levelSound.ts';
import { RenderFailure } from './renderFailure.ts';
import { type HeardClip, readsFrom, soundGraph } from './soundGraph.ts';

/** Windows takes 32,000 letters for a whole command line. */
const LONGEST_ARGUMENT = 12_000;

export interface MixParts {
  seconds: number;
  fileOf: (clip: SoundClip) => string;
  signal: AbortSignal;
}

/** Those that have a sound, and time to play it. None is left out without a word. */
export async function heardClips(
  clips: readonly SoundClip[],
  { factsOf, pathOf }: Pick<OpenFilm, 'factsOf' | 'pathOf'>,
  note: (sentence: string) => void,
): Promise<HeardClip[]> {
  const facts = await Promise.all(clips.map(factsOf));
  return clips.flatMap((clip, index) => {
    if (!(clip.end > clip.start)) return [];
    const [media, path] = [facts[index], pathOf(clip)];
    if (media) return media.audio ? { ...clip, stream: media.audio.number, channels: media.audio.channels } : [];
    if (!URL.canParse(path)) throw new RenderFailure('source_missing', `The sound ${path} could not be read.`);
    const name = new URL(path).pathname.split('/').at(-1)!.slice(0, 60);
    note(`The sound ${name} is no file of the project, so it is not in the video.`);
    return [];
  });
}

/**
 * Writes all that is heard into one file, as long as the film and as loud as films are heard. Answers by how many decibels
 * that made it quieter.
 */
export async function mixSound(
  heard: readonly HeardClip[],
  output: string,
  { seconds, fileOf, signal }: MixParts,
): Promise<number> {
  const inputs = heard.flatMap((clip) => {
    const from = readsFrom(clip);
    return fileInput(
      fileOf(clip),
      '-vn',
      ...(clip.loops && clip.mediaStart === 0 ? ['-stream_loop', '-1'] : []),
      ...(from ? ['-ss', String(from)] : []),
    );
  });
  const text = `${soundGraph(heard, seconds)};[mix]${METER}[heard]`;
  const script = output.replace(/\.wav$/, '.graph');
  const graph = [
    ...(text.length > LONGEST_ARGUMENT ? ['-filter_complex_script', script] : ['-filter_complex', text]),
    '-map',
    '[heard]',
  ];
  // Sounds that are too loud together lose nothing in floating point.
  const mix = output.replace(/\.wav$/, '.mix');
  const coding = ['-loglevel', 'info', '-c:a', 'pcm_f32le', '-rf64', 'auto', '-f', 'wav', mix];
  try {
    if (text.length > LONGEST_ARGUMENT) await writeFile(script, text);
    const { log } = await runFfmpeg([...inputs, ...graph, ...coding], { signal, silenceMs: 300_000 });
    return await levelSound(mix, output, { seconds, heard: readLoudness(log), signal });
  } finally {
    await Promise.all([mix, script].map((file) => rm(file, { force: true })));
  }
}
