/*
 * Puts captions into a film with speech, changes them by typing, dragging, striking a word,
 * trimming and choosing other looks, and then sees what a look does in a film without words. Most
 * checks read the files of the project, not the screen, and poll because the app writes them after
 * the press. The first test keeps the captions of each stage in a variable and walks back through
 * them by undo, so its steps cannot be reordered freely. A small local web server stands in for
 * the website from which a look is taken.
 */
import { readFile } from 'node:fs/promises';
import { createServer } from 'node:http';
import type { AddressInfo } from 'node:net';
import { join } from 'node:path';
import { afterAll, beforeAll, expect, test } from 'vitest';
import { openAppInTab, type AppInTab } from './appInTab.testkit.ts';

let app: AppInTab;
beforeAll(async () => {
  app = await openAppInTab({ Talk: 'talk', Ferry: 'launch' });
});
afterAll(() => app.close());

/**
 * One page with one font and two colors is all that the look is drawn from. The name Fraunces is
 * looked for again in the written captions at the end of the first test.
 */
const site = createServer((_request, answer) => {
  answer.setHeader('content-type', 'text/html');
  answer.end(`<body style="font: 60px Fraunces; background: #ffffff; color: #0a7d5a"><h1>Boats, by hand</h1>`);
});
// Port 0 lets the system choose a free one, so the address is known only after listening has begun
// and is asked for where it is typed.
beforeAll(() => new Promise<void>((settle) => site.listen(0, '127.0.0.1', settle)));
afterAll(() => site.close());

/**
 * A file that is not there yet reads as empty text. Captions then come out as an empty list and
 * the style as undefined, so polls can begin before the app has written anything.
 */
const read = (path: string) => readFile(join(app.projects, 'Talk', path), 'utf8').catch(() => '');
const styleOf = async () => /data-caption-style="(.*?)"/.exec(await read('index.html'))?.[1];
const captions = async () => {
  const [, data] = /class="caption-data">(.*?)<\/script>/.exec(await read('compositions/captions-talk.html')) ?? [];
  return (JSON.parse(data ?? '{"segments":[]}') as { segments: { text: string }[] }).segments.map(({ text }) => text);
};

test('a press puts what is said into the picture; what is struck or trimmed leaves it, and another look is one step', async () => {
  const page = app.page();
  await page
    .getByRole('button', { name: /The first boat, a talk/ })
    .first()
    .click();
  const shelf = page.getByRole('region', { name: 'Media' });
  await shelf.getByRole('tab', { name: 'Captions' }).click();
  await shelf.getByRole('button', { name: 'Marker captions' }).click();
  await expect.poll(captions).toContain('You have sailed the first boat for');
  const before = await captions();

  // The word that is pressed is typed over where it is seen, and all lines go where one is drawn.
  const undo = page.getByRole('button', { name: 'Undo', exact: true }).first();
  // More than one frame can be in the film box for a while, so the last is taken, and in it the
  // line that is not hidden at this moment.
  const shown = page.frameLocator('[data-film-box] iframe').last().locator('.caption-group:not([hidden])');
  await page.getByRole('slider', { name: 'Seek playhead' }).click({ position: { x: 30, y: 9 } });
  await shown.waitFor();
  const chosen = page.locator('[data-stage-selection]');
  const film = (await page.locator('[data-film-box]').boundingBox())!;
  const word = shown.locator('span').nth(1);
  // Only the first occurrence is replaced. With a span to each word, "You have sailed the first
  // boat for" would become "You ahoy there sailed the first boat for".
  const retyped = (await shown.textContent())!.replace((await word.textContent())!, 'ahoy there');
  const { x, y, width, height } = (await word.boundingBox())!;
  // The box of an element inside the frame is measured from the page's own corner, so its middle
  // can be pressed with the page's mouse. Typing waits for the overlay to say it is ready, or the
  // first letters could go elsewhere.
  await page.mouse.dblclick(x + width / 2, y + height / 2);
  await page.locator('[data-stage-overlay][data-typing]').waitFor();
  await page.keyboard.type('ahoy there');
  await page.keyboard.press('Enter');
  await expect.poll(captions).toContain(retyped);
  await expect.poll(() => shown.textContent()).toBe(retyped);
  await undo.click();
  await expect.poll(captions).toEqual(before);
  await chosen.hover({ force: true });
  await page.mouse.down();
  await page.mouse.move(film.x + film.width / 2, film.y + film.height / 2, { steps: 4 });
  await page.mouse.up();
  // The move is written on the element in index.html that holds all the captions, not on one line,
  // which is why every line moves along.
  await expect.poll(() => read('index.html')).toMatch(/id="captions-talk"[^>]*translate: /);
  await undo.click();
  await expect.poll(() => read('index.html')).not.toContain('translate');

  await page.getByRole('button', { name: 'Open the script' }).click();
  await page.locator('[data-w]', { hasText: 'sailed' }).first().dblclick();
  await page.getByRole('toolbar', { name: 'Selected words' }).waitFor();
  await page.keyboard.press('Backspace');
  // The lines are joined before the search, because striking "sailed" may also change where they
  // break.
  await expect.poll(async () => (await captions()).join(' ')).toContain('You have the first boat');
  const cut = await captions();
  await page.getByRole('region', { name: 'Script' }).getByRole('button', { name: 'Close the script' }).click();

  await shelf.getByRole('tab', { name: 'Captions' }).click();
  await shelf.getByRole('button', { name: 'Bold captions' }).click();
  await expect.poll(styleOf).toBe('bold');
  // The marker look had a whole line in a segment; this one has a word in each. The struck word
  // has to stay out when the look changes.
  await expect.poll(async () => (await captions()).slice(0, 5)).toEqual(['Good', 'morning,', 'Ingrid.', 'You', 'have']);

  // What a trim leaves unsaid is not read either, and the film plays on.
  await expect.poll(() => page.locator('[data-film-box] iframe').count()).toBe(1);
  const whole = await captions();
  const clip = (await page
    .getByRole('gridcell', { name: /^The talk/ })
    .last()
    .boundingBox())!;
  // Three pixels inside the right end of the clip, to take hold of its edge. The drag goes 120
  // pixels left, which shortens the clip from its end.
  const edge = { x: clip.x + clip.width - 3, y: clip.y + clip.height - 10 };
  await page.mouse.move(edge.x, edge.y);
  await page.mouse.down();
  await page.mouse.move(edge.x - 60, edge.y, { steps: 3 });
  await page.mouse.move(edge.x - 120, edge.y, { steps: 3 });
  await page.mouse.up();
  await expect.poll(async () => (await captions()).length).toBeLessThan(whole.length);
  // Three undos, newest first: the trim gives back whole, the look gives back cut along with the
  // marker style, and the struck word gives back before. Each change has to be a single step for
  // this to come out.
  await undo.click();
  await expect.poll(captions).toEqual(whole);

  await undo.click();
  await expect.poll(captions).toEqual(cut);
  await expect.poll(styleOf).toBe('marker');
  await undo.click();
  await expect.poll(captions).toEqual(before);

  const field = shelf.getByLabel('A look from a website');
  await field.fill('boats');
  await field.press('Enter');
  await shelf.getByText('Type a website, like').waitFor();
  await field.fill(`http://127.0.0.1:${(site.address() as AddressInfo).port}`);
  await field.press('Enter');
  await shelf.getByText('Reading fonts and colors on 127.0.0.1').waitFor();
  await shelf.getByRole('button', { name: '127.0.0.1 captions' }).click();
  // The style is named after the host alone; the port that was typed does not become part of it.
  await expect.poll(styleOf).toBe('site-127.0.0.1');
  await expect.poll(() => read('compositions/captions-talk.html')).toMatch(/'Fraunces'/);
});

test('in a film without words a look goes into the message, once, and the film stays as it is', async () => {
  const page = app.page();
  await page.getByRole('button', { name: 'Home' }).first().click();
  const film = () => readFile(join(app.projects, 'Ferry/index.html'), 'utf8');
  const before = await film();
  await page
    .getByRole('button', { name: /First boat to Holm/ })
    .first()
    .click();
  const shelf = page.getByRole('region', { name: 'Media' });
  await shelf.getByRole('tab', { name: 'Captions' }).click();
  const look = shelf.getByRole('button', { name: 'Poster captions' });
  await look.click();
  await look.getByText('In chat').waitFor();
  // The second press waits until the tile says "In chat", so it surely comes after the first has
  // taken effect. Two presses still leave one request in the message.
  await look.click();
  const message = page.locator('[data-message]');
  await expect.poll(() => message.textContent()).toMatch(/Add captions like.*Poster.*word by word\./);
  expect((await message.textContent())!.match(/Add captions/g)).toHaveLength(1);
  expect(await film()).toBe(before);
});
