import type { FrameRate } from '@vantora/studio-contracts/exports/frameRate.ts';
import { readFacts } from '../film/readFacts.ts';
import { scriptFailures } from '../page/answers.ts';
import { type SessionRequest, loadPage, openRecorder, withFilm } from './filmSession.ts';

/** Stills are counted as films usually are, so that each shows a frame which the film has. */
const rate: FrameRate = { num: 30, den: 1 };

interface StillsRequest extends SessionRequest {
  /** A script of the film failed, so that the pictures show less than they should. */
  hearFailure?: (words: string) => void;
}

/** Pictures of single moments, as PNG: as the browser shows them, after the film's end its last one. They may depend on its length. */
export async function takeStills(
  request: StillsRequest,
  moments: readonly number[] | ((length: number) => number[]),
): Promise<Uint8Array[]> {
  return withFilm(request, async (session) => {
    let page = await loadPage(session, { drawsItself: false });
    const facts = await readFacts(page);
    const { seconds: length, isFree } = facts;
    if (!isFree) {
      await page.close();
      page = await loadPage(session, { drawsItself: false });
    }
    const last = Math.max(0, Math.ceil((length * rate.num) / rate.den - 1e-4) - 1);
    const frames = (typeof moments === 'function' ? moments(length) : moments).map((seconds) =>
      Math.min(last, Math.floor(seconds * rate.num + 1e-4)),
    );
    const stills = new Map<number, Uint8Array>();
    for (const frame of [...new Set(frames)].toSorted((one, other) => one - other)) {
      const recorder = await openRecorder(session, { rate, facts, pages: [page], pixels: null, from: frame, ahead: 1 });
      const { bytes } = await recorder.framePages[0]!.capture(frame, (await recorder.footage?.at(frame)) ?? []);
      await recorder.close({ keepsPages: true });
      stills.set(frame, bytes);
    }
    if (request.hearFailure)
      for (const words of await page.ask(scriptFailures, '__vnaCapture.failures()')) request.hearFailure(words);
    return frames.map((frame) => stills.get(frame)!);
  });
}
