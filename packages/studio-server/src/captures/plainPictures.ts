import { openPicture } from '@vantora/system/pictures/openPicture.ts';
import type { Sharp } from 'sharp';

/** From 0 to 255: what compression makes of a single colour stays below. */
const mostDeviation = 2;

async function isNearUniform(picture: Sharp): Promise<boolean> {
  // Statistics are of the input, whatever was cut from it.
  const { channels } = await (await openPicture(await picture.png({ compressionLevel: 0 }).toBuffer())).stats();
  return channels.every(({ stdev }) => stdev < mostDeviation);
}

/** One colour, or nearly: no picture to know a film by. Most pictures show by their size that they are more. */
export const isPlainPicture = async (picture: Uint8Array): Promise<boolean> =>
  picture.length <= mostPlainBytes(picture) && isNearUniform(await openPicture(picture));

const jpegFrame = Buffer.from([0xff, 0xc0, 0, 17, 8]);

/** What a JPEG of one colour takes: its tables, and a few bytes for each 16 × 16 pixels. Other pictures are looked at. */
function mostPlainBytes(picture: Uint8Array): number {
  const head = Buffer.from(picture.subarray(0, 4096));
  const at = head.indexOf(jpegFrame);
  return at < 0 ? Infinity : 1024 + (head.readUInt16BE(at + 5) * head.readUInt16BE(at + 7)) / 64;
}

/** A line of words at the top and nothing below: what a browser makes of a server's refusal. */
export async function isRefusalPage(picture: Uint8Array): Promise<boolean> {
  const { width, height } = await (await openPicture(picture)).metadata();
  const top = Math.round(height / 10);
  const isPlain = async (from: number, rows: number) =>
    isNearUniform((await openPicture(picture)).extract({ left: 0, top: from, width, height: rows }));
  return top > 0 && (await isPlain(top, height - top)) && !(await isPlain(0, top));
}
