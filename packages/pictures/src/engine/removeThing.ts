/*
 * Fills the masked spot of a picture with pixels from its surroundings. The search for sources
 * runs on a part around the hole, shrunk to the work size, and yields for the spots there a source
 * and a colour shift. `copied` then carries those offsets back to full size and reads the original
 * pixels, so the shrunk copy decides only where colours come from. Hole, part and sources count
 * from the corner of the part, not of the picture.
 */
import type { PictureMask } from '@vantora/studio-contracts/media/pictureSelection.ts';
import { Refusal } from '@vantora/studio-contracts/refusal.ts';
import type { Bounds, Size } from '@vantora/studio-contracts/units.ts';
import { openPicture } from '@vantora/system/pictures/openPicture.ts';
import { findSources } from './fillHole.ts';
import { blurPlane, planeOf, resizePlane, type Plane, type Rgb } from './raster.ts';
import { extentOf } from './regions.ts';

const nothingToFillWith = 'There is too little left around it to fill the hole with. Select less, then try again.';

/** The hole with as much of its surroundings as tells what belongs there. */
function partAround({ height, left, top, width }: Bounds, picture: Rgb, dilate: number): Bounds {
  // A hole of 40 by 30 with `dilate` 2 gets 30 + 2 + 16 = 48 pixels on each side, less where the
  // picture ends.
  const more = Math.round(Math.max(width, height) * 0.75) + dilate + 16;
  const from = { left: Math.max(0, left - more), top: Math.max(0, top - more) };
  return {
    ...from,
    width: Math.min(picture.width, left + width + more) - from.left,
    height: Math.min(picture.height, top + height + more) - from.top,
  };
}

/** The mask grown by so many pixels, as a soft share of each pixel that is filled. */
function holeOf({ alpha, height, width }: PictureMask, part: Bounds, dilate: number): Plane {
  const hole = planeOf(part);
  for (let y = 0; y < part.height; y++)
    for (let x = 0; x < part.width; x++)
      hole.data[y * part.width + x] = alpha[(part.top + y) * width + part.left + x]! > 25 ? 1 : 0;
  // The mean is above zero as soon as one hole pixel lies in the square around: with `dilate` 2 a
  // single one gives 1/25. The result is again just 0 or 1.
  if (height > 0 && dilate > 0) {
    const near = blurPlane(hole, dilate);
    for (let at = 0; at < hole.data.length; at++) hole.data[at] = near.data[at]! > 1e-5 ? 1 : 0;
  }
  return hole;
}

/** The picture without what the mask covers. `workSize`: the longer side of what is thought in. */
export async function removeThing(
  picture: Rgb,
  mask: PictureMask,
  { dilate, workSize }: { dilate: number; workSize: number },
): Promise<Rgb> {
  // `extentOf` counts what is above one half, so an alpha of 128 is selected and 127 is not.
  const extent = extentOf({ ...mask, data: Float32Array.from(mask.alpha, (value) => value / 255) });
  if (!extent) throw new Refusal('Nothing is selected yet.');
  const part = partAround(extent, picture, dilate);
  const hole = holeOf(mask, part, dilate);
  // Never enlarges: 1024 by 512 with a `workSize` of 512 becomes 512 by 256, while a smaller part
  // keeps its size.
  const scale = Math.min(1, workSize / Math.max(part.width, part.height));
  const size = {
    width: Math.max(1, Math.round(part.width * scale)),
    height: Math.max(1, Math.round(part.height * scale)),
  };
  const { data } = await (
    await openPicture(picture.data, { raw: { width: picture.width, height: picture.height, channels: 3 } })
  )
    .extract(part)
    .resize(size.width, size.height, { fit: 'fill' })
    .raw()
    .toBuffer({ resolveWithObject: true });
  const small = resizePlane(hole, size);
  // Spots beside the hole count as hole too, because shrinking mixes colours of the thing into
  // them and they would make poor sources.
  const near = blurPlane(small, 1);
  const filling = findSources(
    { ...size, data },
    Uint8Array.from(near.data, (share) => (share > 0.01 ? 1 : 0)),
  );
  if (!filling) throw new Refusal(nothingToFillWith);
  return { ...picture, data: copied(picture, part, hole, { ...size, ...filling }) };
}

/** At full size each pixel comes from where its spot came from, so that the filling is as sharp as what it is made of. */
function copied(
  picture: Rgb,
  part: Bounds,
  hole: Plane,
  { height, lighter, sources, width }: Size & NonNullable<ReturnType<typeof findSources>>,
): Uint8Array {
  // Colours are read from `picture.data` and written to this copy, so a filled pixel never becomes
  // the source of another.
  const data = Uint8Array.from(picture.data);
  const soft = blurPlane(hole, 2);
  const [stepX, stepY] = [part.width / width, part.height / height];
  for (let y = 0; y < part.height; y++)
    for (let x = 0; x < part.width; x++) {
      const at = y * part.width + x;
      // Full inside the hole, fading outside it: beside a straight edge the shares are 0.4, 0.2,
      // then 0.
      const share = Math.max(hole.data[at]!, soft.data[at]!);
      if (share === 0) continue;
      // Pixel centres are matched: at a step of 2, x = 5 lies at column 2.25, so spots 2 and 3
      // weigh 0.75 and 0.25.
      const [column, row] = [(x + 0.5) / stepX - 0.5, (y + 0.5) / stepY - 0.5];
      const [left, top] = [Math.floor(column), Math.floor(row)];
      const sum = [0, 0, 0];
      let weights = 0;
      for (const [dx, dy] of [
        [0, 0],
        [1, 0],
        [0, 1],
        [1, 1],
      ] as const) {
        const [spotX, spotY] = [
          Math.min(width - 1, Math.max(0, left + dx)),
          Math.min(height - 1, Math.max(0, top + dy)),
        ];
        const source = sources[spotY * width + spotX]!;
        if (source < 0) continue;
        // The tiny addition keeps the sum above zero when the only usable spot has no weight of
        // its own.
        const weight = Math.abs(1 - dx - (column - left)) * Math.abs(1 - dy - (row - top)) + 1e-6;
        // Only the offset is scaled: a source 10 spots to the right at a step of 2 is read 20
        // pixels to the right of this very pixel.
        const fromX = Math.round(x + ((source % width) - spotX) * stepX);
        const fromY = Math.round(y + (Math.floor(source / width) - spotY) * stepY);
        if (fromX < 0 || fromY < 0 || fromX >= part.width || fromY >= part.height) continue;
        // Scaling and rounding can land on a pixel that is itself to be filled.
        if (hole.data[fromY * part.width + fromX]) continue;
        const from = ((part.top + fromY) * picture.width + part.left + fromX) * 3;
        weights += weight;
        for (let channel = 0; channel < 3; channel++) {
          const even = lighter[(spotY * width + spotX) * 3 + channel]!;
          sum[channel]! += weight * (picture.data[from + channel]! + even);
        }
      }
      if (weights === 0) continue;
      const to = ((part.top + y) * picture.width + part.left + x) * 3;
      // The shift can push a colour out of range, and a byte array would wrap 260 to 4.
      for (let channel = 0; channel < 3; channel++)
        data[to + channel] = Math.min(
          255,
          Math.max(0, Math.round((1 - share) * picture.data[to + channel]! + (share * sum[channel]!) / weights)),
        );
    }
  return data;
}
