/*
 * Checks two clean-ups on real folders with drawn JPEGs: the one for posters of a refusal and the
 * one for thumbnails. Each test gets a temporary folder of its own, and the height of a black bar
 * decides what a picture passes for.
 */
import { mkdirSync, mkdtempSync, readdirSync, rmSync, symlinkSync, utimesSync, writeFileSync } from 'node:fs';
import { tmpdir } from 'node:os';
import { dirname, join } from 'node:path';
import sharp from 'sharp';
import { afterEach, beforeEach, expect, test } from 'vitest';
import { sweepThumbnails } from '@vantora/studio-server/media/keptThumbnails.ts';
import { dropRefusalPosters } from './refusalPosters.ts';

let base: string;
beforeEach(() => void (base = mkdtempSync(join(tmpdir(), 'sweeps-'))));
afterEach(() => rmSync(base, { recursive: true }));

/** White, with a black bar that begins at this row. */
async function put(path: string, barAt?: number) {
  // A bar at row 4 lies at the top edge and passes for a refusal; one at row 90 lies mid-picture
  // and passes for a film. Without a bar the picture is blank.
  const bar = barAt === undefined ? '' : `<rect x="8" y="${barAt}" width="120" height="8"/>`;
  const svg = `<svg xmlns="http://www.w3.org/2000/svg" width="320" height="180"><rect width="320" height="180" fill="#fff"/>${bar}</svg>`;
  mkdirSync(dirname(join(base, path)), { recursive: true });
  writeFileSync(join(base, path), await sharp(Buffer.from(svg)).jpeg().toBuffer());
}

test('posters of a refusal go, once; those of films and blank ones stay', async () => {
  await Promise.all([put('refusal/poster.jpg', 4), put('film/poster.jpg', 90), put('blank/poster.jpg')]);
  // `expect.fail` stands in for the warning, so a sweep that stops early fails the test.
  expect(await dropRefusalPosters(base, expect.fail)).toEqual(['refusal']);
  // Would be dropped by a first sweep; it stays because the marker is there.
  await put('later/poster.jpg', 4);
  expect(await dropRefusalPosters(base, expect.fail)).toEqual([]);
  expect(readdirSync(base)).toEqual(['.refusal-posters-swept', 'blank', 'film', 'later']);
});

test('blank and old thumbnails go, but not through a link, and none that is not ours', async () => {
  // Names of 64 equal hex digits have the form of the app's own thumbnails, which `holiday.jpg`
  // lacks.
  const [blank, old, good] = ['a', 'b', 'c'].map((digit) => `${digit.repeat(64)}.jpg`);
  await Promise.all([
    put(`film/.thumbnails/${blank}`),
    ...[old, good, 'holiday.jpg'].map((name) => put(`film/.thumbnails/${name}`, 90)),
  ]);
  // Both get a time of 1970, so that age alone does not explain why one of them stays.
  for (const name of [old, 'holiday.jpg']) utimesSync(join(base, `film/.thumbnails/${name}`), 0, 0);
  mkdirSync(join(base, 'other'));
  symlinkSync(join(base, 'film/.thumbnails'), join(base, 'other/.thumbnails'));
  // This folder reaches the thumbnails through a link, so all four must still be there afterwards.
  await sweepThumbnails(join(base, 'other'));
  expect(readdirSync(join(base, 'film/.thumbnails'))).toHaveLength(4);
  await sweepThumbnails(join(base, 'film'));
  expect(readdirSync(join(base, 'film/.thumbnails'))).toEqual([good, 'holiday.jpg']);
});
