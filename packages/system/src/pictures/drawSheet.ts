/*
 * Lays the frames out in a grid, turns each into two overlays, a label and a resized picture, and
 * composites them all on one dark canvas.
 */
import { openPicture } from './openPicture.ts';

/** Agents see no more than this, and pay for every part of it. */
const sheetWidth = 1500;
const gap = 6;
const labelHeight = 22;

export interface LabelledFrame {
  label: string;
  picture: Uint8Array;
}

/** Frames of a film in rows, each with a few words above it, as one JPEG. */
export async function drawSheet(frames: LabelledFrame[], film: { width: number; height: number }): Promise<Buffer> {
  // Six frames of a 1920×1080 film give 3 columns; four give 2. An upright film gets up to 5, as
  // its cells are narrow.
  const columns = Math.min(frames.length, film.width >= film.height ? (frames.length > 4 ? 3 : 2) : 5);
  // Six wide frames: 1494 / 3 - 6 = 492, capped at 480, so the height is 270 and the canvas 6 + 3
  // * 486 = 1464 wide.
  const width = Math.min(frames.length > 4 ? 480 : 740, Math.floor((sheetWidth - gap) / columns) - gap);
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
  const sheet = (await openPicture({ create: canvas })).composite(cells.flat());
  return sheet.jpeg({ quality: 82 }).toBuffer();
}
