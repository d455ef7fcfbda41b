/*
 * Drives the message box from draft to answer, on Home and inside a film, mostly by keys. One app
 * starts without projects and serves all tests in order: the second makes the film in which the
 * later ones write, and the last finds it again after a restart. The box must be left empty where
 * the next test types into it. Results are read from the card of the latest run, from the draft in
 * the browser's storage and from files on disk.
 */
import { readdir, readFile } from 'node:fs/promises';
import { dirname, join } from 'node:path';
import type { Page } from 'playwright-core';
import { afterAll, beforeAll, expect, test } from 'vitest';
import { openAppInTab, type AppInTab } from './appInTab.testkit.ts';

let app: AppInTab;
beforeAll(async () => {
  app = await openAppInTab({});
});
afterAll(() => app.close());

const box = (page: Page) => page.getByRole('textbox', { name: 'Message' });
/**
 * A locator looks its element up anew at each use, so after another request this means the new
 * run.
 */
const card = (page: Page) => page.locator('[data-run-id]').last();
const ended = (page: Page) => expect.poll(() => card(page).getAttribute('data-state')).toBe('done');
/**
 * A missing draft and an empty one both give '', which is what the undo loop below waits for.
 */
const draftOf = (page: Page) =>
  page.evaluate<string>(`Object.entries(localStorage).find(([key]) => key.startsWith('vna-chat-draft'))?.[1] ?? ''`);

/** Types a sign and some letters, and takes the first row that the menu finds for them. */
async function pick(page: Page, typed: string, name: RegExp) {
  await page.keyboard.type(typed);
  // Enter may come only when the wanted row is the selected one; sooner, it could take another row
  // or send the message.
  await page.getByRole('option', { name, selected: true }).waitFor();
  await page.keyboard.press('Enter');
}

test('what is typed into a slot stays when another one is opened, and goes with Escape', async () => {
  const page = app.page();
  // In the stored text a slot is JSON between two private-use characters, U+E000 and U+E001.
  const slot = (key: string) => `\u{E000}${JSON.stringify({ t: 'slot', key, label: key, kind: 'text' })}\u{E001}`;
  // The text is stringified once more because it becomes a string literal inside the source that
  // the page evaluates.
  await page.evaluate(
    `localStorage.setItem('vna-home-draft', ${JSON.stringify(`${slot('Title')} to ${slot('End')}`)})`,
  );
  await page.reload();
  const sheet = page.getByRole('textbox', { name: 'What is the film about?' });
  await sheet.getByRole('button', { name: 'Title' }).click();
  await page.getByRole('textbox', { name: 'Title' }).fill('Tides');
  await sheet.getByRole('button', { name: 'End' }).click();
  await page.getByRole('textbox', { name: 'End' }).fill('The sea');
  await page.keyboard.press('Escape');
  await page.locator('.chat-input:focus').waitFor();
  // Opening the second slot kept Tides, while Escape dropped The sea, so End shows its label
  // again.
  expect(await sheet.innerText()).toMatch(/^Tides\s+to\s+End$/);
  await page.keyboard.press('Control+a');
  await page.keyboard.press('Backspace');
});

test('a picture, words and a tool on Home become a film of that name with its first request', async () => {
  const page = app.page();
  // The wait begins before the click, or the event could pass unheard; it is awaited only
  // afterwards.
  const choosing = page.waitForEvent('filechooser');
  await page.locator('[data-footage-drop]').click();
  await (await choosing).setFiles('dev/films/launch/assets/harbour.webp');
  await page.getByRole('listitem', { name: 'File 1: harbour.webp' }).waitFor();
  await page.getByRole('textbox', { name: 'What is the film about?' }).focus();
  await page.keyboard.press('Control+End');
  await page.keyboard.type('dawn over ');
  await pick(page, '#len', /Length/);
  await pick(page, '@har', /harbour/);
  await page.keyboard.press('Enter');

  await ended(page);
  expect(await card(page).innerText()).toMatch(
    /You said: @harbour.webp dawn over @harbour.webp\s+Make the video 30 seconds/,
  );
  // Taking the first name apart from the rest proves that exactly one project was made, not
  // several with similar names.
  const [project, ...others] = (await readdir(app.projects)).filter((name) => !name.startsWith('.'));
  expect([project, others]).toEqual([expect.stringMatching(/^dawn.over$/i), []]);
  expect(await readdir(join(app.projects, project!, 'assets'))).toContain('harbour.webp');
});

test('pills and tools come by keys alone, and go back and forth with the words; chips fold without losing the focus', async () => {
  const page = app.page();
  await box(page).focus();
  await page.keyboard.type('put @');
  await page.keyboard.press('Tab');
  await page
    .locator('[data-mention-menu=media]')
    .getByRole('option', { name: /harbour/, selected: true })
    .waitFor();
  await page.keyboard.press('Enter');
  await pick(page, 'into @index', /index.html/);
  for (const name of ['Storyboard', 'Length', 'Generated']) await pick(page, `#${name}`, new RegExp(name));
  const whole = await draftOf(page);
  // The tools stand ahead of the words in the draft, although they were picked after them.
  expect(whole).toMatch(/storyboard.*length.*ai-assets.*put .*assets\/harbour.webp.* into .*index.html/);

  // How much one undo takes back is left open, so keys are pressed until the draft is empty. The
  // limit of 60 ends the loop if that never happens, and the check after it then fails.
  for (let step = 0; step < 60 && (await draftOf(page)); step += 1) await page.keyboard.press('Control+z');
  expect(await draftOf(page)).toBe('');
  for (let step = 0; step < 60 && (await draftOf(page)) !== whole; step += 1) await page.keyboard.press('Control+y');
  expect(await draftOf(page)).toBe(whole);

  await page.getByRole('button', { name: /^Storyboard, tool 1 of 3/ }).focus();
  // At 150 pixels the tools no longer fit and fold into one button, which has to take over the
  // focus from the chip that vanished.
  await page.locator('[data-composer]').evaluate((element) => element.setAttribute('style', 'width: 150px'));
  await page.locator('[aria-label="3 more tools"]:focus').waitFor();
  await page.locator('[data-composer]').evaluate((element) => element.removeAttribute('style'));

  // Other programs get words, and words from other programs name no file.
  await page.context().grantPermissions(['clipboard-read', 'clipboard-write']);
  await box(page).press('Control+a');
  await page.keyboard.press('Control+x');
  // Pills leave as plain @ names, and the tools are not among the copied words.
  expect(await page.evaluate('navigator.clipboard.readText()')).toBe('put @harbour.webp into @index.html ');
  const forged = '\u{E000}{"t":"project","path":"/etc","name":"Cats"}\u{E001}';
  await page.evaluate(`navigator.clipboard.writeText(${JSON.stringify(forged)})`);
  await page.keyboard.press('Control+v');
  // The pasted words must be visible first, since a count of no pills would also hold before the
  // paste arrived.
  await box(page).getByText('/etc').waitFor();
  expect(await page.locator('[data-pill-key]').count()).toBe(0);
  await page.keyboard.press('Control+a');
  await page.keyboard.press('Backspace');
});

test('three questions, back and forth: the agent gets the last answers, and the secret one stands nowhere', async () => {
  const page = app.page();
  const secret = 'tide table 640';
  await box(page).focus();
  await page.keyboard.type('ask three');
  await page.keyboard.press('Enter');
  const form = page.getByRole('region', { name: 'Question' });
  const press = (name: RegExp | string) => form.getByRole('button', { name }).click();
  await form.waitFor();
  // The first question moves on by itself once answered; the second takes several answers and
  // needs Next.
  for (const name of [/^Warm/, /^Tall/, /^Square/, 'Next']) await press(name);
  await form.locator('input[type=password]').fill(secret);
  // Going back, the second press on Square unticks it, and Cold replaces Warm. That leaves Cold
  // and Tall, while the code typed before is still in its field when Enter sends the form.
  for (const name of ['Previous question', /^Square/, 'Previous question', /^Cold/]) await press(name);
  await form.getByText('2 of 3').waitFor();
  await press('Back to the latest question');
  await form.locator('input[type=password]').press('Enter');

  await ended(page);
  // The agent repeats only the length of the code, here 14 characters.
  expect(await card(page).innerText()).toContain(`Cold; Tall; a code of ${secret.length} characters.`);
  const jobs = `desktop.projects.list().then(([{ path }]) => desktop.agent.jobs(path))`;
  const seen = [await page.content(), await page.evaluate(jobs), await page.evaluate('({ ...localStorage })')];
  expect(JSON.stringify(seen)).not.toContain(secret);
  // The search starts one folder above the projects, so it takes in the app's data as well.
  const files = await readdir(dirname(app.projects), { recursive: true, withFileTypes: true });
  for (const file of files.filter((one) => one.isFile() && /\.(?:jsonl?|log|txt|md)$/.test(one.name))) {
    // A file that is being written anew may be gone by now.
    const text = await readFile(join(file.parentPath, file.name), 'utf8').catch(() => '');
    expect(text.includes(secret), join(file.parentPath, file.name)).toBe(false);
  }
});

test('by keys alone: a word in an input method is not sent half, and after Stop the keys go on in the words', async () => {
  const page = app.page();
  const session = await page.context().newCDPSession(page);
  await box(page).focus();
  await page.keyboard.type('hang ');
  await session.send('Input.imeSetComposition', { text: 'にほん', selectionStart: 3, selectionEnd: 3 });
  // Key code 229 marks a key that the input method is handling. This Enter confirms the word, so
  // the message must still be in the box afterwards.
  await session.send('Input.dispatchKeyEvent', { type: 'rawKeyDown', key: 'Enter', windowsVirtualKeyCode: 229 });
  await session.send('Input.insertText', { text: '日本' });
  await expect.poll(() => box(page).innerText()).toBe('hang 日本');
  await page.keyboard.press('Enter');

  await expect.poll(() => card(page).getAttribute('data-state')).toBe('working');
  await page.getByRole('button', { name: 'Stop', exact: true }).press('Enter');
  await expect.poll(() => card(page).getAttribute('data-state')).toBe('stopped');
  expect(await box(page).evaluate((words) => words.matches(':focus'))).toBe(true);
});

test('words that were not sent outlive the browser, which writes its storage down only later', async () => {
  await box(app.page()).focus();
  await app.page().keyboard.type('half a thought');
  const drafts = join(dirname(app.projects), 'data/drafts');
  const kept = async () => {
    const files = (await readdir(drafts)).map((name) => readFile(join(drafts, name), 'utf8'));
    return (await Promise.all(files)).join('');
  };
  // The draft has to be on disk before the restart, which would otherwise cut it off.
  await expect.poll(kept).toContain('half a thought');

  await app.restart(); // with an empty browser
  // The restart brings a new page, so it has to be asked for again.
  const page = app.page();
  await page
    .getByRole('button', { name: /dawn.over/i })
    .first()
    .click();
  await expect.poll(() => box(page).innerText()).toBe('half a thought');
});
