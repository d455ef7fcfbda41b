/** Makes a JPEG of one photograph that no page can show, and ends. */
import decodeHeic from 'heic-decode';
import { readFile, writeFile } from 'node:fs/promises';
import { parentPort, workerData } from 'node:worker_threads';
import sharp from 'sharp';

export interface PhotoRequest {
  file: string;
  output: string;
  isHeif: boolean;
}
/** Without a message it went well. */
export interface PhotoAnswer {
  message?: string;
}

const quality = 92;

async function convert({ file, output, isHeif }: PhotoRequest): Promise<void> {
  if (!isHeif) {
    await sharp(file, { limitInputPixels: false }).rotate().keepIccProfile().jpeg({ quality }).toFile(output);
    return;
  }
  const photo = await readFile(file);
  const { width, height, data } = await decodeHeic({ buffer: photo });
  const picture = sharp(data, { raw: { width, height, channels: 4 }, limitInputPixels: false }).removeAlpha();
  const jpeg = await picture.jpeg({ quality }).toBuffer();
  await writeFile(output, withProfile(jpeg, profileOf(photo)));
}

/** Telephones keep their colours in a wider range than the usual one, and say so in a profile. */
function profileOf(photo: Buffer): Buffer | undefined {
  const at = photo.indexOf('colrprof', 0, 'latin1');
  const length = at < 4 ? 0 : photo.readUInt32BE(at - 4) - 12;
  return length > 0 && length < 65_000 ? photo.subarray(at + 8, at + 8 + length) : undefined;
}

/** The profile follows the two bytes with which every JPEG begins. */
function withProfile(jpeg: Buffer, profile: Buffer | undefined): Buffer {
  if (!profile) return jpeg;
  const content = Buffer.concat([Buffer.from('ICC_PROFILE\0\x01\x01', 'latin1'), profile]);
  const head = Buffer.from([0xff, 0xe2, 0, 0]);
  head.writeUInt16BE(content.length + 2, 2);
  return Buffer.concat([jpeg.subarray(0, 2), head, content, jpeg.subarray(2)]);
}

const answer = (message: PhotoAnswer) => parentPort?.postMessage(message);
convert((workerData as { data: PhotoRequest }).data).then(
  () => answer({}),
  (failure: Error) => answer({ message: failure.message }),
);
