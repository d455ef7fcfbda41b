import { sourceTimeAt } from '@vantora/core/lanes/rateLane.ts';
import { fileInput } from '@vantora/ffmpeg/inputs.ts';
import { pictureDecoder, toneMap } from '@vantora/ffmpeg/pictures.ts';
import type { MediaFacts } from '@vantora/ffmpeg/probe.ts';
import { startPictures } from '@vantora/ffmpeg/readPictures.ts';
import type { FrameRate } from '@vantora/studio-contracts/exports/frameRate.ts';
import { type FootageClip, type FootagePixels, footageBytes } from '../page/messages.ts';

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
  /** Frames of the film, from the first up to the second. */
  frames: [number, number];
}

/** One run of the decoder for each turn of a loop; for all other clips a single one. */
function stretchesOf(clip: FootageClip, from: number, seconds: number, rate: FrameRate): Stretch[] {
  const [start, end] = framesOf(clip, rate);
  const first = Math.max(start, from);
  const turn = clip.loops && seconds > clip.mediaStart ? seconds - clip.mediaStart : Infinity;
  const stretches: Stretch[] = [];
  let number = -1;
  for (let frame = first; frame < end; frame += 1) {
    const passed = passedAt(clip, frame, rate);
    const now = Math.floor(passed / turn + TOLERANCE);
    if (now === number) continue;
    const last = stretches.at(-1);
    if (last) last.frames[1] = frame;
    stretches.push({
      begin: clip.mediaStart + (now > 0 ? Math.max(0, passed - now * turn) : passed),
      frames: [frame, end],
    });
    number = now;
    if (turn === Infinity) break;
  }
  return stretches;
}

/** Seconds of the file that a clip has played when a frame is shown. */
function passedAt({ rate: speed, start, looped = 0 }: FootageClip, frame: number, rate: FrameRate): number {
  return looped + sourceTimeAt(speed, Math.max(0, (frame * rate.den) / rate.num - start));
}

export interface DecodeOptions {
  /** Frame of the film to begin with, if the clip has begun by then. */
  from: number;
  file: string;
  facts: MediaFacts;
  rate: FrameRate;
  signal: AbortSignal;
}

/**
 * The pictures of a clip, one for each frame of the film that shows it: always the last one of the file at or
 * before that moment. Each is only there until the next is asked for.
 */
export async function* decodePictures(
  clip: FootageClip & FootagePixels,
  { from, file, facts, rate, signal }: DecodeOptions,
): AsyncGenerator<Uint8Array> {
  const picture = new Uint8Array(footageBytes(clip));
  const seconds = facts.video?.seconds ?? facts.seconds ?? Infinity;
  const fixed = typeof clip.rate === 'number' ? clip.rate : undefined;
  // Where the speed changes, all pictures are read at the file's own pace, and the right ones kept.
  const pace = fixed === undefined ? (facts.video?.frameRate ?? rate) : rate;
  const { crop } = clip;
  const tones = await toneMap(file, facts.video);
  const start = async ({ begin, frames }: Stretch) => {
    const filters = [
      `setpts=(PTS-${begin.toFixed(6)}/TB)/${fixed ?? 1}`,
      // Rounding up shows the picture before a moment, never the one after.
      `fps=${pace.num}/${pace.den}:round=up:start_time=0`,
      ...(crop ? [`crop=iw*${crop.width}:ih*${crop.height}:iw*${crop.left}:ih*${crop.top}:exact=1`] : []),
      `scale=${clip.width}:${clip.height}:out_color_matrix=bt709:out_range=tv${matrixOf(facts.video)}`,
      ...tones,
      `format=${clip.pixels}`,
    ];
    // Seeking to the very moment would lose its first picture.
    const threads = ['-threads', threadsFor(facts.video)];
    const seek = [...threads, '-ss', Math.max(0, begin - 1).toFixed(6), '-copyts', ...pictureDecoder(facts.video)];
    const count = fixed === undefined ? [] : ['-frames:v', String(frames[1] - frames[0])];
    const output = ['-map', '0:V:0', '-vf', filters.join(','), ...count, '-f', 'rawvideo', 'pipe:1'];
    return startPictures([...fileInput(file, ...seek), ...output], { signal, silenceMs: 600_000 });
  };

  const lastMoment = Math.max(0, seconds - pace.den / pace.num);
  const stretches = stretchesOf(clip, from, seconds, rate).map(({ begin, frames }) => {
    const wish = Math.min(begin, lastMoment);
    const onPace = (Math.floor((wish * pace.num) / pace.den + TOLERANCE) * pace.den) / pace.num;
    return { begin: fixed === undefined ? onPace : wish, wish, frames };
  });
  const open = (stretch: Stretch | undefined) => {
    const run = stretch && start(stretch);
    run?.catch(() => {}); // told when its turn comes, if it ever does
    return run;
  };
  let current: Awaited<ReturnType<typeof start>> | undefined;
  let starting = open(stretches[0]);
  try {
    for (const [index, { begin, wish, frames }] of stretches.entries()) {
      const run = (current = await starting!);
      const next = stretches[index + 1];
      starting = open(next); // a short loop would wait for each of its turns
      const [first, end] = frames;
      let read = 0;
      for (let frame = first; frame < end; frame += 1) {
        const passed = passedAt(clip, frame, rate) - passedAt(clip, first, rate) + wish - begin;
        const wanted = fixed === undefined ? Math.floor((passed * pace.num) / pace.den + TOLERANCE) : frame - first;
        while (read <= wanted && (await run.next(picture))) read += 1;
        // After the file's end its last picture stays; a decoder that died would look the same.
        if (read <= wanted) await run.done;
        yield picture;
      }
      if (fixed === undefined) await run.end();
    }
  } finally {
    if (signal.aborted) await Promise.all([current?.end(), starting?.then((run) => run.end()).catch(() => {})]);
  }
}

/** Files that do not tell their colours are taken as browsers take them: by their size. */
function matrixOf(video: MediaFacts['video']): string {
  if (!video || !/^(unknown)?$/.test(video.colour.space) || /rgb|gbr/.test(video.pixelFormat)) return '';
  return `:in_color_matrix=${video.codedWidth > 720 || video.codedHeight > 576 ? 'bt709' : 'bt601'}`;
}

/** More than it needs to keep up would only cost memory: each holds pictures of its own. */
function threadsFor(video: MediaFacts['video']): string {
  return String(Math.min(4, Math.ceil(((video?.codedWidth ?? 0) * (video?.codedHeight ?? 0)) / 1e6) || 1));
}
