import { fileInput } from '@vantora/ffmpeg/inputs.ts';
import { MediaFailure } from '@vantora/ffmpeg/failure.ts';
import { probe } from '@vantora/ffmpeg/probe.ts';
import { runFfmpeg } from '@vantora/ffmpeg/runFfmpeg.ts';
import type { Stretch, WatchedVideo } from './check.ts';

/** Darker than any ground that a film is given on purpose: deep navy is no black. */
const black = 'blackdetect=d=0.04:pix_th=0.05';
const still = 'freezedetect=n=-60dB:d=0.15';

/** Looks for black and for stillness in one go: reading the pictures is what takes the time. */
export async function watchVideo(file: string, signal?: AbortSignal): Promise<WatchedVideo> {
  const facts = await probe(file, signal);
  if (!facts.video?.width || !facts.seconds) throw new MediaFailure('no picture', { reason: 'invalid' });
  const filters = ['-an', '-vf', `${black},${still}`, '-f', 'null', '-'];
  const { log } = await runFfmpeg(['-loglevel', 'info', ...fileInput(file), ...filters], { signal, background: true });
  const stretches = (name: string) => stretchesIn(log, name, facts.seconds!);
  return { facts, black: stretches('black'), still: stretches('freeze') };
}

/** One without an end lasts as long as the video. */
export function stretchesIn(log: string, name: string, end: number): Stretch[] {
  const stretches: Stretch[] = [];
  for (const [, which, at] of log.matchAll(new RegExp(String.raw`${name}_(start|end)\s*[:=]\s*([\d.]+)`, 'g'))) {
    const last = stretches.at(-1);
    if (which === 'start') stretches.push({ start: Number(at), end });
    else if (last) last.end = Number(at);
  }
  return stretches;
}
