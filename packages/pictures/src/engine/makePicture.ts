/** Writes the pictures that a selection leads to. */
import type { CutoutStyles } from '@vantora/studio-contracts/media/pictureCommit.ts';
import type { PictureMask } from '@vantora/studio-contracts/media/pictureSelection.ts';
import { Refusal } from '@vantora/studio-contracts/refusal.ts';
import type { Bounds } from '@vantora/studio-contracts/units.ts';
import { openPicture } from '@vantora/system/pictures/openPicture.ts';
import type { Sharp } from 'sharp';
import { cleanEdge } from './cleanEdge.ts';
import { drawStyles } from './drawStyles.ts';
import type { Rgb } from './raster.ts';

export interface CutRequest {
  file: string;
  mask: PictureMask;
  /** Where the PNG goes. */
  to: string;
  /** Drawn into the picture. Where a page draws them itself, there are none. */
  looks?: { styles: CutoutStyles; texture?: string };
  /** Cropped to the thing, for a file of its own. Otherwise it stays as large as the picture. */
  isCropped?: boolean;
}

export interface CleanRequest {
  file: string;
  png: Uint8Array;
  mask: PictureMask;
  to: string;
}

export const otherSize = 'The selection belongs to another size of this picture. Open the picture again.';

/** Compressing harder takes ten times as long, for a few per cent. */
const png = { compressionLevel: 4 } as const;

/** The mask's part of the picture, grown on each side, and never beyond the picture. */
export function maskBounds({ alpha, height, width }: PictureMask, margin = 0): Bounds | null {
  let [left, top, right, bottom] = [width, height, -1, -1];
  for (let y = 0; y < height; y++)
    for (let x = 0; x < width; x++) {
      if (alpha[y * width + x] === 0) continue;
      if (x < left) left = x;
      if (x > right) right = x;
      if (y < top) top = y;
      bottom = y;
    }
  if (right < 0) return null;
  const from = { left: Math.max(0, left - margin), top: Math.max(0, top - margin) };
  return {
    ...from,
    width: Math.min(width, right + 1 + margin) - from.left,
    height: Math.min(height, bottom + 1 + margin) - from.top,
  };
}

const stickerMargin = (width: number, height: number) => Math.max(12, Math.round(Math.max(width, height) * 0.04));

async function pixelsOf(picture: Sharp): Promise<Rgb> {
  const { data, info } = await picture.ensureAlpha().raw().toBuffer({ resolveWithObject: true });
  return { data, width: info.width, height: info.height };
}

/** The picture where the mask keeps it. Its own transparency stays. */
export async function cutOut({ file, isCropped = false, looks, mask, to }: CutRequest): Promise<void> {
  const picture = await pixelsOf((await openPicture(file)).rotate().toColourspace('srgb'));
  const { data, height, width } = picture;
  if (width !== mask.width || height !== mask.height) throw new Refusal(otherSize);
  await cleanEdge(picture, mask);
  for (let at = 0; at < mask.alpha.length; at++)
    data[at * 4 + 3] = Math.round((data[at * 4 + 3]! * mask.alpha[at]!) / 255);
  const thing = isCropped ? await cropped() : picture;
  const { outline, shadow, texture } = looks?.styles ?? {};
  const isStyled = looks && (outline || shadow || texture);
  const drawn = isStyled ? await drawStyles(thing, looks, { side: Math.max(width, height), isCropped }) : thing;
  const size = { raw: { width: drawn.width, height: drawn.height, channels: 4 } } as const;
  await (await openPicture(drawn.data, size)).png(png).toFile(to);

  async function cropped() {
    const bounds = maskBounds(mask, stickerMargin(width, height));
    if (!bounds) throw new Refusal('Nothing is selected yet.');
    return pixelsOf((await openPicture(data, { raw: { width, height, channels: 4 } })).extract(bounds));
  }
}

/** A filled picture in the form of the file that it was made from, with the transparency that this has. */
export async function writeCleaned({ file, mask, png: filled, to }: CleanRequest): Promise<void> {
  const picture = await openPicture(filled);
  const { height, width } = await picture.metadata();
  if (width !== mask.width || height !== mask.height) throw new Refusal(otherSize);
  const original = await openPicture(file);
  const isPng = to.endsWith('.png');
  if (isPng && (await original.metadata()).hasAlpha) {
    const alpha = await original.rotate().ensureAlpha().extractChannel('alpha').raw().toBuffer();
    picture.removeAlpha().joinChannel(alpha, { raw: { width, height, channels: 1 } });
  }
  await (isPng ? picture.png(png) : picture.jpeg({ quality: 92, mozjpeg: true })).toFile(to);
}
