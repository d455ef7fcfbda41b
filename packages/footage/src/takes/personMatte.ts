/** The person of a take and the room behind them are lit by different lamps: each can get colours of its own. */
import { fileInput, pipeInput } from '@vantora/ffmpeg/inputs.ts';
import type { VideoFacts } from '@vantora/ffmpeg/probe.ts';
import { readFrames } from '@vantora/ffmpeg/readFrames.ts';
import { startFfmpeg } from '@vantora/ffmpeg/startFfmpeg.ts';
import type { Size } from '@vantora/studio-contracts/units.ts';
import { emptyHistogram, type Histogram, type Tables, tablesFilter } from './matchTables.ts';

/** Red, green and blue, a byte each. */
export interface Frame extends Size {
  data: Uint8Array;
}

/** How far each pixel of a frame belongs to what it is of: a byte for each. */
export type SubjectOf = (frame: Frame, signal: AbortSignal) => Promise<Uint8Array>;

export interface Parted {
  person: Histogram;
  room: Histogram;
  /** Of the pixels, from 0 to 1. */
  personShare: number;
}

const longerSide = 480;
/** Mattes a second: nobody moves far in between, and the edge is soft. */
const rate = 10;

export async function partFrames(frames: readonly Frame[], subjectOf: SubjectOf, signal: AbortSignal): Promise<Parted> {
  const [person, room] = [emptyHistogram(), emptyHistogram()];
  let [inPerson, all] = [0, 0];
  for (const frame of frames) {
    const matte = await subjectOf(frame, signal);
    all += matte.length;
    for (const [at, share] of matte.entries()) {
      const [red, green, blue] = share > 127 ? person : room;
      if (share > 127) inPerson++;
      red[frame.data[at * 3]!]!++;
      green[frame.data[at * 3 + 1]!]!++;
      blue[frame.data[at * 3 + 2]!]!++;
    }
  }
  return { person, room, personShare: all > 0 ? inPerson / all : 0 };
}

/** Writes a grey video to `output`: white where the person is. */
export async function writeMatte(
  take: string,
  output: string,
  {
    looks,
    signal,
    subjectOf,
    video,
  }: { looks: string[]; subjectOf: SubjectOf; video: VideoFacts; signal: AbortSignal },
): Promise<void> {
  const scale = Math.min(1, longerSide / Math.max(video.width, video.height));
  const size = { width: Math.round(video.width * scale), height: Math.round(video.height * scale) };
  const picture = [...looks, `fps=${rate}`, `scale=${size.width}:${size.height}`, 'format=rgb24'].join(',');
  const reading = startFfmpeg([...fileInput(take), '-an', '-vf', picture, '-f', 'rawvideo', 'pipe:1'], { signal });
  reading.done.catch(() => {}); // its frames end then
  const raw = pipeInput('-f', 'rawvideo', '-pix_fmt', 'gray', '-s', `${size.width}x${size.height}`, '-r', String(rate));
  const writing = startFfmpeg([...raw, '-vf', 'gblur=sigma=2', '-c:v', 'ffv1', '-f', 'matroska', output], { signal });
  writing.done.catch(() => {}); // told by the write that fails
  const next = readFrames(reading.output);
  const data = new Uint8Array(size.width * size.height * 3);
  try {
    while (await next(data)) await writing.write(await subjectOf({ ...size, data }, signal));
    await reading.done;
    writing.finish();
    await writing.done;
  } finally {
    await Promise.all([reading.end(), writing.end()]);
  }
}

/** A filter graph over the take and its matte. `before` leads to its red, green and blue, `after` back to a video. */
export function partedPicture(
  { height, width }: Size,
  { person, room }: { person: Tables; room: Tables },
  { after, before }: { before: string; after: string },
): string {
  return [
    `[0:V:0]${before},split[a][b]`,
    `[a]${tablesFilter(room)},format=gbrp[room]`,
    `[b]${tablesFilter(person)},format=gbrp[person]`,
    `[1:v]scale=${width}:${height},format=gbrp[matte]`,
    `[room][person][matte]maskedmerge,format=rgb24,${after}[out]`,
  ].join(';');
}
