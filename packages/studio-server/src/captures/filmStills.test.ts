/*
 * Runs the stills against hand-made pages, without a browser, to check when a page is opened anew
 * and which picture waits for which.
 */
import { expect, test } from 'vitest';
import { FilmNotReady, type FilmPage, type FilmPageRequest, type FilmPages } from './filmPages.ts';
import { createFilmStills } from './filmStills.ts';

const request = { version: '1', size: { width: 2, height: 2 }, scale: 1, at: 0, signal: AbortSignal.any([]) };

test('a film whose browser ended is opened again; one that fails again is left alone for a while', async () => {
  let opened = 0;
  const open = async (): Promise<FilmPage> => {
    opened++;
    throw new FilmNotReady('the browser has ended');
  };
  const stills = createFilmStills({ open } as unknown as FilmPages);
  const ask = (scale: number) => stills.still({ ...request, address: 'film', scale }).catch(() => opened);
  // Both sizes are asked for before either has failed, so together they count as one failure.
  expect(await Promise.all([ask(1), ask(0.5)])).toEqual([2, 2]);
  // The third opening is the film's second failure: the next two asks get the kept failure, at
  // either scale, and the count stays 3.
  expect([await ask(1), await ask(1), await ask(0.5)]).toEqual([3, 3, 3]);
});

test('two pages that each have an urgent picture behind another do not wait for each other', async () => {
  const picture = new Uint8Array([1]);
  const page = { pictureAt: async () => picture, onGone() {}, spare: () => () => {}, async close() {} };
  const open = ({ admit }: FilmPageRequest) =>
    Promise.resolve()
      .then(admit)
      .then(() => page as unknown as FilmPage);
  const stills = createFilmStills({ open } as FilmPages);
  // Ordinary pictures come first, urgent ones queue behind them. If each ordinary picture gave way
  // to the other page's urgent one, neither queue would move on.
  const asked = [false, true].flatMap((first) =>
    ['one', 'other'].map((address) => stills.still({ ...request, address, first })),
  );
  expect(await Promise.all(asked)).toEqual(asked.map(() => picture));
  await stills.end();
});
