/** Two pages that are written differently and have to show the same. */
import { cutElement } from '@vantora/core/source/cutElement.ts';
import { generateVantoraHtml } from '@vantora/core/generate/generatePage.ts';
import { bakeVnaColorGradingCube } from '@vantora/core/grading/bakeCube.ts';
import { findTool } from '@vantora/ffmpeg/findTool.ts';
import { execFileSync } from 'node:child_process';
import { mkdtempSync, rmSync, writeFileSync } from 'node:fs';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import sharp from 'sharp';
import { chromium, type Browser } from 'playwright-core';
import { afterAll, beforeAll, expect, test } from 'vitest';
import { serveFilm } from './filmServer.testkit.ts';
import { compileWritten, difference, openSmall, pageOfSmall, pictureAt } from './smallFilm.testkit.ts';

/**
 * One browser serves the whole file. The tests run side by side in it, and each of them opens tabs
 * of its own.
 */
let browser: Browser;
beforeAll(async () => {
  browser = await chromium.launch({
    executablePath: process.env.CHROMIUM ?? '/usr/bin/chromium',
    args: ['--no-sandbox'],
  });
});
afterAll(() => browser.close());

/**
 * Seconds within films that last 4. The cuts below are made at 2, so 1.9 lies just before one, 2
 * on it and 2.6 behind it. The last step goes back from 3.9 to 1.2, which shows whether a page
 * also gets its picture right when it is wound back.
 */
const MOMENTS = [0.5, 1.9, 2, 2.6, 3.9, 1.2];
/**
 * Its width of 240 is what a script below reads as naturalWidth.
 */
const WIDE = '<svg xmlns="http://www.w3.org/2000/svg" width="240" height="1"/>';

/**
 * Serves both pages from one server, opens a tab for each and compares their screenshots moment by
 * moment. Moments that differ are gathered instead of ending the test at once, so a failure lists
 * all of them.
 */
async function expectSamePictures(one: string, other: string) {
  const server = await serveFilm('dev/films/frames/assets', { '/one': one, '/other': other, '/wide.svg': WIDE });
  const tabs = await Promise.all(['/one', '/other'].map((path) => openSmall(browser, server.address + path)));
  const changed: number[] = [];
  const seen = new Set<string>();
  // The moments follow one another because a tab has a single playhead. Only the two tabs work at
  // the same time.
  for (const moment of MOMENTS) {
    const [a, b] = await Promise.all(tabs.map((tab) => pictureAt(tab, moment)));
    // A picture of 320 by 180 has 172,800 colour values, so 172 of them may be plainly different
    // and 173 may not.
    if ((await difference(a!, b!)) > 0.001) changed.push(moment);
    // Only the first page is recorded. It has to give at least three different pictures, or two
    // pages that both stand still would pass as equal.
    seen.add(a!.toString('base64'));
  }
  await Promise.all(tabs.map((tab) => tab.close()));
  await server.close();
  expect({ changed, moves: seen.size > 2 }).toEqual({ changed: [], moves: true });
}

/**
 * The marks are inline blocks because a plain inline element takes neither a width nor a
 * transform, and the scripts move them by transforms.
 */
const MARKS =
  '<style>#clip { position: absolute; inset: 0 } #clip i { display: inline-block; width: 40px; height: 60px; margin: 4px; background: teal }</style>';
/**
 * Left empty, it gives a clip that the film's script has to fill.
 */
const clip = (inside = '') => `${MARKS}<div id="clip" data-start="0" data-duration="4">${inside}</div>`;

// Each film has a motion under way at 2 seconds, where the cut falls. With the stagger of 1, for
// example, the first bar moves from 1 to 3 and the second from 2 to 4, so one is cut in the middle
// and the other begins right at the cut.
test.concurrent.each([
  {
    name: 'an eased motion of its own',
    body: clip('<i></i>'),
    script: `timeline.to('#clip', { x: 200, rotation: 20, duration: 3, ease: 'back.inOut' }, 0.5)`,
  },
  {
    name: 'parts with ids and a stagger',
    body: clip('<i id="first"></i><i class="bar"></i><i class="bar"></i>'),
    script: `timeline.to('#first', { y: 90, duration: 4 }, 0); timeline.to('.bar', { y: 90, duration: 2, stagger: 1 }, 1)`,
  },
  {
    name: 'marks that a script draws and moves',
    body: clip(),
    script: `const holder = document.getElementById('clip');
      [30, 80, 50].forEach((height, at) => {
        const mark = document.createElement('i');
        mark.style.height = height + 'px';
        holder.append(mark);
        timeline.to(mark, { y: 80, duration: 2 }, at);
      })`,
  },
  {
    name: 'marks that a script writes, moved by their class',
    body: clip(),
    script: `document.querySelector('#clip').innerHTML = '<i class="dot"></i>'.repeat(4);
      timeline.from('.dot', { y: 100, duration: 2, stagger: 0.5 }, 0)`,
  },
  {
    name: 'a place in a row, between others',
    body: `<style>p { display: flex; gap: 20px; justify-content: center } b { position: relative; width: 60px; height: 60px; background: teal }</style>
      <p><b></b><b id="clip" data-start="1" data-duration="2"></b><b></b></p>`,
    script: `timeline.to('#clip', { top: 80, duration: 2 }, 1)`,
  },
])('a clip with $name looks the same after a cut', async (film) => {
  const whole = pageOfSmall(film);
  // The time of the cut has to lie inside the clip. The one in the row runs from 1 to 3, the
  // others from 0 to 4. As they are written, the scripts know only the old id or the classes,
  // never "rest".
  const { html } = cutElement(whole, { target: { id: 'clip' }, splitTime: 2, newId: 'rest' })!;
  await expectSamePictures(await compileWritten(whole), await compileWritten(html));
});

// Were the second half to begin the scene anew, 2.6 seconds would show the scene at 0.6: the marks
// higher up, and the one that starts at 1 not yet due.
test.concurrent('a mounted scene goes on after a cut where it was, with its clips and its footage', async () => {
  const scene = `<div data-composition-id="scene">${MARKS}<div id="clip"><i></i><i data-start="1" data-duration="2"></i></div>
    <video src="/numbered.mp4" data-start="0.5" data-duration="3.5" muted style="position:absolute;right:0;width:160px"></video></div>
    <script>__timelines.scene = gsap.timeline({ paused: true }).to('i', { y: 90, duration: 4 });</script>`;
  const body = '<div id="host" data-composition-src="scene.html" data-start="0" data-duration="4"></div>';
  const whole = pageOfSmall({ name: 'scene', body });
  const { html } = cutElement(whole, { target: { id: 'host' }, splitTime: 2, newId: 'rest' })!;
  // Both pages get the same scene file, so that the cut in the host page is all they differ in.
  const compile = (page: string) => compileWritten(page, { 'scene.html': scene });
  await expectSamePictures(await compile(whole), await compile(html));
});

// The first style of each pair places the scenes by hand, the second leaves that to the flow. In
// the smaller case the calc gives 0 for the scene that starts at 0 and 2 × 45 = 90 pixels for the
// one that starts at 2, just below a first scene of 90 pixels.
test.concurrent.each([
  { name: 'that fill the film follow each other in it', placed: 'position: absolute; inset: 0', flowing: '' },
  {
    name: 'that are shown smaller than they are keep their places',
    placed: 'position: absolute; top: calc(var(--start) * 45px); height: 90px; width: 320px; overflow: hidden',
    flowing: 'height: 90px; overflow: hidden',
  },
])('scenes $name, also where nothing places them', async ({ placed, flowing }) => {
  // A scene is as high as the film. If the first one kept its room after its end, the second would
  // lie below the visible 180 pixels.
  const scene = `<div data-composition-id="scene" data-width="320" data-height="180" style="position: relative">${MARKS}<div id="clip"><i></i></div></div>
    <script>__timelines.scene = gsap.timeline({ paused: true }).to('i', { x: 200, duration: 2 });</script>`;
  const compile = (style: string) => {
    const mount = (start: number) =>
      `<div data-composition-src="scene.html" data-start="${start}" data-duration="2" style="--start: ${start}; ${style}"></div>`;
    // The mounts run from 0 to 2 and from 2 to 4.
    return compileWritten(pageOfSmall({ name: 'scenes', body: mount(0) + mount(2) }), { 'scene.html': scene });
  };
  await expectSamePictures(await compile(placed), await compile(flowing));
});

// One page is told the width of a mark, the other measures it. Both should move by 240 - 40 = 200
// pixels. With the picture not yet there, naturalWidth would be 0 and the marks would go 40 pixels
// to the left. The listener also replaces the empty timeline that the page has registered under
// "main" before.
test.concurrent('a script that waits for the fonts hears "load" when its pictures are there', async () => {
  const compile = (width: string) =>
    compileWritten(
      pageOfSmall({
        name: 'loading',
        body: clip('<i></i>'),
        script: `const picture = Object.assign(new Image(), { src: '/wide.svg', hidden: true });
          document.body.append(picture);
          addEventListener('load', () => {
            __timelines.main = gsap.timeline({ paused: true }).to('i', { x: picture.naturalWidth - ${width}, duration: 4 });
          })`,
      }),
    );
  await expectSamePictures(await compile('40'), await compile(`document.querySelector('i').offsetWidth`));
});

/**
 * The class of the square equals the id of its gradient, so a style can pair them. With its single
 * stop the gradient is one even colour.
 */
const painted = (id: string, color: string) =>
  `<svg width="150" height="150"><linearGradient id="${id}"><stop stop-color="${color}"/></linearGradient><rect class="${id}" width="90" height="90"/></svg>`;

// Both mounts bring a gradient with the id "paint" into one document, where url(#paint) would find
// the first for both and paint two teal squares. The default red would show if a mount lost its
// value.
test.concurrent('each mount of a scene paints with its own gradient, also when scripts wait for the fonts', async () => {
  const mount = (tint: string) =>
    `<div data-composition-src="card.html" data-start="0" data-duration="4" data-variable-values='{"tint":"${tint}"}' style="float:left"></div>`;
  // The square is 90 wide, so the measured way is 90 - 30 = 60, the number that the flat page has
  // written out.
  const card = `<style>.paint { fill: url(#paint) }</style>
    <div data-composition-id="card" data-composition-variables='[{"id":"tint","type":"color","label":"Tint","default":"red"}]'>${painted('paint', 'var(--tint)')}</div>
    <script>__timelines.card = gsap.timeline({ paused: true }).to('rect', { y: document.querySelector('rect').getBBox().width - 30, duration: 4 });</script>`;
  const mounted = pageOfSmall({ name: 'mounted', body: mount('teal') + mount('orange') });
  const flat = pageOfSmall({
    name: 'flat',
    body: `<style>.a { fill: url(#a) } .b { fill: url(#b) } svg { float: left }</style>${painted('a', 'teal')}${painted('b', 'orange')}`,
    script: `timeline.to('rect', { y: 60, duration: 4 })`,
  });
  // The flat page comes first, so it is the one that is checked for motion.
  await expectSamePictures(await compileWritten(flat), await compileWritten(mounted, { 'card.html': card }));
});

// Keyframe times count from the start of the element: 0 and 2 on a box that starts at 1 are
// seconds 1 and 3 of the film, as in the written tween. The second keyframe does not name y, and
// the box must stay at its height all the same.
test.concurrent('a generated page plays as its elements and keyframes say', async () => {
  const style = { width: '60px', height: '60px', background: 'teal' };
  const generated = generateVantoraHtml({
    compositionId: 'main',
    resolution: 'landscape',
    elements: [{ id: 'box', type: 'text', content: '', startTime: 1, duration: 3, y: 40, style }],
    keyframes: {
      box: [
        { id: 'a', time: 0, properties: { x: 0, y: 0 } },
        { id: 'b', time: 2, properties: { x: 200 }, ease: 'none' },
      ],
    },
  });
  const written = pageOfSmall({
    name: 'written',
    body: '<div style="height:180px;background:#fff"></div><div id="box" data-start="1" data-duration="3" style="position:absolute;top:40px;width:60px;height:60px;background:teal"></div>',
    script: `timeline.to('#box', { x: 200, duration: 2, ease: 'none' }, 1)`,
  });
  // Takes the page off the network: each link tag goes, with the rest of its line, and GSAP comes
  // from the path that the written pages use too.
  const offline = generated.replaceAll(/<link .*/g, '').replace(/https:[^"]+gsap\.min\.js/, '/gsap.js');
  await expectSamePictures(await compileWritten(written), await compileWritten(offline));
});

// The page without a real grade is photographed, FFmpeg applies the baked table to that
// photograph, and the result has to match the photograph of the graded page.
test.concurrent('graded footage has the colours that FFmpeg makes with the baked table', async () => {
  const grade = {
    adjust: { exposure: 0.3, contrast: 0.2, temperature: 0.4, saturation: -0.3 },
    wheels: { shadows: { hue: 220, amount: 0.4 } },
  };
  const page = (attribute: string) =>
    compileWritten(
      pageOfSmall({
        name: 'footage',
        body: `<video src="/numbered.mp4" muted data-start="0" data-duration="4" ${attribute} style="display:block;width:320px;height:180px"></video>`,
      }),
    );
  const server = await serveFilm('dev/films/frames/assets', {
    '/plain': await page(`data-color-grading='{"adjust":{"contrast":0.001}}'`), // scaled down in the same way
    '/graded': await page(`data-color-grading='${JSON.stringify(grade)}'`),
  });
  const [plain, graded] = await Promise.all(
    ['/plain', '/graded'].map(async (path) => pictureAt(await openSmall(browser, server.address + path), 2.5)),
  );
  await server.close();
  const cwd = mkdtempSync(join(tmpdir(), 'grade-'));
  writeFileSync(join(cwd, 'look.cube'), bakeVnaColorGradingCube(grade));
  // The table is named without a folder, which works because FFmpeg is started inside that folder.
  // A full path could hold colons or backslashes, which mean something else in a filter. Plain RGB
  // goes in and comes out, three bytes a pixel, as in the buffer it is compared with.
  const filter = ['-vf', 'format=rgb24,lut3d=look.cube', '-f', 'rawvideo', '-'];
  const expected = execFileSync(findTool('ffmpeg'), ['-v', 'error', '-i', '-', ...filter], { cwd, input: plain });
  rmSync(cwd, { recursive: true });
  const shown = await sharp(graded).removeAlpha().raw().toBuffer();
  // Takes the largest distance of any single colour value, not an average: one value that is 3 off
  // fails. Should FFmpeg give fewer bytes, the distance becomes NaN, and that fails too.
  expect(shown.reduce((most, value, at) => Math.max(most, Math.abs(value - expected[at]!)), 0)).toBeLessThanOrEqual(2);
});
