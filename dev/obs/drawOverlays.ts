/*
 * Draws a small preview for each overlay in the catalogue. Two backgrounds are made from the given
 * pictures, one with the camera above the game and one with the game alone. For an entry, the
 * overlay is laid over a page showing the matching background, a still is taken of it, and a cut
 * from that still is saved among the app's looks. All entries work in one temporary folder, which
 * goes at the end.
 */
import { blankPage } from '@vantora/core/source/blankPage.ts';
import { CATALOG } from '@vantora/studio-contracts/streams/overlays.data.ts';
import { layOverlay } from '@vantora/streams/decorate/layOverlay.ts';
import { runFile } from '@vantora/system/process/runFile.ts';
import { copyFile, mkdir, mkdtemp, rm, writeFile } from 'node:fs/promises';
import { tmpdir } from 'node:os';
import { dirname, join } from 'node:path';
import { fileURLToPath } from 'node:url';
import sharp from 'sharp';

/** Draws the small pictures by which people choose a card: `npx tsx dev/obs/drawOverlays.ts CAMERA.png GAME.webp`. */
const [camera, game] = process.argv.slice(2) as [string, string];
const root = fileURLToPath(new URL('../../', import.meta.url));
const looks = join(root, 'app/renderer/streams/looks');
/**
 * Of 1920 rows the camera gets 768, which leaves 1152 for the game.
 */
const cameraHeight = 768;
const shown = { width: 132, height: 234 };

const folder = await mkdtemp(join(tmpdir(), 'overlays-'));
await mkdir(looks, { recursive: true });
const part = (file: string, height: number) => sharp(file).resize(1080, height, { fit: 'cover' }).toBuffer();
const [face, below] = [await part(camera, cameraHeight), await part(game, 1920 - cameraHeight)];
await sharp({ create: { width: 1080, height: 1920, channels: 3, background: '#000' } })
  .composite([
    { input: face, top: 0, left: 0 },
    { input: below, top: cameraHeight, left: 0 },
  ])
  .jpeg()
  .toFile(join(folder, 'seam.jpg'));
// Both backgrounds are named after a slot, because the page below asks for its slot's name with
// .jpg.
await sharp(await part(game, 1920)).toFile(join(folder, 'lower.jpg'));

for (const [clipIndex, { id, slot }] of CATALOG.entries()) {
  const film = blankPage({
    ...{ name: id, width: 1080, height: 1920, duration: 6 },
    elements: [`<img class="clip" src="${slot}.jpg" alt="" data-start="0" data-duration="6" data-track-index="0" />`],
  });
  // Only the seam background has a camera; 0 tells the overlay that there is none.
  const camH = slot === 'seam' ? cameraHeight : 0;
  const request = { choice: id, clipIndex, camH, caption: 'WAIT FOR IT', channel: null, punchline: null };
  const { fonts, pages } = layOverlay(film, request);
  for (const { path, text } of pages) {
    await mkdir(dirname(join(folder, path)), { recursive: true });
    await writeFile(join(folder, path), text);
  }
  for (const { file, path } of fonts)
    await copyFile(join(root, 'app/resources/streams/fonts', file), join(folder, path));
  const still = join(folder, `${id}.png`);
  // Well inside the six seconds of the page, not at its first moment.
  await runFile('npx', ['vantora', 'snapshot', folder, '--at', '2.5', '--no-end', '-o', still], { cwd: root });
  // Nearer than it is, or nobody could tell them apart.
  const near = { left: 0, top: slot === 'seam' ? 130 : 480, width: 780, height: 1383 };
  // The cut has nearly the shape of the small picture (780 to 1383, 132 to 234), so resizing trims
  // next to nothing. Both cuts stay inside the 1920 rows: 480 and 1383 make 1863.
  await sharp(still)
    .extract(near)
    .resize(shown.width, shown.height)
    .webp({ quality: 76 })
    .toFile(join(looks, `${id}.webp`));
}
await rm(folder, { recursive: true });
