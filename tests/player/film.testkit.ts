import { join } from 'node:path';
import { chromium, type Browser, type Page } from 'playwright-core';
import { rolldown } from 'rolldown';
import sharp from 'sharp';
import { afterAll, beforeAll, onTestFinished } from 'vitest';
import { runtimeText } from '@vantora/core/build/runtimeText.ts';
import { serveFilm } from './filmServer.testkit.ts';

export const FPS = 30;
/** The footage starts here in the film, and with this second of its file. */
export const FOOTAGE = { start: 0.5, mediaStart: 1 };
const SIZE = { width: 640, height: 360 };

/** The sample clip shows the number of each of its pictures in white squares, the lowest bit at the left. */
const BITS = 10;
const squareAt = (bit: number) => 16 + bit * 48;
const ROWS = { footage: 16, film: 70 };

/** The film's own frame number, drawn by the timeline library in the same way below that of the footage. */
const squares = Array.from(
  { length: BITS },
  (_, bit) =>
    `<i class="square" style="position:absolute;top:${ROWS.film}px;left:${squareAt(bit)}px;width:40px;height:40px"></i>`,
).join('');
const numbered = `
  const clock = { seconds: 0 };
  const timeline = gsap.timeline({ paused: true });
  timeline.to(clock, { seconds: 6, duration: 6, ease: 'none', onUpdate() {
    const frame = Math.floor(clock.seconds * ${FPS} + 1e-4);
    document.querySelectorAll('.square').forEach((square, bit) => { square.style.background = (frame >> bit) & 1 ? '#fff' : '#000' });
  } });
  window.__timelines.main = timeline;`;

export const film = async (inside = '', script = '') => `<!doctype html><html><head>
  <script data-vna-runtime="1">${await runtimeText()}</script><script src="/gsap.js"></script>
  <style>body { margin: 0 }</style></head><body>
  <div id="main" data-composition-id="main" data-width="${SIZE.width}" data-height="${SIZE.height}" data-duration="6"
       style="position:relative;width:${SIZE.width}px;height:${SIZE.height}px;background:#777">
    <video id="footage" src="/numbered.mp4" data-start="${FOOTAGE.start}" data-duration="5.5" data-media-start="${FOOTAGE.mediaStart}"
           style="position:absolute;left:0;top:0"></video>
    ${squares}${inside}
  </div>
  <script>${numbered}${script}</script></body></html>`;

const host = (script: string) =>
  `<!doctype html><style>body { margin: 0 } vantora-player { width: 640px; height: 360px }</style><main></main><script type="module">${script}</script>`;

async function bundlePlayerPage() {
  const bundled = await rolldown({
    input: join(import.meta.dirname, 'playerPage.tsx'),
    platform: 'browser',
    external: /PlayerChrome/,
    transform: { define: { 'process.env.NODE_ENV': '"production"' } },
    logLevel: 'warn',
  });
  const script = (await bundled.generate({ format: 'esm', codeSplitting: false })).output[0].code.replaceAll(
    '</script',
    '<\\/script',
  );
  await bundled.close();
  return host(script);
}

/** A real browser for the tests of one file. Answers how to show `page` in the player's own page, until the test ends. */
export function usePlayerPages() {
  let browser: Browser;
  let playerPage: string;
  beforeAll(async () => {
    [playerPage, browser] = await Promise.all([
      bundlePlayerPage(),
      chromium.launch({
        executablePath: process.env.CHROMIUM ?? '/usr/bin/chromium',
        args: ['--no-sandbox', '--autoplay-policy=no-user-gesture-required'],
      }),
    ]);
  });
  afterAll(() => browser.close());

  return async (page: string, others: Record<string, string> = {}): Promise<Page> => {
    const server = await serveFilm('dev/films/frames/assets', { '/film': page, '/': playerPage, ...others });
    const tab = await browser.newPage({ viewport: SIZE });
    onTestFinished(async () => {
      await tab.close();
      await server.close();
    });
    tab.setDefaultTimeout(90_000);
    await tab.goto(server.address);
    await tab.waitForFunction(() => player.store.getState().at === 'painted');
    return tab;
  };
}

/** The frame numbers that the picture shows: of the footage and of the film. */
export async function shownNumbers(tab: Page) {
  const { data, info } = await sharp(await tab.screenshot())
    .greyscale()
    .raw()
    .toBuffer({ resolveWithObject: true });
  const luma = (x: number, y: number) => data[(Math.floor(y) * info.width + Math.floor(x)) * info.channels]!;
  const read = (top: number) =>
    Array.from({ length: BITS }, (_, bit) => (luma(squareAt(bit) + 20, top + 20) > 127 ? 2 ** bit : 0)).reduce(
      (sum, bit) => sum + bit,
    );
  return { footage: read(ROWS.footage), film: read(ROWS.film) };
}

declare global {
  /** Inside the driven page. */
  const player: import('../../app/renderer/player/player.ts').Player;
  const element: import('../../app/renderer/player/playerElement.ts').PlayerElement;
  /** Its events so far. */
  const told: string[];
  /** How often the film has reached its end. */
  var ends: number;
}
