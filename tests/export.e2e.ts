/*
 * Exports a one-second film through the panel, through a command in an agent's shell and through
 * the cloud, whose part a local house plays. The house keeps a ledger of what was charged, and
 * takes orders to lose or delay its answers. State passes from test to test: the panel stays open,
 * and the cloud and the MP4 format that earlier tests choose are still in force in the last one.
 */
import { probe } from '@vantora/ffmpeg/probe.ts';
import { runFfmpeg } from '@vantora/ffmpeg/runFfmpeg.ts';
import { mkdtemp, readdir, rm, writeFile } from 'node:fs/promises';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { afterAll, beforeAll, expect, test } from 'vitest';
import { openHouse } from '../dev/service/house.ts';
import { openAppInTab, type AppInTab } from './appInTab.testkit.ts';

const film = `<!doctype html><html><head><script src="https://cdn.jsdelivr.net/npm/gsap@3.15.1/dist/gsap.min.js"></script></head><body>
  <div id="root" data-composition-id="main" data-start="0" data-duration="1" data-width="320" data-height="180" style="background: teal">
    <audio id="tone" src="tone.wav" data-start="0" data-duration="1" data-track-index="0"></audio>
  </div>
  <script>window.__timelines = { main: gsap.timeline({ paused: true }) };</script></body></html>`;

let app: AppInTab;
let house: Awaited<ReturnType<typeof openHouse>>;
let source: string;

beforeAll(async () => {
  [house, source] = await Promise.all([openHouse(), mkdtemp(join(tmpdir(), 'vantora-loud-'))]);
  await writeFile(join(source, 'index.html'), film);
  await writeFile(join(source, 'project.json'), '{"name":"Loud"}');
  // A sine of amplitude 0.9 for one second. As 6283 is about 2π × 1000, it sounds at 1000 Hz. The
  // first test waits for the panel's mark that the sound was lowered.
  await runFfmpeg(['-f', 'lavfi', '-i', "aevalsrc='0.9*sin(6283*t)':d=1", join(source, 'tone.wav')]);
  const env = {
    VANTORA_SIGNIN_SITE: house.address,
    VANTORA_TEST_ACCOUNT: 'ada',
    VANTORA_CLOUD_POLL_SECONDS: '0.2',
  };
  app = await openAppInTab({ Loud: source }, { env });
  await app
    .page()
    .getByRole('main')
    .getByRole('listitem')
    .filter({ hasText: 'Loud' })
    .getByRole('button')
    .first()
    .click();
});
afterAll(async () => {
  // The optional calls let the cleanup go on when the setup failed before these were assigned.
  await app?.close();
  await Promise.all([house?.close(), rm(source, { recursive: true })]);
});

/**
 * The folder may not exist before the first export; the failed read then counts as an empty list
 * and the poll goes on.
 */
const exported = (name: string) => expect.poll(() => readdir(app.exports).catch(() => [])).toContain(name);

test('a film is exported as it was set up, here and in the cloud, which charges once though its answer is lost', async () => {
  const page = app.page();
  await page.getByRole('button', { name: 'Export', exact: true }).click();
  await page.getByRole('combobox', { name: 'Format' }).click();
  await page.getByRole('option', { name: 'MOV, ProRes 422', exact: true }).click();
  await page.getByRole('button', { name: /^Frame rate/ }).click();
  await page.getByRole('menuitemradio', { name: '23.976 fps' }).click();
  await page.getByText('Pick 24 fps to use the cloud.').waitFor();
  await page.getByRole('button', { name: /^Export MOV/ }).click();
  await exported('Loud.mov');
  // 23.976 is a rounded name. The file has to carry the exact fraction, 24000/1001.
  expect((await probe(join(app.exports, 'Loud.mov'))).video).toMatchObject({
    codec: 'prores',
    frameRate: { num: 24_000, den: 1001 },
  });
  await page.locator('[data-audio-lowered]').waitFor();

  await page.getByRole('button', { name: 'Close export' }).click();
  // Whoever opens the panel by key is in it.
  await page.keyboard.press('Tab');
  await page.getByRole('button', { name: 'Export', exact: true }).press('Enter');
  await page.locator('[aria-label="Close export"]:focus').waitFor();
  await page.getByRole('button', { name: 'Frame rate: 23.976 fps' }).click();
  await page.getByRole('menuitemradio', { name: '24 fps' }).click();
  await page.getByRole('radio', { name: 'Cloud' }).click();
  // The house drops its answer to the next request for a render, so the app has to ask again for
  // the same one.
  await fetch(`${house.address}/dev/orders`, {
    method: 'POST',
    body: JSON.stringify({ path: '/v3/vantora/renders', how: 'drop', times: 1 }),
  });
  await page.getByRole('button', { name: /^Export MOV/ }).click();
  // `Loud.mov` is there from the local export, so the second file gets a number.
  await exported('Loud 2.mov');
  const ledger = (await (await fetch(`${house.address}/dev/ledger`)).json()) as { item: string }[];
  // The array also fixes the length: one entry, asked for twice, is one charge.
  expect(ledger.filter(({ item }) => item.endsWith('/renders'))).toMatchObject([{ asked: 2 }]);
});

test('the panel follows a film that gets another size while it is open', async () => {
  const index = join(app.projects, 'Loud/index.html');
  const page = app.page();
  await page.getByRole('combobox', { name: 'Format' }).click();
  await page.getByRole('option', { name: 'MP4, 180p', exact: true }).click();
  // The quotes keep the second replacement off the `"1080"` that the first has just put in. The
  // label follows the shorter side, so 1080 by 1920 is called 1080p.
  await writeFile(index, film.replace('"320"', '"1080"').replace('"180"', '"1920"'));
  await page.getByRole('button', { name: 'Export MP4, 1080p' }).waitFor();
  // The last test looks for the 180p button, so the old size has to come back.
  await writeFile(index, film);
  await page.getByRole('button', { name: 'Export MP4, 180p' }).waitFor();
});

test("the app renders for an agent's shell, and only into the project", async () => {
  const page = app.page();
  await page.getByRole('textbox').first().click();
  // The semicolon runs the second command though the first is refused, and `2>&1` brings the
  // refusal into the output that the card shows.
  await page.keyboard.insertText(
    'run `vantora render -o /elsewhere/film.gif 2>&1; vantora render -o renders/film.gif`',
  );
  await page.keyboard.press('Enter');
  await page.locator('[data-run-id][data-state=done]').filter({ hasText: 'lies outside' }).waitFor();
  expect(await readdir(join(app.projects, 'Loud/renders'))).toContain('film.gif');
});

test('a cloud render that is under way when the app is closed comes with the next start, and is charged once', async () => {
  /** Each is charged once, however often it was asked for. */
  const renders = async () => {
    const ledger = (await (await fetch(`${house.address}/dev/ledger`)).json()) as { item: string }[];
    return ledger.filter(({ item }) => item.endsWith('/renders')).length;
  };
  // The first test has left an entry in the ledger, so the counts are compared with this one.
  const before = await renders();
  // Only GET requests below the path are held up: the render can be ordered, but news of it does
  // not come before the app is closed.
  await fetch(`${house.address}/dev/orders`, {
    method: 'POST',
    body: JSON.stringify({ path: '/v3/vantora/renders/', method: 'GET', how: 'delay', seconds: 120 }),
  });
  const page = app.page();
  await page.getByRole('button', { name: 'Export MP4, 180p' }).click();
  // Closing sooner could come before the order has reached the house, and there would be nothing
  // to go on with.
  await expect.poll(renders).toBe(before + 1);
  // Whether or not the app has asked by now, the next one gets its answer at once.
  await fetch(`${house.address}/dev/orders`, { method: 'DELETE' });
  await app.restart();
  await exported('Loud.mp4');
  // An unchanged count shows that the new start fetched the render that was under way and ordered
  // no other.
  expect(await renders()).toBe(before + 1);
});
