/*
 * Checks in a real browser that the picture of a compiled film depends only on the moment it is
 * set to. The small films and two special ones are compiled first and served together; a test that
 * needs another page starts its own server. Pictures of the same moment, reached from different
 * places, are compared, and further tests cover volume, files without an answer and what the app
 * adds to a page. Concurrent tests share the browser, so each closes just its own tab.
 */
import { addToPreview } from '@vantora/studio-server/preview/pageAdditions.ts';
import { withSlideshow } from '@vantora/studio-server/preview/slideshow.ts';
import { readFileSync } from 'node:fs';
import { chromium, type Browser, type Page } from 'playwright-core';
import { afterAll, beforeAll, expect, test } from 'vitest';
import { smallFilms } from './compositions.data.ts';
import { serveFilm } from './filmServer.testkit.ts';
import { compileSmall, compileWritten, difference, openSmall, pictureAt, sharedFiles } from './smallFilm.testkit.ts';

let browser: Browser;
let server: Awaited<ReturnType<typeof serveFilm>>;
const addressOf = (name: string) => `/${encodeURIComponent(name)}`;

const sound = (attributes: string) =>
  `<audio src="/numbered.mp4" data-start="0" data-duration="4" data-volume="0.5" ${attributes}></audio>`;
const faded = {
  name: 'volume',
  body: sound('') + sound(`data-automation='{"version":1,"lanes":[{"target":"volume","points":[{"t":0,"v":0.5}]}]}'`),
  script: `timeline.to('audio', { volume: 1.5, duration: 4, ease: 'none' }, 0)`,
};

/** Everything that a film can wait for, on a server that never answers. */
const unanswered = {
  name: 'files that never come',
  body: `<img src="/unanswered.png" data-color-grading='{"adjust":{"exposure":1}}'>
    <img src="/photo.svg" data-color-grading='{"lut":"/unanswered.cube"}'>
    <i style="display:block;width:9px;height:9px;background-image:url(/unanswered.gif)"></i>
    <div data-lottie-src="/unanswered.json" style="width:9px;height:9px"></div>`,
};

beforeAll(async () => {
  const pages = await Promise.all(smallFilms.map(async (film) => [addressOf(film.name), await compileSmall(film)]));
  for (const film of [faded, unanswered]) pages.push([addressOf(film.name), await compileSmall(film)]);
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
/**
 * Since 7 and 10 share no factor, the index meets all ten moments once: 3, 0, 7, 4, 1, 8, 5, 2, 9,
 * 6. Another length needs a factor that shares none with it. The moments are whole thirtieths of a
 * second, beginning 0, 2.43, 0.87, and stay below 4.
 */
const seeks = [...moments, ...moments.map((_, at) => moments[(at * 7 + 3) % moments.length]!)];

/**
 * Closes the tab it is given. The moments it returns are unstretched: with a stretch of 5, a
 * reported 2.6 means second 13 of the film, and the furthest moment, 3.47, reaches 17.3.
 */
async function changedMoments(tab: Page, stretch = 1): Promise<number[]> {
  const pictures = new Map<number, Buffer>();
  const changed: number[] = [];
  for (const moment of seeks) {
    const picture = await pictureAt(tab, moment * stretch);
    // On the first visit there is no earlier picture, so the new one is compared with itself and
    // does not count as changed.
    if ((await difference(pictures.get(moment) ?? picture, picture)) > 0.001) changed.push(moment);
    pictures.set(moment, picture);
  }
  await tab.close();
  return changed;
}

test.concurrent.each(smallFilms)('$name: a moment looks the same from wherever it is reached', async ({ name }) => {
  expect(await changedMoments(await openSmall(browser, server.address + addressOf(name)))).toEqual([]);
});

test.concurrent('so does a moment of the launch film', async () => {
  const read = (path: string) =>
    readFileSync(`dev/films/launch/${path}`, 'utf8').replace(/https:[^"]+gsap\.min\.js/, '/gsap.js');
  const scene = 'compositions/timetable.html';
  const page = await compileWritten(read('index.html'), { [scene]: read(scene) });
  const launch = await serveFilm('dev/films/launch', { '/': page });
  const changed = await changedMoments(
    await openSmall(browser, `${launch.address}/`, { width: 1920, height: 1080 }),
    5,
  );
  await launch.close();
  expect(changed).toEqual([]);
});

test('a tween of the volume begins at the written one and takes its place, but a lane wins', async () => {
  const tab = await openSmall(browser, server.address + addressOf(faded.name));
  // The volume is read with the getter of a new iframe, because a script in the page may have put
  // its own property in place of the usual one. Applied to each sound, that getter tells the
  // volume the element really has.
  const heardAt = (seconds: number) =>
    tab.evaluate(`(async () => {
      await __player.seek(${seconds});
      const untouched = document.body.appendChild(document.createElement('iframe')).contentWindow.HTMLMediaElement.prototype;
      return [...document.querySelectorAll('audio')].map((sound) => Reflect.get(untouched, 'volume', sound));
    })()`);
  // The tween runs straight from 0.5 to 1.5 in 4 seconds: 0.75 at second 1, and 1.25 at second 3,
  // where the element can go no higher than 1. Going back to 0 gives the written 0.5 again. The
  // sound with the lane stays at 0.25, which is the written 0.5 times the lane's 0.5.
  expect([await heardAt(1), await heardAt(3), await heardAt(0)]).toEqual([
    [0.75, 0.25],
    [1, 0.25],
    [0.5, 0.25],
  ]);
  await tab.close();
});

test.concurrent('a film can be played though its files never come', async () => {
  const tab = await browser.newPage();
  tab.setDefaultTimeout(90_000);
  // The load event waits for pictures that never come, so waiting for it would time out. The page
  // is taken as soon as its answer begins, and the element awaited next shows that the body has
  // been read that far.
  await tab.goto(server.address + addressOf(unanswered.name), { waitUntil: 'commit' });
  await tab.locator('[data-lottie-src]').waitFor({ state: 'attached' });
  await tab.evaluate('__player.whenReady()');
  await tab.close();
});

/** The film's own timers stand still with it, and what the app puts beside its scripts must not. */
test('a film that stands still has all its pictures, and its slides begin', async () => {
  // With 4000 pixels above each, the later ones lie far below the window, where a lazy picture may
  // not be fetched until it is scrolled to. The different queries make six separate requests of
  // one file.
  const pictures = Array.from({ length: 6 }, (_, at) => `<img src="/photo.svg?${at}" style="margin-top: 4000px">`);
  const slides =
    '<script type="application/vantora-slideshow+json">{"slides":[{"sceneId":"one"},{"sceneId":"two"}]}</script>';
  const scenes = ['one', 'two'].map((id, at) => `<div id="${id}" data-start="${at * 2}" data-duration="2"></div>`);
  const film = await compileSmall({ name: 'beside', body: scenes.join('') + pictures.join('') + slides });
  const page = withSlideshow(addToPreview(film, { libraryBase: '', capture: false }));
  const served = await serveFilm('dev/films/frames/assets', { ...sharedFiles, '/': page });
  const tab = await browser.newPage();
  await tab.goto(`${served.address}/`);
  await expect.poll(() => tab.locator('img[loading="lazy"]').count()).toBe(0);
  await expect.poll(() => tab.evaluate('document.body.style.transform')).toContain('scale');
  await tab.close();
  await served.close();
});
