/*
 * Drives a film with three sounds and a talking video through the app's page, and judges edits
 * mainly by what ends up in the film's index.html. One app is opened for all tests, after the
 * sounds have been written into the page. The tests therefore run in order on one film: the first
 * opens it, and the later ones go on in the view it leaves. Where a click or key has to reach the
 * file, the read is polled, since the write comes some time after.
 */
import { readFile, writeFile } from 'node:fs/promises';
import { join } from 'node:path';
import { afterAll, beforeAll, expect, test } from 'vitest';
import { openAppInTab, type AppInTab } from './appInTab.testkit.ts';

let app: AppInTab;
/**
 * The start also picks the track: Music at 0 lands on track 2, Anna at 1 on 3 and Ben at 2 on 4.
 * Each lasts 8 seconds, so they overlap in time but never on a track.
 */
const sound = (id: string, start: number, more = '') =>
  `<audio id="${id}" src="assets/talk.mp4" data-start="${start}" data-duration="8" data-track-index="${start + 2}" data-label="${id}" ${more}></audio>`;
const group = 'data-audio-group="guests"';
const sounds = `<vna-audio-group id="guests" data-label="Guests"></vna-audio-group>${sound('Anna', 1, group)}${sound('Ben', 2, group)}${sound('Music', 0)}`;

const pageOf = (projects: string) => join(projects, 'Talk/index.html');
const read = () => readFile(pageOf(app.projects), 'utf8');
/**
 * Gives undefined when the attribute is missing and '' when it is there but empty; the checks of
 * data-hidden need that difference. The id has to stand before the attribute in the same tag.
 * Quotes are unescaped so that JSON values can be parsed.
 */
const attribute = async (id: string, name: string) =>
  new RegExp(`id="${id}"[^>]* ${name}="([^"]*)"`).exec(await read())?.[1]?.replaceAll('&quot;', '"');

beforeAll(async () => {
  app = await openAppInTab(
    { Talk: 'talk' },
    {
      async prepare(projects) {
        const html = await readFile(pageOf(projects), 'utf8');
        // The sounds go in just before the video. The replacement is a function, so a dollar sign
        // in the markup would not be read as a pattern.
        await writeFile(
          pageOf(projects),
          // The film does not say that the video can be heard; its file does.
          html.replace(' data-has-audio="true"', '').replace('<video id="talk"', (video) => `${sounds}${video}`),
        );
      },
    },
  );
});
afterAll(() => app.close());

test('music is made as loud as other films, makes room for those who speak, and gives it back', async () => {
  const page = app.page();
  await page.getByRole('main').getByRole('listitem').first().getByRole('button').first().click();
  const music = page.getByRole('gridcell', { name: /^Music/ });
  await music.waitFor();
  await expect.poll(read).toContain('data-vna-id');

  await music.click();
  await page.keyboard.press('g');
  await page.getByRole('radio', { name: /as loud as/ }).click();
  await page.getByRole('button', { name: 'Apply' }).click();
  // Until the volume is written, Number(undefined) gives NaN, which is not greater than 0.1, so
  // the poll goes on.
  await expect.poll(() => attribute('Music', 'data-volume').then(Number)).toBeGreaterThan(0.1);
  await page.getByRole('dialog').waitFor({ state: 'hidden' });

  // Toggles the menu item and answers the state it had before the click. The second call thus also
  // proves that the menu had taken in the first one.
  const duck = async () => {
    await music.click({ button: 'right' });
    const item = page.getByRole('menuitemcheckbox', { name: 'Duck under voice' });
    const before = await item.getAttribute('aria-checked');
    await item.click();
    return before;
  };
  expect(await duck()).toBe('false');
  await expect.poll(() => attribute('Music', 'data-fx-chain')).toContain('fromCarve');
  expect(JSON.parse((await attribute('Music', 'data-fx-carve'))!)).toMatchObject({ enabled: true });
  // The film tells that it is on before it can be taken back.
  await expect
    .poll(() => page.locator('[data-notice]').allInnerTexts())
    .toContainEqual(expect.stringMatching(/makes room/));
  expect(await duck()).toBe('true');
  await expect.poll(() => attribute('Music', 'data-fx-chain')).toBeUndefined();
  // Switching off removes the effect chain but keeps the settings, with the sources still listed.
  // Anna and Ben count as one source through their group, and the film's own video is the other.
  expect(JSON.parse((await attribute('Music', 'data-fx-carve'))!)).toMatchObject({
    enabled: false,
    sources: ['guests', 'talk'],
  });

  await music.click({ button: 'right' });
  await page.getByRole('menuitem', { name: 'Details' }).click();
  await page.getByRole('button', { name: 'Add an effect' }).click();
  await page.getByRole('menuitem', { name: 'Even out levels' }).click();
  await expect.poll(() => attribute('Music', 'data-fx-chain')).toContain('fromLeveller');
  await expect.poll(() => attribute('Music', 'data-automation')).toContain('node:gain-1:gain');
});

test('a group of sounds has a level of its own over the film', async () => {
  const page = app.page();
  await page.getByRole('button', { name: 'Show the lanes of Guests' }).click();
  const lane = page.locator('[data-timeline-lane="guests volume"] [data-automation-lane]');
  await lane.dblclick({ position: { x: 300, y: 30 } });
  await expect.poll(() => attribute('guests', 'data-automation')).toContain('"target":"volume"');
  // One undo has to remove the attribute altogether; an empty list left behind would still be a
  // string.
  await page.keyboard.press('Control+z');
  await expect.poll(() => attribute('guests', 'data-automation')).toBeUndefined();

  await page.getByRole('gridcell', { name: /^Anna/ }).click({ button: 'right' });
  await page.getByRole('menuitem', { name: 'Details' }).click();
  // Under the pointer, tools lie over the end of the name.
  await page.getByRole('button', { name: 'Select Guests' }).click({ position: { x: 6, y: 6 } });
  const details = page.getByRole('region', { name: 'Inspector' });
  // The inspector shows whatever is selected, so without this wait the level could be typed into
  // Anna's details.
  await details.getByRole('heading', { name: 'Guests' }).waitFor();
  await details.getByRole('textbox', { name: 'Level' }).fill('50%');
  await page.keyboard.press('Enter');
  await expect.poll(() => attribute('guests', 'data-volume')).toBe('0.5');

  await details.getByRole('button', { name: 'Hide from the film' }).click();
  await expect.poll(() => attribute('guests', 'data-hidden')).toBe('');
  // Hiding the group must leave its members' own attributes alone.
  expect(await attribute('Anna', 'data-hidden')).toBeUndefined();
  await details.getByRole('button', { name: 'Show in the film' }).click();
  await expect.poll(() => attribute('guests', 'data-hidden')).toBeUndefined();
});

test('a speed is seen on the timeline while it is typed, and written when it stays', async () => {
  const page = app.page();
  const talk = page.getByRole('gridcell', { name: /^The talk/ });
  const width = async () => Math.round((await talk.boundingBox())!.width);
  await talk.hover();
  await talk.getByRole('button', { name: 'Change speed or volume' }).click();
  const tools = page.getByRole('dialog', { name: 'Speed, level and fades of The talk' });
  const speed = tools.getByRole('textbox', { name: 'Speed' });
  await tools.getByRole('textbox', { name: 'Level' }).waitFor();
  const whole = await width();
  const { x: place } = (await tools.boundingBox())!;
  await speed.fill('2');
  // Double speed halves the clip, and the extra hundredth leaves room for rounding: from 400
  // pixels it must fall below 204, which 200 does.
  await expect.poll(width).toBeLessThan(whole * 0.51);
  // A precision of -1 allows a difference of just under 5 pixels, so the dialog may not move along
  // with the shrinking clip.
  expect((await tools.boundingBox())!.x).toBeCloseTo(place, -1);
  await page.keyboard.press('Escape');
  await expect.poll(width).toBe(whole);
  expect(await speed.inputValue()).toBe('1×');
  expect(await attribute('talk', 'data-playback-rate')).toBeUndefined();

  await speed.fill('2');
  await page.keyboard.press('Enter');
  await expect.poll(() => attribute('talk', 'data-playback-rate')).toBe('2');
  await tools.getByRole('button', { name: 'Slow middle' }).click();
  await expect.poll(() => attribute('talk', 'data-automation')).toContain('"rate"');
  await tools.getByRole('button', { name: 'Close' }).click();
  await tools.waitFor({ state: 'hidden' });
});
