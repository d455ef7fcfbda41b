/*
 * Takes the colour of the surroundings out of the half-transparent pixels of a cut-out. On a
 * reduced copy it estimates, around each pixel, the colour of the thing and that behind it, as
 * blurred means weighted by the mask. Then it goes over the full picture, reads both estimates
 * between the small pixels and rewrites the colours in place.
 */
import type { PictureMask } from '@vantora/studio-contracts/media/pictureSelection.ts';
import { openPicture } from '@vantora/system/pictures/openPicture.ts';
import { blurPlane, type Plane, planeOf, type Rgb, stepsBetween } from './raster.ts';

const smallSide = 1024;
const reach = 5;

/**
 * Hair and soft edges hold some of what was behind them, which would shine around the thing before anything else. There the
 * colours are changed to the thing's own, as it has them nearby. `picture`: four bytes a pixel, changed in place.
 */
export async function cleanEdge(picture: Rgb, mask: PictureMask): Promise<void> {
  const { data, height, width } = picture;
  const inside = { fit: 'inside', withoutEnlargement: true } as const;
  const { data: small, info } = await (
    await openPicture(data, { raw: { width, height, channels: 4 } })
  )
    .removeAlpha()
    .resize(smallSide, smallSide, inside)
    .raw()
    .toBuffer({ resolveWithObject: true });
  const size = { width: info.width, height: info.height };
  const sharesBytes = await (
    await openPicture(mask.alpha, { raw: { width, height, channels: 1 } })
  )
    .resize(size.width, size.height, { fit: 'fill' })
    .extractChannel(0)
    .raw()
    .toBuffer();
  // A mean is the blurred sum of colour times weight over the blurred weight; the added 1e-4 keeps
  // the divisor above zero where nothing nearby counts.
  const near = (share: (alpha: number) => number) => {
    const weights = planeOf(size);
    for (let at = 0; at < weights.data.length; at++) weights.data[at] = share(sharesBytes[at]! / 255) + 1e-4;
    const total = blurPlane(weights, reach).data;
    return [0, 1, 2].map((channel) => {
      const weighted = planeOf(size);
      for (let at = 0; at < total.length; at++) weighted.data[at] = small[at * 3 + channel]! * weights.data[at]!;
      const mean = blurPlane(weighted, reach);
      for (let at = 0; at < total.length; at++) mean.data[at]! /= total[at]!;
      return mean;
    });
  };
  // Squares favour clear cases: at alpha 0.9 the thing weighs 0.81 and what is behind 0.01.
  const [own, behind] = [near((alpha) => alpha ** 2), near((alpha) => (1 - alpha) ** 2)];
  const columns = stepsBetween(width, size.width);
  const rows = stepsBetween(height, size.height);
  const at = ({ data: plane }: Plane, x: number, y: number) => {
    const [column, row] = [columns[x]!, rows[y]!];
    const line = (from: number) =>
      plane[from * size.width + column.from]! * (1 - column.share) +
      plane[from * size.width + column.to]! * column.share;
    return line(row.from) * (1 - row.share) + line(row.to) * row.share;
  };
  for (let y = 0; y < height; y++)
    for (let x = 0; x < width; x++) {
      const place = y * width + x;
      const alpha = mask.alpha[place]! / 255;
      // Fully transparent and fully opaque pixels hold no mixture and keep their bytes.
      if (alpha === 0 || alpha === 1) continue;
      for (let channel = 0; channel < 3; channel++) {
        // With alpha 0.5, thing 200 and behind 100, the mixture expected is 150. A pixel of 170 is
        // 20 above it, and half of that is kept as detail: 210. The alpha byte stays.
        const thing = at(own[channel]!, x, y);
        const mixed = alpha * thing + (1 - alpha) * at(behind[channel]!, x, y);
        data[place * 4 + channel] = Math.min(
          255,
          Math.max(0, Math.round(thing + alpha * (data[place * 4 + channel]! - mixed))),
        );
      }
    }
}
