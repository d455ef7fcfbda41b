/*
 * Moves one clip seven times, undoing each move, and times three effects of the same input: the
 * clip's new start in the film's frame, the new start of its tween, and the changed file on disk.
 * Since each undo follows its move, every turn sets out from a film that was put back. The
 * references are taken last, when no more edits are under way: a bare next picture and a bare
 * write of the same text.
 */
import { readFile, rename, writeFile } from 'node:fs/promises';
import { join } from 'node:path';
import { setImmediate as soon } from 'node:timers/promises';
import { median, timed, type Measure } from '../figure.ts';
import { pressToPaint } from '../paints.ts';
import { openFilm } from '../workbench.ts';

const TRIES = 7;

export const measure: Measure = async (bench) => {
  const projects = await bench.films(['Ferry']);
  const { page } = await bench.openApp();
  await openFilm(page, 'Ferry');
  const file = join(projects, 'Ferry/index.html');
  const read = () => readFile(file, 'utf8');
  while (!(await read()).includes('data-vna-id')) await page.waitForTimeout(100);
  const clip = page.getByRole('gridcell', { name: /^First boat/ });
  await clip.click();
  await page.waitForTimeout(3000);
  const frame = page.frames().at(-1)!;

  const startOf = `document.querySelector('#first-boat').dataset.start`;
  // A clip's tweens are moved after the clip itself.
  const tweenStart = `__timelines.film.getTweensOf('#first-boat')[0].startTime()`;
  // Both watchers, on the file and on the tween, are set going before the act and awaited only
  // after it. Started later, they could miss a change that had already happened, and the file
  // watch would then wait for a change that never comes.
  const edit = async (condition: (before: string) => string, act: () => Promise<unknown>) => {
    const [text, before] = [await read(), await frame.evaluate<string>(startOf)];
    const saved = (async () => {
      while ((await read()) === text) await soon();
      return Date.now();
    })();
    const tweenWas = await frame.evaluate<number>(tweenStart);
    // The old start time is written into the expression as a number, so the page compares against
    // a fixed value and needs nothing more from here.
    const followed = frame.evaluate<number>(`painted(() => ${tweenStart} !== ${tweenWas})`);
    const shown = await pressToPaint(page, frame, condition(before), act);
    const pressed = await page.evaluate<number>('lastInput');
    // Both times count from the press, like the one for the picture. They overlap and must not be
    // added up.
    const [whole, written] = [(await followed) - pressed, (await saved) - pressed];
    await page.waitForTimeout(400);
    return { shown, whole, written };
  };

  const moves: Awaited<ReturnType<typeof edit>>[] = [];
  const undos = [];
  for (let turn = 0; turn < TRIES; turn += 1) {
    const { x, y, width, height } = (await clip.boundingBox())!;
    const changed = (before: string) => `${startOf} !== ${JSON.stringify(before)}`;
    await page.mouse.move(x + width / 2, y + height / 2);
    await page.mouse.down();
    // Five steps of 10 px carry the clip 50 px to the right with the button held. Only the release
    // is timed, as the act of the edit below.
    for (let step = 1; step <= 5; step += 1) await page.mouse.move(x + width / 2 + step * 10, y + height / 2);
    moves.push(await edit(changed, () => page.mouse.up()));
    undos.push(await edit(changed, () => page.keyboard.press('Control+z')));
  }

  const text = await read();
  // Writes a temporary file and renames it, so the reference includes the cost of a rename. The
  // target is a name of its own, which leaves the film's file untouched.
  const writing = await timed(TRIES, async () => {
    await writeFile(`${file}.tmp`, text);
    await rename(`${file}.tmp`, `${file}.again`);
  });
  const painting = [];
  for (let turn = 0; turn < TRIES; turn += 1) {
    painting.push(await pressToPaint(page, frame, 'true', () => page.keyboard.press('Shift')));
  }
  const paint = { reference: median(painting), beside: 'the frame’s next picture' };
  const write = { reference: writing, beside: 'writing the file alone' };
  const middle = (edits: typeof moves, what: keyof (typeof moves)[number]) => median(edits.map((one) => one[what]));
  return [
    { what: 'A clip is moved: shown', unit: 'ms', goal: 50, value: middle(moves, 'shown'), ...paint },
    { what: 'A clip is moved: its tweens too', unit: 'ms', goal: 50, value: middle(moves, 'whole'), ...paint },
    { what: 'A clip is moved: saved', unit: 'ms', goal: 100, value: middle(moves, 'written'), ...write },
    { what: 'Undo: shown', unit: 'ms', goal: 50, value: middle(undos, 'shown'), ...paint },
  ];
};
