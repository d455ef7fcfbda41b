import { expect, test } from 'vitest';
import type { FilmPage, FilmPageRequest, FilmPages } from './filmPages.ts';
import { createFilmStills } from './filmStills.ts';

test('two pages that each have an urgent picture behind another do not wait for each other', async () => {
  const picture = new Uint8Array([1]);
  const page = { pictureAt: async () => picture, onGone() {}, spare: () => () => {}, async close() {} };
  const open = ({ admit }: FilmPageRequest) =>
    Promise.resolve()
      .then(admit)
      .then(() => page as unknown as FilmPage);
  const stills = createFilmStills({ open } as FilmPages);
  const request = { version: '1', size: { width: 2, height: 2 }, scale: 1, at: 0, signal: AbortSignal.any([]) };
  const asked = [false, true].flatMap((first) =>
    ['one', 'other'].map((address) => stills.still({ ...request, address, first })),
  );
  expect(await Promise.all(asked)).toEqual(asked.map(() => picture));
  await stills.end();
});
