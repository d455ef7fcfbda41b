/*
 * Two tests begin a film from a reference video in the app, one with the house as its services and
 * a restart halfway, one without those services. The setup draws two small videos and a logo with
 * FFmpeg into a temporary folder, and `hand` gives them to the app's file choosers. Each test puts
 * its own app into the shared `app`, which is closed after the test, while the folder and the
 * house last for both. What reached the agent is read from its log through `prompts`.
 */
import { runFfmpeg } from '@vantora/ffmpeg/runFfmpeg.ts';
import { readStandInLog } from '@vantora/runs/standInLog.testkit.ts';
import { mkdtemp, readdir, rm } from 'node:fs/promises';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import type { Page } from 'playwright-core';
import { afterAll, afterEach, beforeAll, expect, test } from 'vitest';
import { openHouse } from '../dev/service/house.ts';
import { openAppInTab, type AppInTab } from './appInTab.testkit.ts';

let folder: string;
let house: Awaited<ReturnType<typeof openHouse>>;
let app: AppInTab | undefined;
/**
 * Reads `folder` when it is called, so it works only after the setup has made the folder.
 */
const file = (name: string) => join(folder, name);
beforeAll(async () => {
  folder = await mkdtemp(join(tmpdir(), 'vantora-reference-'));
  house = await openHouse();
  // Twelve seconds leave room to jump well past the first one, which the second test relies on.
  // `yuv420p` is a pixel format that browsers widely play.
  await runFfmpeg(['-f', 'lavfi', '-i', 'testsrc2=s=320x180:r=10:d=12', '-pix_fmt', 'yuv420p', file('ad.mp4')]);
  await runFfmpeg(['-f', 'lavfi', '-i', 'smptebars=s=320x180:r=10:d=2', '-pix_fmt', 'yuv420p', file('talk.mp4')]);
  // The colour source has no end of its own; `-frames:v 1` stops it after one picture.
  await runFfmpeg(['-f', 'lavfi', '-i', 'color=teal:s=64x64', '-frames:v', '1', file('logo.png')]);
});
afterEach(async () => {
  await app?.close();
  // Forgotten after closing, so that a test whose app fails to open does not have the previous app
  // closed a second time.
  app = undefined;
});
afterAll(async () => {
  await house?.close();
  await rm(folder, { recursive: true, force: true });
});

/**
 * The wait for the chooser is set up before the press that opens it, or the event could pass
 * unheard. Names are looked up in the test's folder.
 */
async function hand(page: Page, press: () => Promise<void>, ...names: string[]) {
  const asked = page.waitForEvent('filechooser');
  await press();
  await (await asked).setFiles(names.map(file));
}
const go = (page: Page) => page.getByRole('button', { name: 'Let’s go' }).click();
/**
 * Entries without a prompt drop out, because `flatMap` flattens the empty array to nothing: `['a',
 * undefined]` becomes `['a']`.
 */
const prompts = async (log: string) => (await readStandInLog(log)).flatMap(({ prompt }) => prompt || []);

test('a film that follows a video begins with all that was settled, also before the app was closed', async () => {
  app = await openAppInTab(
    {},
    {
      env: {
        VANTORA_SIGNIN_SITE: house.address,
        VANTORA_FLAGS_HOST: house.address,
        VANTORA_TEST_ACCOUNT: 'ada',
        VANTORA_TEST_KEYCHAIN: '1',
      },
    },
  );
  let page = app.page();
  await page.getByRole('tab', { name: 'a video you like' }).click();
  await page.getByRole('button', { name: 'Pick a video' }).click();
  await hand(page, () => page.getByRole('button', { name: 'Choose a file' }).click(), 'ad.mp4');
  await page.getByText('A talk').waitFor();

  await go(page);
  // There is no take yet, so this press brings a request instead of a start.
  await page.getByText("Pick who's on camera to continue").first().waitFor();
  await page.getByRole('tab', { name: 'Your takes' }).click();
  await hand(page, () => page.getByRole('button', { name: 'Upload footage' }).click(), 'talk.mp4');
  await page.getByRole('button', { name: 'Company logo: Zibbo’s call' }).click();
  await hand(page, () => page.getByRole('button', { name: 'A file of mine' }).click(), 'logo.png');
  await page.getByRole('button', { name: 'Company logo: logo.png' }).waitFor();
  await page.keyboard.press('Escape');
  await page.getByRole('button', { name: /^Headline/ }).click();
  await page.getByRole('button', { name: 'My words' }).click();
  await page.getByRole('textbox', { name: 'Your words for Headline' }).fill('Three boats a day');
  await page.keyboard.press('Escape');
  // `keyboard.type` writes wherever the focus is, so the field has to be clicked first.
  await page.getByRole('textbox', { name: 'What is your film about?' }).click();
  await page.keyboard.type('The winter timetable');

  // Nothing is lost on the way, to another reference and back or over a restart.
  await page.getByRole('button', { name: 'Change reference: ad.mp4' }).click();
  await page.getByRole('button', { name: 'Change reference', exact: true }).click();
  await page.getByRole('button', { name: 'Keep this one' }).click();
  await app.restart();
  // The locators that follow must belong to the page as it is after the restart, so it is asked
  // for again.
  page = app.page();
  await page.getByRole('tab', { name: 'a video you like' }).click();
  await page.getByRole('button', { name: 'Company logo: logo.png' }).waitFor();

  await go(page);
  await expect.poll(() => prompts(app!.agentLog)).toHaveLength(1);
  const [prompt] = await prompts(app.agentLog);
  for (const words of [
    'assets/ad.mp4',
    "Copy editing style: cut my takes (assets/talk.mp4) in this reference's style.",
    'Company logo, in place of The logo in the corner): use my file assets/logo.png',
    'Headline, in place of The words at the end): use my words "Three boats a day"',
    'The winter timetable',
  ])
    expect(prompt).toContain(words);
  // The project's folder is known here only from the prompt: `the folder "/a/b"` gives `/a/b`, the
  // first group after the whole match.
  const [, project] = /the folder "([^"]+)"/.exec(prompt!)!;
  expect(await readdir(join(project!, 'assets'))).toEqual(expect.arrayContaining(['ad.mp4', 'logo.png', 'talk.mp4']));
});

test('without the services the person’s own takes are cut like a file of theirs, and nothing else is offered', async () => {
  app = await openAppInTab({}, { env: { VNA_STANDIN_SCENE: 'film launch' } });
  const page = app.page();
  await page.getByRole('tab', { name: 'a video you like' }).click();
  await hand(page, () => page.getByRole('button', { name: 'Choose a file' }).click(), 'ad.mp4');
  await hand(page, () => page.getByRole('button', { name: 'Upload footage' }).click(), 'talk.mp4');
  // The search keeps to the reference panel and the camera question, so the same words elsewhere
  // on the page do not count.
  const offered = page.locator('[data-reference-panel], [aria-label="Who’s on camera?"]');
  expect(await offered.getByText(/Zentrik|Presenters|Gemini|credits/).count()).toBe(0);
  await go(page);
  // The list must hold exactly one prompt, so a second start would fail here too.
  await expect.poll(() => prompts(app!.agentLog)).toEqual([expect.stringContaining('cut my takes (assets/talk.mp4)')]);

  // The finished film is compared with the video, at the same moment.
  await page.getByRole('button', { name: 'Show original' }).click();
  const original = page.locator('[data-reference-video]');
  await page.getByText('The original').waitFor();
  await page
    .getByRole('slider', { name: /scrub|playhead|time/i })
    .first()
    .press('End');
  // Rounded to tenths of a second: 1.26 becomes 1.3.
  const second = () => original.evaluate((video: HTMLVideoElement) => Math.round(video.currentTime * 10) / 10);
  // The slider went to the end of the film, and the original has to follow it past its first
  // second.
  await expect.poll(second).toBeGreaterThan(1);
  await page.getByRole('button', { name: 'Hide original' }).click();
  await original.waitFor({ state: 'detached' });
});
