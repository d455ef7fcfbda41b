import type { Page } from '@vantora/browser/page.ts';
import type { FrameRate } from '@vantora/studio-contracts/exports/frameRate.ts';
import { readFacts } from '../film/readFacts.ts';
import { scriptFailures } from '../page/answers.ts';
import { type FilmSession, type SessionRequest, loadPage, openStudio, withFilm } from './filmSession.ts';

/** Stills are counted as films usually are, so that each shows a frame which the film has. */
const usualRate = { num: 30, den: 1 };

interface StillsRequest extends SessionRequest {
  /** A script of the film failed, so that the pictures show less than they should. */
  hearFailure?: (words: string) => void;
}

/** Pictures of single moments, as PNG. They may depend on the film's length. */
export async function takeStills(
  request: StillsRequest,
  moments: readonly number[] | ((length: number) => number[]),
): Promise<Uint8Array[]> {
  return withFilm(request, async (session) => {
    const page = await loadPage(session, { drawsItself: false });
    const { seconds: length } = await readFacts(page);
    const stills = [];
    for (const seconds of typeof moments === 'function' ? moments(length) : moments)
      stills.push(await takeStill(session, page, Math.floor(seconds * usualRate.num + 1e-4), usualRate));
    if (request.hearFailure)
      for (const words of await page.ask(scriptFailures, '__vnaCapture.failures()')) request.hearFailure(words);
    return stills;
  });
}

/** One frame, as the browser shows it; after the film's end its last one. */
async function takeStill(session: FilmSession, page: Page, wanted: number, rate: FrameRate): Promise<Uint8Array> {
  const facts = await readFacts(page);
  const frame = Math.min(wanted, Math.max(0, Math.ceil((facts.seconds * rate.num) / rate.den - 1e-4) - 1));
  const studio = await openStudio(session, { rate, facts, pages: [page], pixels: null, from: frame, ahead: 1 });
  const { bytes } = await studio.lanes[0]!.capture(frame, (await studio.footage?.at(frame)) ?? []);
  await studio.close({ keepsPages: true });
  return bytes;
}
