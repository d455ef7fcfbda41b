import { open } from 'node:fs/promises';
import { join } from 'node:path';
import { Worker } from 'node:worker_threads';
import { nameWithEnding } from './conversion.ts';

/** Given as text, so that it needs no file of its own wherever the program is bundled. */
const workerText = `
const { readFileSync, writeFileSync } = require('node:fs');
const { createRequire } = require('node:module');
const { parentPort, workerData } = require('node:worker_threads');
const load = createRequire(workerData.from);

/** Telephones keep their colours in a wider range than the usual one, and say so in a profile. */
function profileOf(photo) {
  const at = photo.indexOf('colrprof', 0, 'latin1');
  const length = at < 4 ? 0 : photo.readUInt32BE(at - 4) - 12;
  return length > 0 && length < 65_000 ? photo.subarray(at + 8, at + 8 + length) : undefined;
}

function withProfile(jpeg, profile) {
  if (!profile) return jpeg;
  const content = Buffer.concat([Buffer.from('ICC_PROFILE\\0\\x01\\x01', 'latin1'), profile]);
  const head = Buffer.from([0xff, 0xe2, 0, 0]);
  head.writeUInt16BE(content.length + 2, 2);
  return Buffer.concat([jpeg.subarray(0, 2), head, content, jpeg.subarray(2)]);
}

async function convert({ file, output, isHeif }) {
  const sharp = load('sharp');
  if (!isHeif) {
    const picture = sharp(file, { limitInputPixels: false }).rotate().keepIccProfile();
    return picture.jpeg({ quality: 92 }).toFile(output);
  }
  const photo = readFileSync(file);
  const { width, height, data } = await load('heic-decode')({ buffer: photo });
  const picture = sharp(data, { raw: { width, height, channels: 4 }, limitInputPixels: false }).removeAlpha();
  writeFileSync(output, withProfile(await picture.jpeg({ quality: 92 }).toBuffer(), profileOf(photo)));
}
convert(workerData).then(() => parentPort.postMessage({}), ({ message }) => parentPort.postMessage({ message }));`;

const heifBrands = new Set(['heic', 'heix', 'heim', 'heis', 'hevc', 'hevx', 'mif1', 'msf1']);

/** By its content: telephones and chat programs give such photographs the names of others. */
async function isHeif(file: string): Promise<boolean> {
  const opened = await open(file);
  try {
    const { buffer } = await opened.read(Buffer.alloc(64), 0, 64, 0);
    const brand = buffer.toString('latin1', 8, 12);
    // AVIF may come under a general brand; pages show it.
    return buffer.toString('latin1', 4, 8) === 'ftyp' && heifBrands.has(brand) && !buffer.includes('avif');
  } finally {
    await opened.close();
  }
}

/**
 * A JPEG of a photograph that no page can show, made in `folder`; nothing where pages show it as it is. Decoding takes
 * a second and much memory, so it has a thread of its own.
 */
export async function photoForPages(file: string, folder: string, signal?: AbortSignal): Promise<string | undefined> {
  const heif = await isHeif(file);
  if (!heif && !/\.tiff?$/i.test(file)) return undefined;
  const output = join(folder, nameWithEnding(file, '.jpg'));
  const worker = new Worker(workerText, {
    eval: true,
    execArgv: [],
    name: 'photo',
    workerData: { from: import.meta.url, file, output, isHeif: heif },
  });
  const stop = () => void worker.terminate();
  signal?.addEventListener('abort', stop);
  try {
    const answer = await new Promise<{ message?: string }>((settle, fail) => {
      worker.on('message', settle);
      worker.on('error', fail);
      worker.on('exit', () => fail(new Error('The thread for photographs ended.')));
    });
    if (answer.message !== undefined) throw new Error(answer.message);
    return output;
  } catch (failure) {
    signal?.throwIfAborted();
    throw failure;
  } finally {
    signal?.removeEventListener('abort', stop);
    stop();
  }
}
