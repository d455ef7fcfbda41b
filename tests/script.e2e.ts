/*
 * Strikes words of a talk in its script and follows what that does to index.html on disk. One test
 * runs through a single session: the script opens at the playhead, a range is chosen across the
 * toolbar, four words are cut and then put back. The text read before the cut is the yardstick for
 * the shortened length and for the return to the same file.
 */
import { readFile } from 'node:fs/promises';
import { join } from 'node:path';
import { afterAll, beforeAll, expect, test } from 'vitest';
import { openAppInTab, type AppInTab } from './appInTab.testkit.ts';

let app: AppInTab;
beforeAll(async () => {
  app = await openAppInTab({ Talk: 'talk' });
});
afterAll(() => app.close());

const readFilm = () => readFile(join(app.projects, 'Talk/index.html'), 'utf8');

test('words that are struck in the Script leave the film, and come back to the letter', async () => {
  const page = app.page();
  await page
    .getByRole('button', { name: /The first boat, a talk/ })
    .first()
    .click();
  const playhead = page.getByRole('slider', { name: 'Seek playhead' });
  // The slider must know the length of the film before End is pressed, or the key would have no
  // proper end to go to.
  await expect.poll(() => playhead.getAttribute('aria-valuemax')).toBe('60');
  await playhead.press('End');
  await page.getByRole('button', { name: 'Open the script' }).click();
  const word = (text: string) => page.locator('[data-w]', { hasText: text }).first();
  // A word counts as seen when its whole height lies inside the scrolling document; one that is
  // cut off at the edge does not.
  const isSeen = (at: 'first' | 'last') =>
    page
      .locator('[data-w]')
      [at]()
      .evaluate((element) => {
        const [box, view] = [element, element.closest('[role=document]')!].map((one) => one.getBoundingClientRect());
        return box!.top >= view!.top && box!.bottom <= view!.bottom;
      });
  await expect.poll(() => isSeen('last'), { message: 'it opens where the film stands' }).toBe(true);
  expect(await isSeen('first')).toBe(false);
  await playhead.press('Home');
  await expect.poll(() => isSeen('first'), { message: 'and goes with the person' }).toBe(true);
  // The ids reach the file some time after opening. A copy taken before them could not equal the
  // file at the end.
  await expect.poll(readFilm).toContain('data-vna-id');
  const first = await readFilm();
  // Listening starts after the film has loaded, so its own frame is not counted and a frame
  // attached by a cut or a return would be.
  const frames: unknown[] = [];
  page.on('frameattached', (frame) => frames.push(frame));
  // Reads the duration from the tag that carries the composition id, where it must stand after
  // that id: data-duration="60" gives 60.
  const lengthOf = (html: string) => Number(/data-composition-id[^>]*data-duration="([\d.]+)"/.exec(html)![1]);

  // What can be done with chosen words lies over the lines below them, and makes way for the next choice.
  await word('Good').dblclick();
  const bar = page.getByRole('toolbar', { name: 'Selected words' });
  const [good, over] = [(await word('Good').boundingBox())!, (await bar.boundingBox())!];
  // The toolbar covers the word that the drag is to reach, so the whole stack of elements at that
  // point is searched for the topmost one with a word number. Numbers count from 0: if it is 14, a
  // choice from the first word on holds 15 words.
  const last = await page.evaluate(
    ([x, y]) => document.elementsFromPoint(x!, y!).flatMap((one) => (one as HTMLElement).dataset.w ?? [])[0],
    [over.x + 20, good.y + good.height * 2],
  );
  await page.mouse.move(good.x + 5, good.y + 8);
  await page.mouse.down();
  await page.mouse.move(over.x + 20, good.y + good.height * 2, { steps: 5 });
  await page.mouse.up();
  await page.getByText(`${Number(last) + 1} words, `).waitFor();
  await page.keyboard.press('Escape');

  const [from, to] = [(await word('sailed').boundingBox())!, (await word('boat').boundingBox())!];
  await page.mouse.move(from.x + 5, from.y + 8);
  await page.mouse.down();
  await page.mouse.move(to.x + 5, to.y + 8, { steps: 5 });
  await page.mouse.up();
  await page.getByRole('toolbar', { name: 'Selected words' }).waitFor();
  await page.keyboard.press('Backspace');
  // The file is written some time after the key, hence the poll. From a length of 60 it has to
  // fall below 59.5.
  await expect.poll(async () => lengthOf(await readFilm())).toBeLessThan(lengthOf(first) - 0.5);
  await page.getByText('1 cut').waitFor();
  expect(await page.locator('[data-cut]').allTextContents()).toEqual(['sailed ', 'the ', 'first ', 'boat ']);

  // A press on a struck word chooses it like any other; all of them come back by the same key.
  await word('sailed').click();
  await word('boat').click({ modifiers: ['Shift'] });
  await page.getByRole('button', { name: 'Put back' }).click();
  // The comparison is of the whole text, so a leftover mark or a changed space from the cut would
  // fail here.
  await expect.poll(readFilm).toBe(first);
  expect(frames, 'the film is never loaded anew for it').toHaveLength(0);
});
