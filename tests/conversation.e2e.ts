/*
 * Tests the chat of one film with a long past: scrolling, replies with links and tables, changes,
 * renamed files, plans and a usage limit. Before the app starts, 300 finished runs are written
 * into the film's folder, so the list is long from the first look. All tests share one page and
 * one film in order; each request adds a card, and the helpers work on the last one.
 */
import { existsSync } from 'node:fs';
import { mkdir, readdir, readFile, writeFile } from 'node:fs/promises';
import { join } from 'node:path';
import type { Page } from 'playwright-core';
import { afterAll, beforeAll, expect, test } from 'vitest';
import { openAppInTab, type AppInTab } from './appInTab.testkit.ts';

let app: AppInTab;
let page: Page;
let film: string;

async function prepare(projects: string) {
  film = join(projects, 'Ferry');
  // Texts count from 0 and numbers from 1, so the latest run is number 300 with Answer 299. Each
  // record is one line of JSON.
  const runs = Array.from({ length: 300 }, (_, run) => {
    const job = {
      id: `old-${run}`,
      kind: 'run',
      engine: 'claude',
      status: 'done',
      projectPath: film,
      number: run + 1,
      startedAt: run + 1,
      endedAt: run + 2,
    };
    return `${JSON.stringify({ type: 'upsert', job: { ...job, instruction: `Request ${run}`, message: `Answer ${run}` } })}\n`;
  });
  await mkdir(join(film, '.vantora'), { recursive: true });
  await writeFile(join(film, '.vantora/agent-runs.jsonl'), runs.join(''));
  // Merely touching parent.desktop throws when the page is kept apart from the app, and then it
  // writes sealed; without an error it writes open.
  const peek = "try { parent.desktop; document.write('open') } catch { document.write('sealed') }";
  await writeFile(join(film, 'times.html'), `<!doctype html><body><script>${peek}</script>`);
}

beforeAll(async () => {
  app = await openAppInTab({ Ferry: 'launch' }, { prepare });
  page = app.page();
  await page
    .getByRole('button', { name: /First boat to Holm/ })
    .first()
    .click();
  await page.getByText('Answer 299').waitFor();
});
afterAll(() => app.close());

const cards = () => page.locator('[data-run-id]');
const list = () => page.locator('[data-chat-list]');
/**
 * The inner callback runs one frame after the outer, so a frame has been laid out before anything
 * is measured.
 */
const frames = () => page.evaluate('new Promise((done) => requestAnimationFrame(() => requestAnimationFrame(done)))');

async function say(words: string, until: string) {
  // The last card may already be in the awaited state from an earlier request, so the new one is
  // told apart by its id.
  const before = await cards().last().getAttribute('data-run-id');
  await page.getByRole('textbox', { name: 'Message' }).click();
  // The text goes in as a whole without key presses, so line breaks in it do not act as Enter.
  await page.keyboard.insertText(words);
  await page.keyboard.press('Enter');
  await cards()
    .last()
    .and(page.locator(`[data-state=${until}]:not([data-run-id="${before}"])`))
    .waitFor();
}

async function moreWords(count: number) {
  const lines = cards().last().getByText('The boat is still');
  // The index counts from 0: with 10 lines there and a count of 5, this waits for index 15, the
  // sixteenth line, and so for six new ones.
  await lines.nth((await lines.count()) + count).waitFor();
}

test('of 300 runs the latest are drawn, and an old card stays where it is read while the agent writes', async () => {
  expect(await cards().count()).toBeLessThanOrEqual(40);
  await say('stream 300', 'working');
  await moreWords(20);
  expect(await list().getAttribute('data-following')).toBe('');

  await list().hover();
  const old = page.getByText('Answer 295');
  // A small turn of the wheel upwards is enough to stop the list from following the newest words.
  await page.mouse.wheel(0, -50);
  await page.locator('[data-chat-list]:not([data-following])').waitFor();
  await old.scrollIntoViewIfNeeded();
  // Older cards come in above it, and words below.
  const topOf = async () => (await frames(), Math.round((await old.boundingBox())!.y));
  // The first lines let the older cards come in above before the place is measured; from then on
  // the card may shift by one pixel at most.
  await moreWords(5);
  const top = await topOf();
  await moreWords(15);
  expect(Math.abs((await topOf()) - top)).toBeLessThanOrEqual(1);

  await page.getByRole('button', { name: 'Jump to latest' }).click();
  await page.locator('[data-chat-list][data-following]').waitFor();
  await page.getByRole('button', { name: /^Stop/ }).click();
  await cards().last().getByRole('button', { name: 'Run again' }).waitFor();
  // This is the distance to the end of the list; scroll positions can be fractions, so it need not
  // be exactly 0.
  await expect
    .poll(() => list().evaluate((all) => all.scrollHeight - all.clientHeight - all.scrollTop))
    .toBeLessThan(2);
});

test('a reply’s time seeks, its file shows, and its page cannot reach the app', async () => {
  await say(
    'say `At 0:03 see [the harbour](assets/harbour.webp).\n\n| a | b |\n|---|---|\n| 1 | 2 |\n\n[Times](times.html)`',
    'done',
  );
  const card = cards().last();
  await card.getByRole('cell', { name: '2' }).waitFor();
  await card.frameLocator('iframe').getByText('sealed', { exact: true }).waitFor();
  await card.getByRole('button', { name: 'Play from 0:03.0' }).click();
  await page.getByRole('toolbar', { name: 'Playback' }).getByText('0:03.0').waitFor();
  await card.getByRole('button', { name: 'Open the harbour' }).click();
  const viewer = page.getByRole('dialog', { name: 'Preview of the harbour' });
  await viewer.locator('[data-viewer-picture][data-ready]').waitFor();
  await page.keyboard.press('Escape');
  await viewer.waitFor({ state: 'detached' });

  await page.getByRole('button', { name: 'Show harbour.webp' }).focus();
  await page.keyboard.press('Enter');
  await page.getByText('1 of ').waitFor();
  await page.keyboard.press('ArrowRight');
  await page.getByText('2 of ').waitFor();
  await page.keyboard.press('Escape');
  // The focus returns to the button that opened the viewer, although another picture was showing
  // when it closed.
  await expect.poll(() => page.evaluate('document.activeElement.getAttribute("aria-label")')).toBe('Show harbour.webp');
});

test('a change is named, and its frames are taken only when it is looked at', async () => {
  await say('title "Last boat"', 'done');
  const card = cards().last();
  await card.getByRole('button', { name: /Now says “Last boat”/ }).waitFor();
  const taken = async () =>
    (await readdir(join(film, '.vantora'), { recursive: true })).filter((name) => /after-\d/.test(name));
  // Must be read before the change is opened: an answer alone may not have made any frames.
  expect(await taken()).toEqual([]);
  await card.getByRole('button', { name: 'More of this change' }).click();
  // The click waits up to four minutes for the button to be ready.
  await card.getByRole('button', { name: 'Play this change' }).click({ timeout: 240_000 });
  await card.locator('[data-strip-frame]').waitFor();
  expect(await taken()).toHaveLength(12);
});

test('a file of the film gets a Hindi name, on disk and in the film', async () => {
  await page.getByRole('button', { name: 'More for harbour.webp' }).click();
  await page.getByRole('menuitem', { name: 'Rename' }).click();
  await page.getByRole('textbox', { name: 'File name' }).fill('बंदरगाह');
  await page.keyboard.press('Enter');
  await page.getByRole('button', { name: 'Show बंदरगाह.webp' }).waitFor();
  expect(existsSync(join(film, 'assets/बंदरगाह.webp'))).toBe(true);
  await expect.poll(() => readFile(join(film, 'index.html'), 'utf8')).not.toContain('harbour.webp');
});

test('of a plan of three, the two that are ticked become projects', async () => {
  const projects = ['North', 'South', 'West'].map((name) => ({ name, brief: 'hello' }));
  await say(`say \`Three. VANTORA_PROJECTS ${JSON.stringify({ title: 'Routes', projects })}\``, 'done');
  // All three start ticked, so this click takes South out and leaves two.
  await page.getByRole('checkbox', { name: /South/ }).click();
  await page.getByRole('button', { name: 'Start 2 projects' }).click();
  await expect.poll(() => page.locator('[data-plan-line=done]').count()).toBe(2);
  // Ferry lies in the same folder, so only names from the plan are counted.
  expect((await readdir(app.projects)).filter((name) => /north|south|west/i.test(name))).toHaveLength(2);
});

test('at a usage limit another agent gets the same request, once', async () => {
  await say('limit', 'failed');
  // A double click must not send the request on twice.
  await page.locator('[data-failure-action=switch]').dblclick();
  const limited = () =>
    page.evaluate<string[]>(
      `desktop.agent.jobs(${JSON.stringify(film)}).then((jobs) => jobs.filter((job) => job.instruction === 'limit' && job.endedAt).map((job) => job.engine))`,
    );
  await expect.poll(limited).toHaveLength(2);
  // Two jobs by the same agent would leave a set of one; two entries prove that the agent changed.
  expect(new Set(await limited()).size).toBe(2);
});
