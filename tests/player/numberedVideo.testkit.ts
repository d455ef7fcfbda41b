import { spawn } from 'node:child_process';
import { once } from 'node:events';

/** Twelve squares, black or white, hold a number that survives any codec. */
const BITS = 12;
export const SQUARE = 40;
export const STRIP = { width: BITS * SQUARE, height: SQUARE };

/** A silent or sounding clip whose every picture shows its own number. */
export async function makeNumberedVideo(file: string, { fps = 30, seconds = 10, tone = false } = {}) {
  const sound = tone ? ['-f', 'lavfi', '-i', `sine=frequency=440:duration=${seconds}`, '-c:a', 'aac'] : [];
  const input = [
    '-f',
    'rawvideo',
    '-pix_fmt',
    'gray',
    '-s',
    `${STRIP.width}x${STRIP.height}`,
    '-r',
    String(fps),
    '-i',
    '-',
  ];
  const coded = [
    '-c:v',
    'libx264',
    '-preset',
    'ultrafast',
    '-g',
    '60',
    '-pix_fmt',
    'yuv420p',
    '-movflags',
    '+faststart',
  ];
  const maker = spawn(
    'ffmpeg',
    ['-v', 'error', '-y', ...input, ...sound.slice(0, 4), ...coded, ...sound.slice(4), file],
    {
      stdio: ['pipe', 'inherit', 'inherit'],
    },
  );
  for (let frame = 0; frame < fps * seconds; frame += 1) {
    const row = Buffer.alloc(STRIP.width);
    for (let bit = 0; bit < BITS; bit += 1) row.fill((frame >> bit) & 1 ? 235 : 16, bit * SQUARE, (bit + 1) * SQUARE);
    if (!maker.stdin.write(Buffer.concat(Array.from({ length: STRIP.height }, () => row))))
      await once(maker.stdin, 'drain');
  }
  maker.stdin.end();
  const [code] = (await once(maker, 'close')) as [number];
  if (code !== 0) throw new Error(`ffmpeg ended with ${code}`);
}

/** Reads the number back from a strip of a picture: `lumaAt` answers 0 to 255. */
export function readNumber(lumaAt: (x: number, y: number) => number, left: number, top: number): number {
  let number = 0;
  for (let bit = 0; bit < BITS; bit += 1) {
    if (lumaAt(left + (bit + 0.5) * SQUARE, top + SQUARE / 2) > 127) number |= 1 << bit;
  }
  return number;
}
