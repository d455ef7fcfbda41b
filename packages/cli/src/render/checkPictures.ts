import { type Page, within } from '@vantora/browser/page.ts';
import { type Pixels, pictureBytes } from '../page/messages.ts';
import { largestDifference, unpack } from './comparePictures.ts';
import type { FilmSession, Recorder } from './filmSession.ts';

/** Right pictures stay below 1, at the edge of a blurred background below 10; a missing word or badge brings 20 and more. */
const MOST = 12;

/** A page's own pictures are not what the browser shows. */
export class PicturesDiffer extends Error {
  override name = 'PicturesDiffer';
}

export interface CheckedFilm {
  frames: number;
  pixels: Pixels;
  /** The film as a browser shows it. */
  witness: Promise<Page>;
}

/**
 * Not all that a browser shows can be drawn into a canvas: what comes from another server, for one. So while a film is
 * rendered, two of its pictures are compared with what a browser shows on its own.
 */
export function checkPictures(
  session: FilmSession,
  recorder: Recorder,
  { frames, pixels, witness: page }: CheckedFilm,
) {
  const drawn = new Map<number, (picture: Uint8Array) => void>();
  const size = pictureBytes(session.size, pixels);
  const stride = size / session.size.height / (pixels === 'yuv420p' ? 1.5 : 1);
  const chosen = [...new Set([Math.floor(frames / 5), Math.floor(frames * 0.6)])].map((frame) => ({
    frame,
    own: new Promise<Uint8Array>((done) => drawn.set(frame, done)),
    footage: recorder.footage?.keep(frame).catch(() => []), // the render itself fails with that
  }));
  const compare = async () => {
    const witness = await recorder.startWitness(await page);
    const taken: Uint8Array[] = [];
    try {
      for (const { frame, footage } of chosen)
        taken.push((await within(witness.capture(frame, (await footage) ?? []), 30_000, 'There was no picture')).bytes);
    } finally {
      await witness.close();
    }
    // All at once: each start of a program holds up the pages.
    const shown = await session.waitsFor(unpack(taken, pixels, session.signal));
    for (const [at, { frame, own }] of chosen.entries()) {
      const difference = largestDifference(await own, shown.subarray(at * size, (at + 1) * size), stride);
      if (!(difference <= MOST)) throw new PicturesDiffer(`Frame ${frame} differs by ${difference.toFixed(1)}.`);
    }
  };
  let failure: unknown;
  const passed = compare().catch((reason: unknown) => {
    // A check that could not be made, for instance since its page has crashed, holds up nothing.
    if (reason instanceof PicturesDiffer) throw (failure = reason);
  });
  passed.catch(() => {}); // told by `note`, or at the end
  return {
    passed,
    /** Takes every picture, and fails as soon as one was found wrong. */
    note(frame: number, picture: Uint8Array) {
      if (failure) throw failure;
      drawn.get(frame)?.(picture.slice()); // the bytes are used again
    },
  };
}
