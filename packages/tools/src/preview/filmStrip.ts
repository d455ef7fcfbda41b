import type { Size } from '@vantora/studio-contracts/units.ts';
import { openPicture } from '@vantora/system/pictures/openPicture.ts';
import type { ToolPart } from '../tool.ts';

/** Agents see no more than this, and pay for every part of it. */
const stripWidth = 1500;
const gap = 6;
const labelHeight = 22;

const imagePart = (picture: Buffer, type = 'jpeg'): ToolPart => ({
  type: 'image',
  data: picture.toString('base64'),
  mimeType: `image/${type}`,
});

export async function picturePart(picture: Uint8Array, longestSide: number, type: 'jpeg' | 'png'): Promise<ToolPart> {
  const size = { width: longestSide, height: longestSide, fit: 'inside', withoutEnlargement: true } as const;
  const sized = (await openPicture(picture)).resize(size);
  return imagePart(await (type === 'png' ? sized.png() : sized.jpeg({ quality: 85 })).toBuffer(), type);
}

export interface LabelledFrame {
  label: string;
  picture: Uint8Array;
}

/** Frames in rows, each with a few words above it. */
export async function makeStrip(frames: LabelledFrame[], film: Size): Promise<ToolPart> {
  const columns = Math.min(frames.length, film.width >= film.height ? (frames.length > 4 ? 3 : 2) : 5);
  const width = Math.min(frames.length > 4 ? 480 : 740, Math.floor((stripWidth - gap) / columns) - gap);
  const height = Math.round((width * film.height) / film.width);
  const rows = Math.ceil(frames.length / columns);
  const cells = await Promise.all(
    frames.map(async ({ label: words, picture }, index) => {
      const left = gap + (index % columns) * (width + gap);
      const top = gap + Math.floor(index / columns) * (height + labelHeight + gap);
      const label = `<svg width="${width}" height="${labelHeight}"><text x="2" y="16" font-family="sans-serif" font-size="15" fill="#fff">${words}</text></svg>`;
      return [
        { input: Buffer.from(label), left, top },
        { input: await (await openPicture(picture)).resize(width, height).toBuffer(), left, top: top + labelHeight },
      ];
    }),
  );
  const canvas = {
    width: gap + columns * (width + gap),
    height: gap + rows * (height + labelHeight + gap),
    channels: 3 as const,
    background: '#26262b',
  };
  const strip = (await openPicture({ create: canvas })).composite(cells.flat());
  return imagePart(await strip.jpeg({ quality: 82 }).toBuffer());
}
