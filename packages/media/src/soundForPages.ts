/*
 * Probes a sound and has ffmpeg write a playable copy only where browsers cannot both open and
 * sound it. Other kinds of file, and those that cannot be probed, get no copy.
 */
import { fileInput } from '@vantora/ffmpeg/inputs.ts';
import { opensInBrowser, soundsInBrowser } from '@vantora/ffmpeg/playable.ts';
import { probe, type MediaFacts } from '@vantora/ffmpeg/probe.ts';
import { runFfmpeg } from '@vantora/ffmpeg/runFfmpeg.ts';
import { kindOf } from '@vantora/studio-contracts/media/mediaKinds.ts';
import { join } from 'node:path';
import { nameWithEnding } from './conversion.ts';
import type { ConversionOptions } from './videoAsMp4.ts';

/**
 * Matched from the start of the codec's name: `pcm_s16le` becomes FLAC and loses nothing, other
 * codecs become AAC.
 */
const lossless = /^(?:pcm_|alac|ape|wavpack|tta|mlp|truehd)/;

/** A copy in `folder` of a sound that no page can play, as good as it was; nothing where pages play it as it is. */
export async function soundForPages(
  file: string,
  folder: string,
  { signal, onProgress }: ConversionOptions = {},
): Promise<string | undefined> {
  if (kindOf(file) !== 'audio') return undefined;
  const media: MediaFacts | undefined = await probe(file, signal).catch(() => undefined);
  if (!media?.audio || (opensInBrowser(media) && soundsInBrowser(media))) return undefined;
  const isWhole = lossless.test(media.audio.codec);
  const output = join(folder, nameWithEnding(file, isWhole ? '.flac' : '.m4a'));
  const coding = isWhole ? ['-c:a', 'flac'] : ['-c:a', 'aac', '-b:a', '256k'];
  // `0:a:N` counts audio streams only, from zero.
  await runFfmpeg([...fileInput(file), '-map', `0:a:${media.audio.number}`, ...coding, output], {
    ...(signal && { signal }),
    // 30 of 120 seconds tells 0.25; without a known length nothing is told.
    onProgress: ({ seconds }) => media.seconds && onProgress?.(Math.min(1, seconds / media.seconds)),
  });
  return output;
}
