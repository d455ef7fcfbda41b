/*
 * Renders a run of drawn pieces to PNG stills in a temporary folder, has ffmpeg join them into one
 * H.264 MP4 and answers its bytes. The folder is removed whether or not that succeeds.
 */
import { runFfmpeg } from '@vantora/ffmpeg/runFfmpeg.ts';
import { mkdtemp, readFile, rm, writeFile } from 'node:fs/promises';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import sharp from 'sharp';
import { drawPiece } from './pieces.ts';

const size = { width: 640, height: 360 };

/** A film of pieces that follow each other, each for so many seconds. */
export async function drawFilm(count: number, first: number, seconds: number): Promise<Buffer> {
  const folder = await mkdtemp(join(tmpdir(), 'vantora-film-'));
  try {
    const stills = Array.from({ length: count }, (_, at) => join(folder, `${at}.png`));
    for (const [at, file] of stills.entries()) {
      // The pieces differ in shape and concat needs inputs of one size, so a piece is fitted whole
      // into the frame and the rest is filled.
      const picture = sharp(Buffer.from(drawPiece(first + at))).resize({
        ...size,
        fit: 'contain',
        background: '#17333d',
      });
      await writeFile(file, await picture.png().toBuffer());
    }
    // A looped still has no end of its own; `-t` before its `-i` gives it one.
    const inputs = stills.flatMap((file) => ['-loop', '1', '-framerate', '12', '-t', String(seconds), '-i', file]);
    const joined = `${stills.map((_, at) => `[${at}:v]`).join('')}concat=n=${count}:v=1:a=0,format=yuv420p`;
    const film = join(folder, 'film.mp4');
    const coding = ['-c:v', 'libx264', '-preset', 'ultrafast', '-g', '12', '-movflags', '+faststart'];
    await runFfmpeg([...inputs, '-filter_complex', joined, ...coding, film]);
    return await readFile(film);
  } finally {
    await rm(folder, { recursive: true, force: true });
  }
}
