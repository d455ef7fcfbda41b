/*
 * Packs pictures as base64 image parts for a tool's answer, either one scaled picture or a sheet
 * of frames.
 */
import type { Size } from '@vantora/studio-contracts/units.ts';
import { drawSheet, type LabelledFrame } from '@vantora/system/pictures/drawSheet.ts';
import { openPicture } from '@vantora/system/pictures/openPicture.ts';
import type { ToolPart } from '../tool.ts';

/**
 * The type is a label and converts nothing, so it has to fit the bytes.
 */
const imagePart = (picture: Buffer, type = 'jpeg'): ToolPart => ({
  type: 'image',
  data: picture.toString('base64'),
  mimeType: `image/${type}`,
});

export async function picturePart(picture: Uint8Array, longestSide: number, type: 'jpeg' | 'png'): Promise<ToolPart> {
  // With a longest side of 960, 1920 by 1080 becomes 960 by 540, while 400 by 300 stays as it is.
  const size = { width: longestSide, height: longestSide, fit: 'inside', withoutEnlargement: true } as const;
  const sized = (await openPicture(picture)).resize(size);
  return imagePart(await (type === 'png' ? sized.png() : sized.jpeg({ quality: 85 })).toBuffer(), type);
}

/** Frames in rows, each with a few words above it. */
export const makeStrip = async (frames: LabelledFrame[], film: Size): Promise<ToolPart> =>
  imagePart(await drawSheet(frames, film));
