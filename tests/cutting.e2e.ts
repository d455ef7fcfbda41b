/*
 * Cuts a film of three clips by keys and by mouse, and compares the times in its index.html with
 * exact expectations. The film is made on the spot from one spoken recording and opened as a
 * project. Each test that changes it takes its edits back, because the next one counts on the
 * starting cuts. Edits are checked through one line of text that sums up the clips, polled until
 * the file has caught up.
 */
import { mkdtemp, readFile, rm, writeFile } from 'node:fs/promises';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { afterAll, beforeAll, expect, test } from 'vitest';
import { speak } from '../dev/speech/speak.ts';
import { openAppInTab, type AppInTab } from './appInTab.testkit.ts';

/**
 * The three clips use seconds 2 to 6, 8 to 12 and 14 to 18 of the recording, which leaves material
 * on both sides of each cut to trim into.
 */
const clip = (id: string, start: number, from: number, more = '') =>
  `<video id="${id}" class="clip" src="talk.mp4" data-start="${start}" data-duration="4" data-media-start="${from}" data-track-index="0"${more}></video>`;
const film = `<!doctype html><html><body>
<div id="root" data-composition-id="main" data-start="0" data-duration="12" data-width="320" data-height="180">
  ${clip('one', 0, 2)}
  ${clip('two', 4, 8)}
  ${clip('three', 8, 14)}
</div></body></html>`;

let app: AppInTab;
let source: string;
beforeAll(async () => {
  source = await mkdtemp(join(tmpdir(), 'vantora-cutting-'));
  await speak(join(source, 'talk.mp4'), '1-50');
  await writeFile(join(source, 'index.html'), film);
  await writeFile(join(source, 'project.json'), '{"name":"Cutting"}');
  app = await openAppInTab({ Cutting: source });
  const card = app.page().getByRole('main').getByRole('listitem').filter({ hasText: 'Cutting' });
  await card.getByRole('button').first().click();
  await app.page().locator('[data-clip]').nth(2).waitFor();
});
afterAll(async () => {
  // The app is missing if preparation failed before it opened; the folder is still removed then.
  await app?.close();
  await rm(source, { recursive: true });
});

const read = () => readFile(join(app.projects, 'Cutting/index.html'), 'utf8');
const clipOf = (id: string) => app.page().locator(`[data-timeline-focus-id$="#${id}"]`);

/** Start, length and the first second of the recording, of each clip from left to right. */
async function cuts(): Promise<string> {
  const clips = [...(await read()).matchAll(/<video id="([^"]+)"[^>]*>/g)].map(([tag, id]) => {
    const [start, length, from] = ['start', 'duration', 'media-start'].map((name) =>
      Number(new RegExp(`data-${name}="([^"]+)"`).exec(tag)?.[1]),
    );
    return { id, start: start!, text: `${id} ${[start, length, from].map((time) => time!.toFixed(2)).join(' ')}` };
  });
  // Sorted by start, since the order of tags in the file need not be that on the timeline.
  return clips
    .toSorted((one, other) => one.start - other.start)
    .map(({ text }) => text)
    .join(', ');
}

test('who cuts for a living does it by keys alone, and takes back all of it', async () => {
  const page = app.page();
  // The ids that the app adds to the tags are left out, or the page after the undos could differ
  // from the one before by them alone.
  const first = async () => (await read()).replaceAll(/ data-vna-id="[^"]*"/g, '');
  const before = await first();
  await clipOf('two').click();
  // Each press waits for the one before it, so the keys arrive in order.
  const press = (...keys: string[]) =>
    keys.reduce(async (done, key) => (await done, page.keyboard.press(key)), Promise.resolve());
  // Fifteen presses make half a second, a thirtieth each. The first step moves only the recording
  // inside two, from 8.00 to 8.50. The second moves the cut between two and three: two shrinks to
  // 3.50, and three starts at 7.50 with 13.50. The third swaps them, so two follows at 4.00 + 4.50
  // = 8.50. The last shifts two by a single thirtieth, to 8.53.
  const steps: [keys: string[], after: string][] = [
    [Array.from({ length: 15 }, () => '.'), 'one 0.00 4.00 2.00, two 4.00 4.00 8.50, three 8.00 4.00 14.00'],
    [Array.from({ length: 15 }, () => '<'), 'one 0.00 4.00 2.00, two 4.00 3.50 8.50, three 7.50 4.50 13.50'],
    [['Shift+W'], 'one 0.00 4.00 2.00, three 4.00 4.50 13.50, two 8.50 3.50 8.50'],
    [['Alt+ArrowRight'], 'one 0.00 4.00 2.00, three 4.00 4.50 13.50, two 8.53 3.50 8.50'],
  ];
  for (const [keys, after] of steps) {
    await press(...keys);
    await expect.poll(cuts).toBe(after);
  }
  // One undo for each step, not for each key: four take back 32 presses, so a run of the same key
  // counts as one edit.
  for (const _ of steps) await press('ControlOrMeta+z');
  await expect.poll(first).toBe(before);
});

test('all clips are reached, and chosen together, by keys', async () => {
  const page = app.page();
  const chosen = () =>
    page.locator('[data-clip][aria-selected=true]').evaluateAll((all) => all.map((one) => one.ariaLabel?.[0]));
  await clipOf('one').click();
  await page.keyboard.press('ArrowDown');
  await page.keyboard.press('ArrowDown');
  await expect.poll(chosen).toEqual(['t']);
  // The letter before shows only that a single clip is chosen; this tells which.
  await expect.poll(() => clipOf('three').getAttribute('aria-selected')).toBe('true');
  await page.keyboard.press('Shift+ArrowUp');
  await expect.poll(chosen).toHaveLength(2);
  await page.keyboard.press('ControlOrMeta+a');
  await expect.poll(chosen).toHaveLength(3);
});

test('J, K and L play the film back, stop it and play it on, each press faster', async () => {
  const page = app.page();
  const speed = () => page.getByLabel('Playback speed', { exact: true }).innerText();
  const playing = () => page.getByLabel('Pause', { exact: true }).first().isVisible();
  await clipOf('two').click();
  await page.keyboard.press('l');
  await expect.poll(playing).toBe(true);
  await page.keyboard.press('l');
  await expect.poll(speed).toContain('2');
  await page.keyboard.press('k');
  await expect.poll(playing).toBe(false);
  // Stopping also sets the speed back, so the next start is not at double speed.
  await expect.poll(speed).toContain('1');
});

test('with Alt a clip’s end takes its neighbour’s along, and with the command key as well other pictures come into it', async () => {
  const page = app.page();
  const before = await cuts();
  const { height, width, x, y } = (await clipOf('two').boundingBox())!;
  // Clip two lasts 4 seconds, so a quarter of its width is one second on screen. The box is
  // measured once, which holds because the first drag is undone before the second.
  const second = width / 4;
  const drag = async (from: number, by: number, ...held: string[]) => {
    for (const key of held) await page.keyboard.down(key);
    await page.mouse.move(from, y + height / 2);
    await page.mouse.down();
    // The way is split in two, so the pointer is seen moving with the button down before it
    // reaches its end.
    await page.mouse.move(from + by / 2, y + height / 2);
    await page.mouse.move(from + by, y + height / 2);
    await page.mouse.up();
    // The keys are let go only after the mouse, so they still count at the drop.
    for (const key of held) await page.keyboard.up(key);
  };
  // Grabs the end of two just inside its edge and pulls it back a second: two ends at 7, and three
  // starts there with 5 seconds from 13. The patterns allow for a few hundredths lost to pixels.
  await drag(x + width - 3, -second, 'Alt');
  await expect
    .poll(cuts)
    .toMatch(/two 4\.00 (?:2\.9|3\.0)\d 8\.00, three (?:6\.9|7\.0)\d (?:4\.9|5\.0)\d (?:12\.9|13\.0)\d/);
  await page.keyboard.press('ControlOrMeta+z');
  await expect.poll(cuts).toBe(before);
  // Pulled by its middle, the clip keeps place and length; a second to the right brings in
  // pictures a second earlier, from 8 to 7.
  await drag(x + width / 2, second, 'Alt', 'Control');
  await expect.poll(cuts).toMatch(/two 4\.00 4\.00 (?:6\.9|7\.0)\d/);
  await page.keyboard.press('ControlOrMeta+z');
  await expect.poll(cuts).toBe(before);
});
