import { fileInput } from '@vantora/ffmpeg/inputs.ts';
import { toEvenSize } from '@vantora/ffmpeg/pictures.ts';
import { probe } from '@vantora/ffmpeg/probe.ts';
import { runFfmpeg } from '@vantora/ffmpeg/runFfmpeg.ts';
import type { Seconds } from '@vantora/studio-contracts/units.ts';
import { noteError } from '@vantora/system/reports/noteError.ts';
import { mkdtemp, rm, stat } from 'node:fs/promises';
import { tmpdir } from 'node:os';
import { join } from 'node:path';

/** What the service takes to read. */
export const mostReadBytes = 32e6;
/** A longer film is read from samples: so much of it, at the copy's rate, is never too large. */
const mostReadSeconds: Seconds = 180;
const samples = 12;
export const sampleSeconds: Seconds = mostReadSeconds / samples;

export interface Sampled {
  /** Where each sample begins in the film. */
  from: Seconds[];
  /** Of the film. */
  seconds: Seconds;
}

interface ReadCopy {
  sampled: Sampled | undefined;
  /** `done`: the copy can go. */
  make: () => Promise<{ file: string; done: () => Promise<void> }>;
}

const within = `scale='min(1280,iw)':'min(1280,ih)':force_original_aspect_ratio=decrease,${toEvenSize},setsar=1`;
const coding = [
  ...['-c:v', 'libx264', '-preset', 'veryfast', '-crf', '28', '-maxrate', '1200k', '-bufsize', '2400k'],
  ...['-pix_fmt', 'yuv420p', '-fpsmax', '30', '-map_metadata', '-1'],
];
const soundCoding = ['-c:a', 'aac', '-b:a', '64k', '-ac', '1'];

/** Evenly across the film. Nothing where it is read whole. */
const samplesOf = (seconds: Seconds): Sampled | undefined =>
  seconds > mostReadSeconds
    ? {
        seconds,
        from: Array.from({ length: samples }, (_, at) => (at * (seconds - sampleSeconds)) / (samples - 1)),
      }
    : undefined;

function sampledInputs(file: string, { from }: Sampled, hasSound: boolean): string[] {
  const inputs = from.flatMap((at) => fileInput(file, '-ss', at.toFixed(3), '-t', String(sampleSeconds)));
  const chains = from.flatMap((_, at) => [
    `[${at}:V:0]${within},setpts=PTS-STARTPTS[v${at}]`,
    ...(hasSound ? [`[${at}:a:0]aresample=async=1,asetpts=PTS-STARTPTS[a${at}]`] : []),
  ]);
  const all = from.map((_, at) => `[v${at}]${hasSound ? `[a${at}]` : ''}`).join('');
  chains.push(`${all}concat=n=${from.length}:v=1:a=${hasSound ? '1[v][a]' : '0[v]'}`);
  return [...inputs, '-filter_complex', chains.join(';'), '-map', '[v]', ...(hasSound ? ['-map', '[a]'] : [])];
}

/** How a video that is too long or too large to be read as it is becomes smaller; nothing for any other. */
export async function readCopyOf(file: string, signal: AbortSignal): Promise<ReadCopy | undefined> {
  const [{ size }, facts] = await Promise.all([stat(file), probe(file, signal).catch(() => undefined)]);
  const seconds = facts?.video && facts.seconds;
  if (!seconds || (size <= mostReadBytes && seconds <= mostReadSeconds)) return undefined;
  const sampled = samplesOf(seconds);
  const hasSound = Boolean(facts.audio);
  return {
    sampled,
    async make() {
      const folder = await mkdtemp(join(tmpdir(), 'vna-read-copy-'));
      const done = () => rm(folder, { recursive: true, force: true });
      try {
        const copy = join(folder, 'read.mp4');
        const input = sampled
          ? sampledInputs(file, sampled, hasSound)
          : [...fileInput(file), '-map', '0:V:0', ...(hasSound ? ['-map', '0:a:0'] : []), '-vf', within];
        await runFfmpeg([...input, ...coding, ...(hasSound ? soundCoding : []), copy], { signal });
        return { file: copy, done };
      } catch (failure) {
        await done();
        if (!signal.aborted) noteError(failure, 'referenceReadCopy');
        throw failure;
      }
    },
  };
}
