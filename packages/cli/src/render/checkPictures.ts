import { type Page, within } from '@vantora/browser/page.ts';
import type { Pixels } from '../page/messages.ts';
import { largestDifference, squaresIn, squaresOf } from './comparePictures.ts';
import type { FilmSession, Recorder } from './filmSession.ts';

/** Right pictures stay below 4, at the edges of moving glass below 17; a missing word, badge or blur brings 25 and more. */
const MOST = 20;
/** Something wrong may be seen for a part of the film alone. */
const FRAMES_APART = 60;
const MOMENTS = { least: 3, most: 8 };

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
 * rendered, some of its pictures are compared with what a browser shows on its own.
 */
export function checkPictures(
  session: FilmSession,
  recorder: Recorder,
  { frames, pixels, witness: page }: CheckedFilm,
) {
  const { size, signal } = session;
  const drawn = new Map<number, (squares: Float32Array) => void>();
  const chosen = momentsOf(frames).map((frame) => ({
    frame,
    own: new Promise<Float32Array>((done) => drawn.set(frame, done)),
    footage: recorder.footage?.keep(frame).catch(() => []), // the render itself fails with that
  }));
  const compare = async () => {
    const witness = await recorder.startWitness(await page);
    // What is wrong is mostly wrong from the start. The rest at once: each start of a program holds up the pages.
    const rounds = [chosen.slice(0, 1), chosen.slice(1)].filter((round) => round.length > 0);
    try {
      for (const round of rounds) {
        const taken: Uint8Array[] = [];
        for (const { frame, footage } of round) {
          const picture = witness.capture(frame, (await footage) ?? []);
          taken.push((await within(picture, 30_000, 'There was no picture')).bytes);
        }
        const shown = await session.waitsFor(squaresIn(taken, pixels, size, signal));
        for (const [at, { frame, own }] of round.entries()) {
          const difference = largestDifference(await own, shown[at]!);
          if (!(difference <= MOST)) throw new PicturesDiffer(`Frame ${frame} differs by ${difference.toFixed(1)}.`);
        }
      }
    } finally {
      await witness.close();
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
      drawn.get(frame)?.(squaresOf(picture, size, pixels));
    },
  };
}

/** One frame in each of equal parts of the film. */
function momentsOf(frames: number): number[] {
  const wanted = Math.max(MOMENTS.least, Math.min(MOMENTS.most, Math.round(frames / FRAMES_APART)));
  const count = Math.min(frames, wanted);
  return Array.from({ length: count }, (_, part) => Math.floor(((part + 0.4) * frames) / count));
}
