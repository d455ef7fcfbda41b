/*
 * Renders a flat plan to one MP4 by piping raw pictures into a single encoder. For each stretch
 * with a piece, a decoder seeks, crops, scales and colours the source, and its pictures pass
 * through one shared buffer to the encoder; stretches without a piece are filled with black. Raw
 * pictures carry no times, so the encoder places them by count alone: stretches must follow each
 * other without gaps and give exactly their number of frames.
 */
import { fileInput, filterPath, pipeInput } from '@vantora/ffmpeg/inputs.ts';
import { toneMap } from '@vantora/ffmpeg/pictures.ts';
import { probe } from '@vantora/ffmpeg/probe.ts';
import { startPictures } from '@vantora/ffmpeg/readPictures.ts';
import { startFfmpeg } from '@vantora/ffmpeg/startFfmpeg.ts';
import { colourTags, matrixOf } from '@vantora/footage/seams/frames.ts';
import type { FrameRate } from '@vantora/studio-contracts/exports/frameRate.ts';
import type { ProjectPath, Size } from '@vantora/studio-contracts/units.ts';
import { mostOf } from '../framing/frameFace.ts';
import type { FlatPiece, FlatPlan } from './planFlat.ts';

interface FlatCoding {
  /**
   * Kept as a fraction, so that rates such as 30000/1001 stay exact.
   */
  rate: FrameRate;
  size: Size;
  /** The file of a source. */
  fileOf: (src: ProjectPath) => Promise<string>;
  /** The file of a lane's cube, where it changes colours. */
  cubeOf: (lane: string) => string | undefined;
  signal: AbortSignal;
  onProgress: (done: number, total: number) => void;
}

/** Writes one video of all that an episode's cameras show, a decoder for each stretch and never two at a time. */
export async function encodeFlat({ frames, stretches }: FlatPlan, target: string, coding: FlatCoding): Promise<void> {
  const { onProgress, rate, signal, size } = coding;
  const input = ['-f', 'rawvideo', '-pix_fmt', 'yuv420p', '-s', `${size.width}x${size.height}`];
  const run = startFfmpeg(
    [
      ...pipeInput(...input, '-r', `${rate.num}/${rate.den}`),
      ...['-c:v', 'libx264', '-preset', 'veryfast', '-crf', '14', '-pix_fmt', 'yuv420p', '-g', '30'],
      ...[...colourTags, '-an', '-movflags', '+faststart', '-f', 'mp4', target],
    ],
    { signal, silenceMs: 600_000 },
  );
  // A yuv420p picture has a full plane of brightness and two quarter planes of colour: 1280 by 720
  // takes 1,382,400 bytes.
  const picture = new Uint8Array((size.width * size.height * 3) / 2);
  // Black in video range is 16 for brightness and 128 for both colours; zeros would show as green.
  const black = new Uint8Array(picture.length)
    .fill(16, 0, size.width * size.height)
    .fill(128, size.width * size.height);
  try {
    for (const { from, piece, to } of stretches) {
      if (piece) await writePiece(piece, { from, to });
      else for (let frame = from; frame < to; frame++) await run.write(black);
      onProgress(to, frames);
    }
    run.finish();
    await run.done;
  } finally {
    // Runs after a failure too, so the encoder is not left waiting for pictures.
    await run.end();
  }

  async function writePiece(piece: FlatPiece, { from, to }: { from: number; to: number }) {
    // The file's own time at the stretch's first frame: frame 360 at 30 a second is 12, so a piece
    // that starts at 10 with mediaStart 5 begins at 7.
    const begin = piece.mediaStart + (from * rate.den) / rate.num - piece.start;
    const decoder = await startPictures(await decoding(piece, begin, to - from, coding), {
      ...{ signal, silenceMs: 600_000 },
    });
    try {
      // The buffer still holds the stretch before; if the decoder gives no picture at all, black
      // is shown instead of that.
      picture.set(black);
      // After the file's end its last picture stays.
      for (let frame = from, goesOn = true; frame < to; frame++) {
        goesOn &&= await decoder.next(picture);
        await run.write(picture);
      }
      await decoder.end();
    } finally {
      await decoder.end();
    }
  }
}

/** A film shows the last picture at or before each moment, as its player does. */
async function decoding(piece: FlatPiece, begin: number, count: number, coding: FlatCoding): Promise<string[]> {
  const { cubeOf, fileOf, rate, signal, size } = coding;
  const file = await fileOf(piece.src);
  const { video } = await probe(file, signal);
  if (!video) throw new Error(`${JSON.stringify(piece.src)} is not a video this export can read`);
  const cube = piece.lane === null ? undefined : cubeOf(piece.lane);
  const most = mostOf(video, size.width / size.height);
  // Without a crop the area is centred: a width of 0.75 leaves 0.125 at either side.
  const crop = piece.crop ?? { x: (1 - most.width) / 2, y: (1 - most.height) / 2, ...most };
  const toned = await toneMap(file, video);
  // The source's matrix is named only where no tone mapping ran before the scaling.
  const matrix = toned.length ? '' : `:in_color_matrix=${matrixOf(video)}`;
  // Order matters: times are first shifted so that the stretch begins at zero, then fps rounds
  // them up, so a picture never shows before its moment. Cropping comes before scaling, as its
  // shares refer to the source's size.
  const filters = [
    `setpts=PTS-${begin.toFixed(6)}/TB`,
    `fps=${rate.num}/${rate.den}:round=up:start_time=0`,
    `crop=iw*${crop.width}:ih*${crop.height}:iw*${crop.x}:ih*${crop.y}:exact=1`,
    ...toned,
    `scale=${size.width}:${size.height}:out_color_matrix=bt709:out_range=tv${matrix}`,
    ...(cube ? ['format=gbrp', `lut3d=file=${filterPath(cube)}`, 'scale=out_color_matrix=bt709:out_range=tv'] : []),
    'format=yuv420p',
  ];
  // Seeking to the very moment would lose its first picture.
  const seek = ['-ss', Math.max(0, begin - 1).toFixed(6), '-copyts'];
  // The capital V passes over cover pictures, and the frame count stops the decoder at the
  // stretch's end.
  const output = ['-map', '0:V:0', '-vf', filters.join(','), '-frames:v', String(count), '-f', 'rawvideo', 'pipe:1'];
  return [...fileInput(file, ...seek), ...output];
}
