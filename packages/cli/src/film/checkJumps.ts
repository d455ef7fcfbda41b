import type { Page } from '@vantora/browser/page.ts';
import { z } from 'zod';

import { readPixels } from './measureInk.ts';

/** Shares of the film at which it is looked at. */
const looks = [0.35, 0.8];
/** Seconds that are played up to each, and the pictures in a second. */
const played = 0.4;
const rate = 15;
/** Of 255. Less is the noise of drawing. */
const leastChange = 40;
/** Of all that is drawn: a few letters more. */
const leastShare = 0.0005;

/**
 * Stills and previews jump to a moment, and a video comes to it frame by frame. Answers the first moment that does not look
 * the same both ways, since a script goes on from what it has drawn before.
 */
export async function checkJumps(page: Page, seconds: number): Promise<number | undefined> {
  const look = async (at: number) => {
    // False: it has to be followed from its start, which the film does by itself.
    const isShown = await page.ask(z.unknown(), `__vnaCapture.seek(${at})`);
    return isShown === false ? undefined : readPixels(await page.capture());
  };
  for (const share of looks) {
    const moment = Math.round(seconds * share * rate) / rate;
    const jumped = await look(moment);
    if (!jumped) return undefined;
    for (let at = Math.max(0, moment - played); at < moment; at += 1 / rate) await page.run(`__vnaCapture.seek(${at})`);
    const arrived = await look(moment);
    if (!arrived) return undefined;
    const changed = jumped.data.filter((value, at) => Math.abs(value - arrived.data[at]!) > leastChange).length;
    if (changed > jumped.data.length * leastShare) return moment;
  }
  return undefined;
}
