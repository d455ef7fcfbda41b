/*
 * Builds films of four seconds and 320 by 180 pixels and photographs them in a browser, so that
 * tests can compare what is painted. A film's body and script go into a page with one paused
 * timeline, and the compiler turns that page into HTML together with the player's runtime. A test
 * serves this HTML itself and opens it in a tab, which is handed over only when the player is
 * ready, as seeking needs it.
 */
import { lottieText, runtimeText } from '@vantora/core/build/runtimeText.ts';
import { compilePage, type CompileOptions } from '@vantora/core/compile/compilePage.ts';
import type { Browser, Page } from 'playwright-core';
import sharp from 'sharp';
import type { SmallFilm } from './compositions.data.ts';

const SIZE = { width: 320, height: 180 };

const photograph = `<svg xmlns="http://www.w3.org/2000/svg" width="640" height="360">
  <defs><linearGradient id="sky" x2="0" y2="1"><stop stop-color="#3a7bd5"/><stop offset="1" stop-color="#ffd27f"/></linearGradient></defs>
  <rect width="640" height="360" fill="url(#sky)"/><circle cx="460" cy="120" r="50" fill="#fff6d6"/>
  <path d="M0 360 L180 150 L330 360 Z" fill="#27402f"/><rect x="90" y="250" width="140" height="110" fill="#d62828"/></svg>`;

/** Gives red and blue each other's place. */
const swap = [
  'LUT_3D_SIZE 2',
  ...[0, 1].flatMap((b) => [0, 1].flatMap((g) => [0, 1].map((r) => `${b} ${g} ${r}`))),
].join('\n');

/** A square that turns once in two seconds. */
const turning = JSON.stringify({
  v: '5.7.0',
  fr: 30,
  ip: 0,
  op: 60,
  w: 100,
  h: 100,
  assets: [],
  layers: [
    {
      ty: 1,
      ind: 1,
      ip: 0,
      op: 60,
      st: 0,
      sr: 1,
      sw: 60,
      sh: 60,
      sc: '#2a9d8f',
      ks: {
        o: { a: 0, k: 100 },
        a: { a: 0, k: [30, 30, 0] },
        s: { a: 0, k: [100, 100, 100] },
        p: { a: 0, k: [50, 50, 0] },
        r: {
          a: 1,
          k: [
            { t: 0, s: [0], i: { x: [1], y: [1] }, o: { x: [0], y: [0] } },
            { t: 60, s: [360] },
          ],
        },
      },
    },
  ],
});

/**
 * The keys are the paths under which a film's page asks for the files.
 */
export const sharedFiles = { '/photo.svg': photograph, '/swap.cube': swap, '/turning.json': turning };

/**
 * The film's script runs between the making of the timeline and its registration, so it can add to
 * "timeline" straight away. It must not end in a line comment, which would swallow the
 * registration behind it.
 */
export function pageOfSmall({ body, script = '', root = '' }: SmallFilm): string {
  return `<!doctype html><html><head><script src="/gsap.js"></script><style>body { margin: 0; font: 20px sans-serif }</style></head><body>
    <div data-composition-id="main" data-width="320" data-height="180" data-duration="4" ${root}
      style="position:relative;width:320px;height:180px;overflow:hidden;background:#f3efe6">${body}</div>
    <script>window.__timelines ??= {}; const timeline = gsap.timeline({ paused: true }); ${script}; window.__timelines.main = timeline;</script>
    </body></html>`;
}

export const compileSmall = (film: SmallFilm) => compileWritten(pageOfSmall(film), film.files);

export async function compileWritten(
  page: string,
  files: Record<string, string> = {},
  options: Partial<CompileOptions> = {},
): Promise<string> {
  // The compiler sees nothing but the given files. Any other path reads as null, and every length
  // is reported as 0 without a file being opened.
  const project = {
    has: (path: string) => path in files,
    readText: async (path: string) => files[path] ?? null,
    probeSeconds: async () => 0,
  };
  // The options are spread last, so a test can replace even the runtime.
  return (
    await compilePage(page, project, { runtimeScript: await runtimeText(), lottieScript: lottieText, ...options })
  ).html;
}

export async function openSmall(browser: Browser, address: string, viewport = SIZE): Promise<Page> {
  const tab = await browser.newPage({ viewport });
  tab.setDefaultTimeout(90_000);
  await tab.goto(address);
  await tab.evaluate('__player.whenReady()');
  return tab;
}

export async function pictureAt(tab: Page, seconds: number): Promise<Buffer> {
  // If seek returns a promise, evaluate waits for it, so the screenshot comes after it has
  // settled.
  await tab.evaluate(`__player.seek(${seconds})`);
  return tab.screenshot();
}

/** Share of pixels that are plainly different. The browser smooths letters that have moved a little differently. */
export async function difference(one: Buffer, other: Buffer): Promise<number> {
  // Equal bytes need no decoding.
  if (one.equals(other)) return 0;
  const [a, b] = await Promise.all([one, other].map((png) => sharp(png).removeAlpha().raw().toBuffer()));
  // Counts single colour values, three to a pixel: red against black counts one, white against
  // black three. A distance of 40 still passes as smoothing, 41 does not. Both pictures need the
  // same size, as a value without a partner is never counted.
  return a!.filter((value, at) => Math.abs(value - b![at]!) > 40).length / a!.length;
}
