import type { PosterOutcome } from '@vantora/agent-runtime/home/posterRecord.ts';
import { CAPTURE_PARAM, PAGE_GLOBALS } from '@vantora/core/marks.ts';
import type { HiddenPage, Shell } from '@vantora/shell/types.ts';
import type { Seconds, Size } from '@vantora/studio-contracts/units.ts';
import { writeWhole } from '@vantora/system/files/writeWhole.ts';
import sharp from 'sharp';

/** Twice the size at which Home shows them. */
const posterWidth = 640;
const hoverFrames = 12;
/** Films often begin and end with an empty picture: the first of these moments that shows something is taken. */
const posterMoments = [0.15, 0.3, 0.5, 0.75, 0.95, 0];
const longestMs = 45_000;

export interface PosterCapture {
  /** The project's page as it is rendered, without anything of the editor. */
  address: string;
  size: Size;
  hidden: Shell['hidden'];
  posterFile: string;
  hoverFile: (number: number) => string;
  /** The poster is there; the hover frames follow. */
  onPoster: (outcome: PosterOutcome) => Promise<void>;
  signal: AbortSignal;
}

/** Takes a project's still and the pictures that run when the pointer is over it. */
export async function capturePoster(capture: PosterCapture): Promise<PosterOutcome> {
  const { size, hidden, posterFile, hoverFile, onPoster } = capture;
  const signal = AbortSignal.any([capture.signal, AbortSignal.timeout(longestMs)]);
  const page = await hidden.open({
    url: `${capture.address}?${CAPTURE_PARAM}`,
    ...size,
    scale: Math.min(1, posterWidth / size.width),
    signal,
  });
  try {
    const seconds = await page.run<Seconds>(waitUntilReady);
    if (!(seconds > 0)) return { at: 'empty' };
    for (const part of posterMoments) {
      const picture = await pictureAt(page, seconds * part);
      if (await isPlain(picture)) continue;
      await writeWhole(posterFile, picture);
      await onPoster({ at: 'made', seconds, hoverFrames: 0 });
      for (let number = 1; number <= hoverFrames; number++) {
        await writeWhole(hoverFile(number), await pictureAt(page, (seconds * (number - 0.5)) / hoverFrames));
      }
      return { at: 'made', seconds, hoverFrames };
    }
    return { at: 'empty' };
  } finally {
    await page.close();
  }
}

const waitUntilReady = `new Promise((ready, fail) => {
  const since = performance.now();
  const look = () => {
    if (window.__renderReady) ready(window.${PAGE_GLOBALS.player}.getDuration());
    else if (performance.now() - since > 15000) fail(new Error('The film did not get ready.'));
    else setTimeout(look, 30);
  };
  look();
})`;

async function pictureAt(page: HiddenPage, seconds: Seconds): Promise<Uint8Array> {
  await page.run(`window.${PAGE_GLOBALS.player}.renderSeek(${seconds})`);
  return page.capture({ type: 'jpeg', quality: 82 });
}

/** One colour, or nearly: no picture to know a film by. */
async function isPlain(picture: Uint8Array): Promise<boolean> {
  const { channels } = await sharp(picture).stats();
  return channels.every(({ stdev }) => stdev < 2);
}
