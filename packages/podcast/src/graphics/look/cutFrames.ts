/*
 * Turns a moment of the cut into the picture, or the faces, of the recording that plays then. Both
 * lookups go through `seenAt`, which finds the row, probes its file and settles which part of the
 * camera picture the film shows, so pixels and face boxes refer to the same area. Two plain
 * functions then reduce such frames to numbers from 0 to 1.
 */
import { probe } from '@vantora/ffmpeg/probe.ts';
import type { LookAt } from '@vantora/footage/faces/face.ts';
import { readFrameRgb } from '@vantora/footage/seams/frames.ts';
import type { Box, Folder, Seconds, Size } from '@vantora/studio-contracts/units.ts';
import { insideProject } from '@vantora/system/files/insideProject.ts';
import { type Cut, rowAt } from '../readCut.ts';
import type { Frame } from './palette.ts';

const whole: Box = { x: 0, y: 0, width: 1, height: 1 };

/** A camera fills the film's picture; what does not fit is left out on both sides. */
function shownPart(camera: Size, film: Size): Box {
  // A 1920×1080 camera in a 1080×1920 film gives 3.16: a share of 0.316 of its width stays,
  // beginning at 0.342. Within one percent nothing is cut.
  const wider = camera.width / camera.height / (film.width / film.height);
  if (wider > 1.01) return { ...whole, x: (1 - 1 / wider) / 2, width: 1 / wider };
  return wider < 0.99 ? { ...whole, y: (1 - wider) / 2, height: wider } : whole;
}

/** The pictures of a cut, read from the recordings that it plays. */
export function createCutFrames(
  project: Folder,
  { rows }: Pick<Cut, 'rows'>,
  { film, lookAt }: { film: Size; lookAt: LookAt },
) {
  async function seenAt(at: Seconds, signal?: AbortSignal) {
    const row = rowAt(rows, at);
    if (!row) return undefined;
    const file = await insideProject(project, row.src);
    const { video } = await probe(file, signal);
    if (!video) return undefined;
    // Film time becomes recording time: 2.5 s into a row whose `mediaStart` is 42 reads 44.5. The
    // row's own crop wins over the centred part.
    return { file, at: row.mediaStart + at - row.start, part: row.crop ?? shownPart(video, film) };
  }

  return {
    /** Nothing where the cut shows no camera. */
    async pictureAt(at: Seconds, width: number, signal?: AbortSignal): Promise<Frame | undefined> {
      const seen = await seenAt(at, signal);
      if (!seen) return undefined;
      const size = { width, height: Math.round((width * film.height) / film.width) };
      // At 1000 frames a second the frame number counts milliseconds, here plus half of one.
      const moment = { frame: seen.at * 1000 + 0.5, fps: { num: 1000, den: 1 } };
      return { ...size, rgb: await readFrameRgb(seen.file, moment, { ...size, crop: seen.part, signal }) };
    },

    /** As shares of the film's picture. */
    async facesAt(at: Seconds, signal?: AbortSignal): Promise<Box[]> {
      const seen = await seenAt(at, signal);
      const look = seen && (await lookAt(seen.file, seen.at, signal));
      if (!look) return [];
      const { part } = seen;
      // Shares of the camera picture become shares of the shown part. A face partly outside stays,
      // with edges below 0 or above 1; one wholly outside goes.
      return look.faces
        .map(({ h, w, x, y }) => ({
          x: (x / look.size.width - part.x) / part.width,
          y: (y / look.size.height - part.y) / part.height,
          width: w / look.size.width / part.width,
          height: h / look.size.height / part.height,
        }))
        .filter((face) => face.x + face.width > 0 && face.x < 1 && face.y + face.height > 0 && face.y < 1);
    },
  };
}

export type CutFrames = ReturnType<typeof createCutFrames>;

/** From 0, black, to 1. `until`: how far down the picture. */
export function brightnessOf({ height, rgb, width }: Frame, until = 1): number {
  const part = rgb.subarray(0, width * Math.ceil(height * until) * 3);
  return part.reduce((sum, value) => sum + value, 0) / (part.length || 1) / 255;
}

/** How much changes between two pictures, from 0 to 1. */
export function motionBetween(one: Frame, other: Frame): number {
  let change = 0;
  // Both pictures must have the same size: past the end of a shorter `other` the sum becomes NaN.
  for (const [at, value] of one.rgb.entries()) change += Math.abs(value - other.rgb[at]!);
  return change / (one.rgb.length || 1) / 255;
}
