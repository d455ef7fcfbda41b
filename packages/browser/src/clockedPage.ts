import { type Page, type PageOptions, type PictureType, openPage } from './page.ts';
import type { Browser } from './startBrowser.ts';

/** These let a page wait for each frame; the windowless browser alone knows them. */
export const clockedFlags = ['--enable-begin-frame-control', '--run-all-compositor-stages-before-draw'];

export interface ClockedPage extends Page {
  /** Lets that much time pass for the page and paints it; undefined when it looks as before. */
  draw(forwardMs: number, options?: { type?: PictureType; quality?: number }): Promise<Buffer | undefined>;
}

const frameMs = 1000 / 60;

/** A page whose time stands still between frames. One in each browser: with several the browser dies. */
export async function openClockedPage(browser: Browser, options: PageOptions): Promise<ClockedPage> {
  const page = await openPage(browser, { ...options, ownClock: true });
  let ticks = systemMs();
  const draw = async (forwardMs: number, { type = 'png' as PictureType, quality = 90 } = {}) => {
    ticks += forwardMs;
    const screenshot = { format: type, quality: type === 'png' ? undefined : quality };
    const { screenshotData } = await page.session.send('HeadlessExperimental.beginFrame', {
      frameTimeTicks: ticks,
      interval: frameMs,
      screenshot,
    });
    return screenshotData === undefined ? undefined : Buffer.from(screenshotData, 'base64');
  };
  return {
    ...page,
    draw,
    /** A page loads only while it is given frames. Its clock begins at the system's time; earlier frames would not move it. */
    async go(url) {
      let loading = true;
      const loaded = page.go(url).finally(() => (loading = false));
      while (loading)
        await page.session
          .send('HeadlessExperimental.beginFrame', {
            frameTimeTicks: (ticks = Math.max(ticks + 1, systemMs())),
            interval: frameMs,
          })
          .catch(() => (loading = false));
      await loaded;
    },
  };
}

const systemMs = () => Number(process.hrtime.bigint()) / 1e6;
