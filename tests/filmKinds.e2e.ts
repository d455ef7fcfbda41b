/** Films of the kinds that people and agents bring along: each shows the same in a preview, in a still and in the video. */
import { openPage } from '@vantora/browser/page.ts';
import { type Browser, startBrowser } from '@vantora/browser/startBrowser.ts';
import { playFilm } from '@vantora/cli/film/playFilm.ts';
import { renderFilm } from '@vantora/cli/render/renderFilm.ts';
import { takeStills } from '@vantora/cli/render/takeStills.ts';
import { cp, mkdtemp, readFile, readdir, rm } from 'node:fs/promises';
import { tmpdir } from 'node:os';
import { basename, join } from 'node:path';
import { afterAll, beforeAll, expect, test } from 'vitest';
import { difference } from './player/smallFilm.testkit.ts';
import { useRecordingBrowser } from './recordingBrowser.testkit.ts';

const folder = 'tests/films/kinds';
/**
 * They are copied side by side into `lib` under their base names, which therefore have to differ.
 * The three.js module imports its core from the same folder, so both are needed.
 */
const libraries = [
  'd3/dist/d3.min.js',
  'animejs/dist/bundles/anime.umd.min.js',
  'chart.js/dist/chart.umd.min.js',
  'pixi.js/dist/pixi.min.js',
  'p5/lib/p5.min.js',
  'three/build/three.module.js',
  'three/build/three.core.js',
];
const footage = 'dev/films/frames/assets/numbered.mp4';
/**
 * Each page in the folder becomes a test of its own, so a new kind needs no entry here.
 */
const kinds = (await readdir(folder)).filter((name) => name.endsWith('.html'));
/** Forwards and back, at frames of the film. */
const moments = [0.5, 1.6, 1];
/**
 * At ten frames a second the moments fall on frames 5, 16 and 10.
 */
const rate = { num: 10, den: 1 };

const early = useRecordingBrowser();
let project: string;
let browser: Browser;
beforeAll(async () => {
  project = await mkdtemp(join(tmpdir(), 'vantora-kinds-'));
  await cp(folder, project, { recursive: true });
  for (const path of libraries) await cp(join('node_modules', path), join(project, 'lib', basename(path)));
  await cp(footage, join(project, basename(footage)));
  browser = await startBrowser();
});
afterAll(async () => {
  await browser.close();
  await rm(project, { recursive: true, force: true });
});

/**
 * Takes the pictures from one page in the order of `moments`, so that each can be compared with
 * the still at the same index.
 */
async function previewed(composition: string): Promise<Buffer[]> {
  const film = await playFilm(project, { path: composition, warn: () => {} });
  const page = await openPage(browser, { width: 320, height: 180 });
  const load = async () => {
    await page.go(new URL('film/index.html', film.address).href);
    await page.run('__player.whenReady()');
  };
  await load();
  const pictures: Buffer[] = [];
  for (const moment of moments) {
    // A falsy answer means that the player has not shown the moment, as may happen on the way back
    // from 1.6 to 1. The film is then loaded afresh, taken out of its free run and sent there
    // again.
    const isShown = await page.run(`__player.renderSeek(${moment})`);
    if (!isShown) {
      await load();
      await page.run('__player.setFree(false)');
      await page.run(`__player.renderSeek(${moment})`);
    }
    pictures.push(await page.capture());
  }
  await Promise.all([page.close(), film.close()]);
  return pictures;
}

async function exported(composition: string, warn: (sentence: string) => void): Promise<Buffer[]> {
  // Each render gets an empty folder of its own, so that the listing below holds its frames and no
  // others.
  const output = await mkdtemp(join(project, `${composition}-`));
  const encoding = { format: 'png', quality: 'standard' } as const;
  const { signal } = new AbortController();
  // One page goes on from the first frame, the other begins in the middle.
  const pages = { workers: 2, early };
  await renderFilm({ folder: project, composition, output, rate, encoding, signal, tell: () => {}, warn, ...pages });
  // The listing comes in no promised order. Once sorted, the index is the frame number: 1.6 × 10
  // picks file 16, and rounding takes care of products that are a hair off.
  const files = (await readdir(output)).toSorted();
  return Promise.all(moments.map((moment) => readFile(join(output, files[Math.round(moment * rate.num)]!))));
}

test.each(kinds)('%s', async (composition) => {
  const said: string[] = [];
  const warn = (sentence: string) => {
    // Which of two ways it is recorded, with the same pictures, depends on how soon its worker answers.
    const isWay = composition.startsWith('worker-') && sentence.startsWith('This film is recorded the slow way');
    if (!isWay) said.push(sentence);
  };
  const { signal } = new AbortController();
  // The stills are the measure that both the preview and the video are held against.
  const stills = await takeStills({ folder: project, composition, signal, warn, early }, moments);
  const others = { preview: await previewed(composition), video: await exported(composition, warn) };
  const differing = Object.entries(others).map(async ([name, pictures]) => {
    const shares = await Promise.all(pictures.map((picture, at) => difference(picture, Buffer.from(stills[at]!))));
    // Keeps the differences above 0.002, so a film that agrees leaves an empty list, and a failure
    // names the way of showing and how far it is off.
    return [name, shares.filter((share) => share > 0.002)];
  });
  expect(Object.fromEntries(await Promise.all(differing))).toEqual({ preview: [], video: [] });
  // A film that stands still would pass the comparison without proving that any moment was
  // reached, so the first two stills have to differ.
  expect(await difference(Buffer.from(stills[0]!), Buffer.from(stills[1]!)), 'moves').toBeGreaterThan(0.01);
  expect(said).toEqual([]);
});
