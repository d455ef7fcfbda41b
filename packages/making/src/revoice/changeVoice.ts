import { MediaFailure } from '@vantora/ffmpeg/failure.ts';
import { fileInput, pipeInput } from '@vantora/ffmpeg/inputs.ts';
import { mixOf } from '@vantora/ffmpeg/mixOf.ts';
import { runFfmpeg } from '@vantora/ffmpeg/runFfmpeg.ts';
import type { Seconds, Span } from '@vantora/studio-contracts/units.ts';
import { readFile } from 'node:fs/promises';
import { join } from 'node:path';
import { heardRate, likeBefore } from './likeBefore.ts';

interface Change {
  /** Where in the recording it begins. */
  start: Seconds;
  seconds: Seconds;
  /** When the new voice is heard in place of the old one. */
  turns: readonly Span[];
  /** Holds `sound.wav`, the recording's own sound; `film.mp4` will lie there. */
  work: string;
  /** What is heard under the words, as `roomTone` gives it; nothing where they stand alone. */
  tone: Float32Array | undefined;
  signal: AbortSignal;
}

const maskRate = 1000;
/** A voice comes and goes within it. */
const fade: Seconds = 0.02;

/** How much of the new voice is heard at each moment, for both ears. */
function maskOf(turns: readonly Span[], seconds: Seconds): Float32Array {
  const mask = new Float32Array(2 * Math.ceil(seconds * maskRate));
  for (const { end, start } of turns) {
    for (let at = Math.ceil(start * maskRate); at < end * maskRate; at++) {
      const inside = Math.min(1, Math.min(at / maskRate - start, end - at / maskRate) / fade);
      mask.fill(0.5 - 0.5 * Math.cos(Math.PI * inside), 2 * at, 2 * at + 2);
    }
  }
  return mask;
}

/** The film of a recording, with another voice in it. */
export async function changeVoice(
  recording: string,
  voice: string,
  { seconds, signal, start, tone, turns, work }: Change,
): Promise<void> {
  const at = (name: string) => join(work, name);
  const length = ['-t', String(seconds)];
  const stereo = 'aresample=48000,aformat=sample_fmts=fltp:channel_layouts=stereo';
  const parts = [
    '[2:a]asplit[now][early]',
    `[early]aeval=exprs='1-val(0)|1-val(1)':c=same,${stereo}[else]`,
    `[now]${stereo},asplit=3[then][there][meanwhile]`,
    `[0:a]${stereo},asplit[one][other]`,
    `[1:a]${stereo},apad[new]`,
    '[one][then]amultiply[before]',
    '[other][else]amultiply[others]',
    ...(tone
      ? [
          `[3:a]aloop=-1:${tone.length / 2},${stereo}[room]`,
          '[room][meanwhile]amultiply[under]',
          `[others][under]${mixOf(2, 'first')}[rest]`,
        ]
      : ['[meanwhile]anullsink', '[others]anull[rest]']),
    '[new][there]amultiply,asplit[voice][heard]',
  ];
  const samples = ['-ac', '1', '-ar', String(heardRate), '-f', 'f32le'];
  const outputs = [
    ...['-map', '[rest]', ...length, at('rest.wav'), '-map', '[voice]', ...length, at('voice.wav')],
    ...['-map', '[before]', ...length, ...samples, at('before'), '-map', '[heard]', ...length, ...samples, at('heard')],
  ];
  if (tone)
    await runFfmpeg([...pipeInput('-f', 'f32le', '-ar', '48000', '-ac', '2'), '-c:a', 'pcm_f32le', at('room.wav')], {
      ...{ signal, input: new Uint8Array(tone.buffer, tone.byteOffset, tone.byteLength) },
    });
  await runFfmpeg(
    [
      ...[...fileInput(at('sound.wav')), ...fileInput(voice)],
      ...pipeInput('-f', 'f32le', '-ar', String(maskRate), '-ac', '2'),
      ...(tone ? fileInput(at('room.wav')) : []),
      ...['-filter_complex', parts.join(';'), ...outputs],
    ],
    { signal, input: new Uint8Array(maskOf(turns, seconds).buffer) },
  );

  const shaped = await likeBefore(await readSamples(at('before')), await readSamples(at('heard')));
  const mix = `[2:a]${shaped.join()}[voice];[1:a][voice]${mixOf(2)}[sound]`;
  const from = start > 0 ? ['-ss', String(start)] : [];
  const film = (picture: string[]) =>
    runFfmpeg(
      [
        ...[...fileInput(recording, ...from, ...length), ...fileInput(at('rest.wav')), ...fileInput(at('voice.wav'))],
        ...['-filter_complex', mix, '-map', '0:v:0?', '-map', '[sound]', ...picture],
        ...['-c:a', 'aac', '-b:a', '192k', ...length, '-movflags', '+faststart', at('film.mp4')],
      ],
      { signal },
    );
  const anew = ['-c:v', 'libx264', '-crf', '18', '-preset', 'veryfast', '-pix_fmt', 'yuv420p'];
  // A copied picture could begin only where the recording has a whole one.
  if (start > 0) await film(anew);
  else
    await film(['-c:v', 'copy']).catch((failure: unknown) => {
      // Not every picture may stand in such a file as it is.
      if (!(failure instanceof MediaFailure)) throw failure;
      return film(anew);
    });
}

async function readSamples(file: string): Promise<Float32Array> {
  const bytes = new Uint8Array(await readFile(file));
  return new Float32Array(bytes.buffer, 0, bytes.length >> 2);
}
