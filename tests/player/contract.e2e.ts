import { chromium, type Browser } from 'playwright-core';
import sharp from 'sharp';
import { afterAll, beforeAll, expect, test } from 'vitest';
import { smallFilms } from './compositions.data.ts';
import { serveFilm } from './filmServer.testkit.ts';
import { compileSmall, openSmall, pictureAt, sharedFiles } from './smallFilm.testkit.ts';

let browser: Browser;
let server: Awaited<ReturnType<typeof serveFilm>>;
const addressOf = (name: string) => `/${encodeURIComponent(name)}`;

beforeAll(async () => {
  const pages = await Promise.all(smallFilms.map(async (film) => [addressOf(film.name), await compileSmall(film)]));
  server = await serveFilm('dev/films/frames/assets', { ...sharedFiles, ...Object.fromEntries(pages) });
  browser = await chromium.launch({
    executablePath: process.env.CHROMIUM ?? '/usr/bin/chromium',
    args: ['--no-sandbox', '--autoplay-policy=no-user-gesture-required'],
  });
});
afterAll(async () => {
  await browser.close();
  await server.close();
});

/** Near and far, forwards and backwards; in the second half each moment has other neighbours. */
const moments = Array.from({ length: 10 }, (_, at) => ((at * 73) % 120) / 30);
const seeks = [...moments, ...moments.map((_, at) => moments[(at * 7 + 3) % moments.length]!)];

/** Share of pixels that are plainly different. The browser smooths letters that have moved a little differently. */
async function difference(one: Buffer, other: Buffer): Promise<number> {
  if (one.equals(other)) return 0;
  const [a, b] = await Promise.all([one, other].map((png) => sharp(png).removeAlpha().raw().toBuffer()));
  return a!.filter((value, at) => Math.abs(value - b![at]!) > 40).length / a!.length;
}

test.concurrent.each(smallFilms)('$name: a moment looks the same from wherever it is reached', async ({ name }) => {
  const tab = await openSmall(browser, server.address + addressOf(name));
  const pictures = new Map<number, Buffer>();
  const changed: number[] = [];
  for (const moment of seeks) {
    const picture = await pictureAt(tab, moment);
    if ((await difference(pictures.get(moment) ?? picture, picture)) > 0.001) changed.push(moment);
    pictures.set(moment, picture);
  }
  await tab.close();
  expect(changed).toEqual([]);
});
