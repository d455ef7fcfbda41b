/*
 * These tests run the whole app against a talk of thirty spoken numbers and check that word edits
 * reach both the page file and the exported film. The set-up speaks the talk, writes a transcript
 * and a film page around it, and opens the app on that project. Edits then go in as messages, as a
 * direct call in the page, or by mouse and keyboard. Results are read from index.html on disk, or
 * by listening to an export and turning it back into numbers. The tests share one app and one
 * project, so what one leaves cut or exported is still there for the next.
 */
import type { WordEdit, WordEditsAnswer } from '@vantora/studio-contracts/words/wordStretch.ts';
import { mkdtemp, readdir, readFile, rm, writeFile } from 'node:fs/promises';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { afterAll, beforeAll, expect, test } from 'vitest';
import { openHouse } from '../dev/service/house.ts';
import { hear } from '../dev/speech/hear.ts';
import { speak, spelled, type ToneWord } from '../dev/speech/speak.ts';
import { openAppInTab, type AppInTab } from './appInTab.testkit.ts';

let house: Awaited<ReturnType<typeof openHouse>>;
let source: string;
/**
 * The talk counts from 1 without a gap, so the number n is at index n - 1: `said[4]` is five.
 * Times are in seconds, as the end of the last word becomes the length of the film.
 */
let said: ToneWord[];
let app: AppInTab;

/**
 * The length is a parameter because it is known only once the talk has been spoken. The key `main`
 * in `__timelines` has to match `data-composition-id`, and the fade begins at 4, when the title
 * comes in.
 */
const film = (seconds: number) => `<!doctype html>
<html><head><script src="https://cdn.jsdelivr.net/npm/gsap@3.15.1/dist/gsap.min.js"></script></head><body>
  <div id="root" data-composition-id="main" data-start="0" data-duration="${seconds}" data-width="320" data-height="180">
    <video id="talk" class="clip" src="talk.mp4" data-start="0" data-duration="${seconds}" data-track-index="0"></video>
    <p id="title" class="clip" data-start="4" data-duration="2" data-track-index="1">Hello</p>
  </div>
  <script>
    const tl = gsap.timeline({ paused: true });
    window.__timelines = { main: tl };
    tl.from("#title", { opacity: 0, duration: 0.5 }, 4);
  </script></body></html>`;

beforeAll(async () => {
  source = await mkdtemp(join(tmpdir(), 'word-cuts-'));
  said = await speak(join(source, 'talk.mp4'), '1-20 _1.5 ^21-30');
  // The times come from the speech itself, so a cut made by these words falls where the sound is.
  const words = said.map(({ word, start, end }, at) => ({ id: `${at}`, text: spelled(word), start, end }));
  await writeFile(join(source, 'talk.transcript.json'), JSON.stringify({ audio: 'talk.mp4', language: 'en', words }));
  await writeFile(join(source, 'index.html'), film(said.at(-1)!.end));
  await writeFile(join(source, 'project.json'), '{"name":"Talk"}');
  // The house opens before the app, which is given its address for signing in.
  house = await openHouse();
  app = await openAppInTab(
    { Talk: source },
    { env: { VANTORA_SIGNIN_SITE: house.address, VANTORA_TEST_ACCOUNT: 'ada' } },
  );
  const home = app.page().getByRole('main').getByRole('listitem');
  await home.filter({ hasText: 'Talk' }).getByRole('button').first().click();
});
afterAll(async () => {
  // `app` is still unset when the set-up fails before the app has opened.
  await app?.close();
  await house.close();
  await rm(source, { recursive: true });
});

/** Answers what the card of the run says in the end. */
async function say(words: string): Promise<string> {
  const page = app.page();
  const cards = page.locator('[data-run-id]');
  // Counted before sending: without the wait for one more card, `last()` could be the card of an
  // earlier run, which is already done.
  const before = await cards.count();
  await page.getByRole('textbox', { name: 'Message' }).click();
  await page.keyboard.type(words);
  await page.keyboard.press('Enter');
  await expect.poll(() => cards.count()).toBe(before + 1);
  // The first agent of an app starts its tools as well.
  await expect.poll(() => cards.last().getAttribute('data-state'), { timeout: 200_000 }).toBe('done');
  return cards.last().innerText();
}

async function exported(name: string): Promise<number[]> {
  const page = app.page();
  await page.getByRole('button', { name: 'Export', exact: true }).click();
  await page.getByRole('button', { name: /^Export MP4/ }).click();
  // The export folder may not exist yet, which counts as empty. The name has to be a new one,
  // since a film left by an earlier export would end the wait at once.
  await expect.poll(() => readdir(app.exports).catch(() => [])).toContain(name);
  await page.getByRole('button', { name: 'Close export' }).click();
  return (await hear(join(app.exports, name))).map(({ word }) => word);
}

test('words that are cut are in no exported film, and one undo brings all of them back', async () => {
  const page = join(app.projects, 'Talk/index.html');
  await expect.poll(() => readFile(page, 'utf8')).toContain('data-vna-id');
  // Read only once the ids are in the page. A copy from before that would not match what undo
  // brings back.
  const first = await readFile(page, 'utf8');
  // Takes the spoken numbers, both included: `stretch(10, 12)` reads indexes 9 to 11 and gives
  // "ten eleven twelve".
  const stretch = (from: number, to: number) => ({
    src: 'talk.mp4',
    from: said[from - 1]!.start,
    to: said[to - 1]!.end,
    text: said
      .slice(from - 1, to)
      .map(({ word }) => spelled(word))
      .join(' '),
  });
  // The silence between twenty and twenty-one, from the end of one word to the start of the next.
  const pause = { src: 'talk.mp4', from: said[19]!.end, to: said[20]!.start, text: 'pause' };
  // Three words and one word make the 4 in the card's text; the silence is counted apart as 1
  // pause.
  const stretches = [stretch(10, 12), stretch(25, 25), pause];
  expect(await say(`call script.editWords ${JSON.stringify({ kind: 'cut', stretches })}`)).toContain(
    'Edited by words · 4 words cut · 1 pause cut',
  );
  const all = said.map(({ word }) => word);
  expect(await exported('Talk.mp4')).toEqual(all.filter((word) => ![10, 11, 12, 25].includes(word)));

  await app.page().getByLabel('Undo').click();
  await expect.poll(() => readFile(page, 'utf8')).toBe(first);
});

test('a page gets the film without the words that it names, and puts them back', async () => {
  const page = join(app.projects, 'Talk');
  const html = await readFile(join(page, 'index.html'), 'utf8');
  const edit = (text: string, kind: WordEdit['kind']) => {
    const edits = [{ src: 'talk.mp4', from: said[4]!.start, to: said[4]!.end, text: 'five', kind }];
    // The JSON array is spread in the evaluated string, so its three items arrive as separate
    // arguments. Here `page` is the project's folder, not its index.html.
    const given = JSON.stringify([page, text, edits]);
    return app.page().evaluate<WordEditsAnswer>(`desktop.words.edit(...${given})`);
  };
  const cut = await edit(html, 'cut');
  expect([cut.made, cut.firstRefusal]).toEqual([[0], undefined]);
  // The restore starts from the html that the cut answered, with the same times, and has to give
  // the first text back exactly.
  expect((await edit(cut.html, 'restore')).html).toBe(html);
});

test('what an agent suggests waits for the person, and the next cut is a press of Tab', async () => {
  const page = app.page();
  const index = join(app.projects, 'Talk/index.html');
  await expect.poll(() => readFile(index, 'utf8')).toContain('data-vna-id');
  const first = await readFile(index, 'utf8');
  const stretch = { src: 'talk.mp4', from: said[2]!.start, to: said[3]!.end, text: 'three four', why: 'Said twice.' };
  expect(await say(`call script.suggestEdits ${JSON.stringify({ stretches: [stretch] })}`)).toContain('"suggested":1');
  // A suggestion must leave the file as it was; the run is already done here, so one read is
  // enough.
  expect(await readFile(index, 'utf8')).toBe(first);
  await page.getByRole('button', { name: 'Show in the Script' }).click();
  await expect.poll(() => page.locator('[data-suggested]').allTextContents()).toEqual(['three ', 'four ']);
  // A notice stands above what the column asks, however long the pointer rests there.
  await page.getByRole('button', { name: 'Copy the script' }).click();
  await page.getByRole('menuitem').first().click();
  // The pointer rests on the notice to keep it up; the click on "Cut all" would not get through if
  // the notice covered that button.
  await page.locator('[data-notice]').first().hover();
  await page.getByRole('button', { name: 'Cut all' }).click();
  await expect
    .poll(() => page.locator('[data-cut]').allTextContents())
    .toEqual(expect.arrayContaining(['three ', 'four ']));

  // The only pause of the talk.
  await page.locator('[data-tab-edit="current"]').waitFor();
  await page.getByText('six', { exact: true }).click();
  await page.keyboard.press('Tab');
  await page.locator('[data-pause]').waitFor();
  await page.keyboard.press('Shift+Tab');
  await page.locator('[data-long-pause]').waitFor();
  await expect.poll(() => page.locator('[data-tab-edit="current"]').count()).toBe(1);

  // Nobody waits until a cut is written before they take it back.
  await page.keyboard.press('Tab');
  await page.keyboard.press('Shift+Tab');
  await expect.poll(() => page.locator('[data-tab-edit="current"]').count()).toBe(1);
  await page.locator('[data-long-pause]').waitFor();

  // What is undone is no longer struck, however fast.
  await page.getByText('nine', { exact: true }).dblclick();
  await page.keyboard.press('Backspace');
  await page.getByLabel('Undo').first().click();
  // Redo becomes enabled once the undo has gone through. "four" must still be struck afterwards,
  // which shows that the undo took back no more than the last cut.
  await expect.poll(() => page.getByLabel(/^Redo/).first().isEnabled()).toBe(true);
  await expect.poll(() => page.locator('[data-cut]').allTextContents()).not.toContain('nine ');
  await expect.poll(() => page.locator('[data-cut]').allTextContents()).toContain('four ');

  // Esc lets go of struck words before it answers an offer.
  await page.locator('[data-cut]', { hasText: /^four\s*$/ }).dblclick();
  await page.locator('[data-sel]').waitFor();
  await page.keyboard.press('Escape');
  await expect.poll(() => page.locator('[data-sel]').count()).toBe(0);
});

test('other words are spoken in the place of some, heard in the export, and gone with one undo', async () => {
  const page = app.page();
  const index = join(app.projects, 'Talk/index.html');
  await expect.poll(() => readFile(index, 'utf8')).toContain('data-vna-id');
  const first = await readFile(index, 'utf8');
  const script = page.getByRole('button', { name: 'Open the script' });
  // The script may still be open from the test before, and then there is no button to press.
  if (await script.isVisible()) await script.click();
  // The whole text has to match, so "four" does not find "fourteen"; the space after a word is
  // allowed.
  const word = (text: string) => page.locator('[data-w]', { hasText: new RegExp(`^${text}\\s*$`) }).first();
  await word('twelve').dblclick();
  await word('fifteen').click({ modifiers: ['Shift'] });
  await page.getByRole('toolbar', { name: 'Selected words' }).waitFor();
  await page.keyboard.press('f');
  await page.keyboard.press('Escape');
  // Escape between the two presses must leave the four words selected, as the field filled next is
  // meant for them.
  await page.keyboard.press('f');
  await page.getByRole('textbox', { name: 'Correct these words' }).fill('forty forty-one forty-two forty-three');
  await page.keyboard.press('Enter');
  await word('forty-three').waitFor();
  expect(await page.locator('[data-cut]').allTextContents()).toEqual(
    expect.arrayContaining(['twelve ', 'thirteen ', 'fourteen ', 'fifteen ']),
  );
  const before = await readdir(app.exports).catch(() => []);
  // An earlier test may have exported Talk.mp4 already, and then this film gets the next name.
  const heard = await exported(before.length ? 'Talk 2.mp4' : 'Talk.mp4');
  // Only the part from 11 to 16 is compared, because three and four may still be cut from the test
  // before.
  expect(heard.slice(heard.indexOf(11), heard.indexOf(16) + 1)).toEqual([11, 40, 41, 42, 43, 16]);

  await page.getByLabel('Undo').first().click();
  await expect.poll(() => readFile(index, 'utf8')).toBe(first);
  // The new words were spoken into an mp3 among the assets, and undo has to take that away too.
  await expect.poll(() => readdir(join(app.projects, 'Talk/assets'))).not.toContainEqual(expect.stringMatching(/mp3$/));
});
