import { sourceTimeAt } from '@vantora/core/lanes/rateLane.ts';
import { fileInput } from '@vantora/ffmpeg/inputs.ts';
import { pictureDecoder, toneMap } from '@vantora/ffmpeg/pictures.ts';
import type { MediaFacts } from '@vantora/ffmpeg/probe.ts';
import { readFrames } from '@vantora/ffmpeg/readFrames.ts';
import { startFfmpeg } from '@vantora/ffmpeg/startFfmpeg.ts';
import type { FrameRate } from '@vantora/studio-contracts/render/frameRate.ts';
import type { FootageClip } from '../page/messages.ts';

/** Seconds by which a moment may miss a picture's start and still show it. */
const TOLERANCE = 1e-4;

/** Frames of the film on which a clip is seen: from the first, up to the second. */
export function framesOf({ start, end }: { start: number; end: number }, rate: FrameRate): [number, number] {
  const frameAt = (seconds: number) => Math.ceil((seconds * rate.num) / rate.den - TOLERANCE);
  return [frameAt(start), frameAt(end)];
}

interface Stretch {
  /** Second of the file at its first frame. */
  begin: number;
  frames: number;
}

/** One run of the decoder for each turn of a loop; for all other clips a single one. */
export function stretchesOf(clip: FootageClip, seconds: number, rate: FrameRate): Stretch[] {
  const [first, end] = framesOf(clip, rate);
  const turn = seconds - clip.mediaStart;
  const passed = (frame: number) => sourceTimeAt(clip.rate, Math.max(0, (frame * rate.den) / rate.num - clip.start));
  if (!clip.loops || !(turn > 0)) return [{ begin: clip.mediaStart + passed(first), frames: end - first }];
  const stretches: Stretch[] = [];
  let number = -1;
  for (let frame = first; frame < end; frame += 1) {
    const now = Math.floor(passed(frame) / turn + TOLERANCE);
    if (now !== number) stretches.push({ begin: clip.mediaStart + Math.max(0, passed(frame) - now * turn), frames: 0 });
    number = now;
    stretches.at(-1)!.frames += 1;
  }
  return stretches;
}

/**
 * The pictures of a clip as RGBA, one for each frame of the film that shows it: always the last one of the file at or
 * before that moment. Each is only there until the next is asked for.
 */
export async function* decodePictures(
  clip: FootageClip,
  { file, facts, rate, signal }: { file: string; facts: MediaFacts; rate: FrameRate; signal: AbortSignal },
): AsyncGenerator<Uint8Array> {
  const picture = new Uint8Array(clip.width * clip.height * 4);
  const seconds = facts.video?.seconds ?? facts.seconds ?? Infinity;
  const fixed = typeof clip.rate === 'number' ? clip.rate : undefined;
  // Where the speed changes, all pictures are read at the file's own pace, and the right ones kept.
  const pace = fixed === undefined ? (facts.video?.frameRate ?? rate) : rate;
  const tones = await toneMap(facts.video);
  for (const { begin, frames } of stretchesOf(clip, seconds, rate)) {
    const filters = [
      `setpts=(PTS-${begin.toFixed(6)}/TB)/${fixed ?? 1}`,
      // Rounding up shows the picture before a moment, never the one after.
      `fps=${pace.num}/${pace.den}:round=up:start_time=0`,
      `scale=${clip.width}:${clip.height}`,
      ...tones,
      'format=rgba',
    ];
    // Seeking to the very moment would lose its first picture.
    const seek = ['-ss', Math.max(0, begin - 1).toFixed(6), '-copyts', ...pictureDecoder(facts.video)];
    const output = ['-map', '0:V:0', '-vf', filters.join(','), '-f', 'rawvideo', 'pipe:1'];
    const run = startFfmpeg([...fileInput(file, ...seek), ...output], { signal, silenceMs: 600_000 });
    const next = readFrames(run.output);
    const origin = frames > 0 ? framesOf(clip, rate)[0] : 0;
    let read = 0;
    for (let frame = 0; frame < frames; frame += 1) {
      const moment = ((origin + frame) * rate.den) / rate.num - clip.start;
      const wanted =
        fixed === undefined
          ? Math.floor(((clip.mediaStart + sourceTimeAt(clip.rate, moment) - begin) * pace.num) / pace.den + TOLERANCE)
          : frame;
      // After the file's end its last picture stays.
      while (read <= wanted && (await next(picture))) read += 1;
      if (read === 0) await run.done; // says why there is none
      yield picture;
    }
    await run.end();
  }
}
