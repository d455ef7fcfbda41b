/*
 * Feeds pictures to an FFmpeg encoder while the film's sound is made beside it, and leaves one
 * finished file. The caller hands over each picture with `write`, calls `finish` after the last,
 * and calls `end` however it went. Where the sound joins later, the encoder writes a part file
 * first and `finish` builds the output from it; otherwise the encoder writes the output directly.
 * The work running in the background shares one abort signal, and its first failure is kept to be
 * thrown at the next `write`.
 */
import { fileInput, pipeInput } from '@vantora/ffmpeg/inputs.ts';
import { runFfmpeg } from '@vantora/ffmpeg/runFfmpeg.ts';
import { type FfmpegOptions, startFfmpeg } from '@vantora/ffmpeg/startFfmpeg.ts';
import type { FrameRate } from '@vantora/studio-contracts/exports/frameRate.ts';
import type { RenderEvent } from '@vantora/studio-contracts/exports/toolLines.ts';
import { copyFile, rm } from 'node:fs/promises';
import { join } from 'node:path';
import type { FilmFacts, Pixels } from '../page/messages.ts';
import type { FilmSession } from './filmSession.ts';
import { containerArguments, type Encoding, pictureInput, videoArguments } from './formats.ts';
import { makeSound } from './makeSound.ts';

/** Less is not heard. */
const LEAST_TOLD_DB = 0.5;

export interface WrittenFilm {
  output: string;
  /** A folder for its parts. */
  scratch: string;
  encoding: Encoding;
  rate: FrameRate;
  /** Null: the pictures come as PNG. */
  pixels: Pixels | null;
  transparent: boolean;
  facts: FilmFacts;
  tell: (event: RenderEvent) => void;
}

/**
 * Takes a film's pictures and makes its file. A sound that was not made before is mixed and encoded meanwhile, and joins
 * them at the end; only ProRes, which is too large to be written twice, waits for it.
 */
export function startWriting(session: FilmSession, written: WrittenFilm) {
  const { output, scratch, encoding, rate, pixels, transparent, facts, tell } = written;
  const { format } = encoding;
  // Lets `end` stop this film's processes without aborting the session, whose own signal still
  // stops them too.
  const ending = new AbortController();
  const signal = AbortSignal.any([session.signal, ending.signal]);
  const [pictures, mix, sound] = [join(scratch, 'pictures'), join(scratch, 'mix.wav'), join(scratch, 'sound')];

  tell({ code: 'mix_sound' });
  const early = session.sound?.format === format ? session.sound : undefined;
  // The copy gives this film a sound file of its own, which `end` can delete while the session's
  // stays.
  const { isHeard, made } = early
    ? { isHeard: Promise.resolve(true), made: copyFile(early.file, sound).then(() => early) }
    : makeSound(session, { facts, format, folder: scratch, signal });
  const mixed = made.then((one) => {
    if (!one) return;
    const { loweredDb } = one;
    // A loudness lowered by 0.3 dB goes unmentioned; from 0.5 dB on it is told.
    tell({ code: 'mix_sound', done: 1, total: 1, ...(loweredDb >= LEAST_TOLD_DB && { loweredDb }) });
  });
  const withSound = [...fileInput(sound), '-map', '0:v', '-map', '1:a', '-c:a', 'copy'];
  const whole = [...containerArguments(encoding), output];

  const starting = isHeard.then(async (sounds) => {
    // An MP4 whose sound is still to be made joins later; with an early sound, or with none, it is
    // written in one go. A GIF takes the second step even when silent, since its colours are
    // chosen from the finished pictures.
    const joinsLater = format === 'gif' || (sounds && format !== 'mov' && !early);
    // The encoder reads the sound as an input here, so the file has to be complete before it
    // starts.
    if (!joinsLater) await mixed;
    const input = [
      ...pipeInput(...pictureInput(session.size, rate, pixels)),
      ...(sounds && !joinsLater ? withSound : []),
    ];
    const args = [
      ...input,
      ...videoArguments(encoding, transparent),
      ...(joinsLater ? ['-f', format === 'gif' ? 'mp4' : format, pictures] : whole),
    ];
    return { encoder: startFfmpeg(args, { signal, silenceMs: 600_000 }), joinsLater };
  });
  const atWork: Promise<unknown>[] = [mixed, starting.then(({ encoder }) => encoder.done)];
  let failure: unknown;
  // Handling each rejection at once keeps it from counting as unhandled while no one awaits it.
  // `??=` keeps the first reason, as later ones are often only its consequence.
  for (const work of atWork) work.catch((reason: unknown) => (failure ??= reason));

  return {
    /** Settles when the bytes may be used again. */
    async write(picture: Uint8Array) {
      if (failure) throw failure;
      await (await starting).encoder.write(picture);
    },
    async finish() {
      const { encoder, joinsLater } = await starting;
      encoder.finish();
      await Promise.all(atWork);
      if (!joinsLater) return;
      const total = facts.seconds;
      const onProgress = ({ seconds }: { seconds: number }) =>
        tell({ code: 'assemble', done: Math.min(seconds, total), total });
      // Added to `atWork` so that `end` also waits for this step before it deletes the files it
      // reads.
      atWork.push(
        format === 'gif'
          ? makeGif(pictures, whole, { signal, onProgress })
          : runFfmpeg([...fileInput(pictures), ...withSound, '-c:v', 'copy', ...whole], { signal }),
      );
      await Promise.all(atWork);
    },
    /** However it went, none of its processes and parts stays. */
    async end() {
      ending.abort();
      // The files are removed only once the processes have settled, since one still running could
      // write them again.
      await Promise.allSettled(atWork);
      await Promise.all([pictures, mix, sound].map((file) => rm(file, { force: true })));
    },
  };
}

/** Reads the pictures twice: a few of each second for the colours, then all of them. */
async function makeGif(pictures: string, output: string[], options: FfmpegOptions): Promise<void> {
  // Halving the width by nearest neighbour picks existing pixels, so no blended colours enter the
  // palette.
  const colours = [
    '-vf',
    'fps=4:eof_action=pass,scale=iw/2:-1:flags=neighbor,palettegen',
    '-c:v',
    'png',
    '-f',
    'image2pipe',
    'pipe:1',
  ];
  // The palette stays in memory as one PNG and becomes the second input of the next run through
  // its pipe.
  const palette = await runFfmpeg([...fileInput(pictures), ...colours], { signal: options.signal, silenceMs: 600_000 });
  const inputs = [...fileInput(pictures), ...pipeInput('-f', 'image2pipe', '-c:v', 'png')];
  const drawn = ['-lavfi', 'paletteuse=dither=bayer:bayer_scale=4:diff_mode=rectangle'];
  await runFfmpeg([...inputs, ...drawn, ...output], { ...options, input: palette.output });
}
