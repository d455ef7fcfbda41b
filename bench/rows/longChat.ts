/*
 * Measures the app with long chats: how soon a project's chat stands after a press on its tile,
 * and how soon a typed letter shows while an answer streams in. The logs are written before the
 * app starts, and both projects are opened once untimed, so the switches measure a return to a
 * project rather than its first opening. The plain next picture is measured last and serves as the
 * reference for both.
 */
import { mkdir, writeFile } from 'node:fs/promises';
import { join } from 'node:path';
import { median, type Measure } from '../figure.ts';
import { pressToPaint } from '../paints.ts';
import { openFilm } from '../workbench.ts';

const RUNS = 300;

/** The log of a chat that has gone on for days; the last answer ends in the film's name. */
function logOf(projectPath: string, name: string): string {
  const lines = Array.from({ length: RUNS }, (_, run) => {
    // Runs start ten minutes apart, the first 50 hours ago and the last ten minutes ago. At 38 s
    // each they never overlap.
    const startedAt = Date.now() - (RUNS - run) * 600_000;
    const job = {
      id: crypto.randomUUID(),
      kind: 'run',
      engine: 'claude',
      status: 'done',
      projectPath,
      number: run + 1,
      startedAt,
      endedAt: startedAt + 38_000,
      instruction: 'Bring the music in two beats earlier, and hold the title until the boat clears the sun.',
      changedFiles: ['index.html'],
      message: `The hum now starts at 0:02.6 and **the title** waits for open water.\n\n- one\n- two\n\n${name} ${run + 1}.`,
    };
    return `${JSON.stringify({ type: 'upsert', job })}\n`;
  });
  return lines.join('');
}

export const measure: Measure = async (bench) => {
  const names = ['Ferry', 'Harbour'];
  const projects = await bench.films(names);
  for (const name of names) {
    await mkdir(join(projects, name, '.vantora'), { recursive: true });
    await writeFile(join(projects, name, '.vantora/agent-runs.jsonl'), logOf(join(projects, name), name));
  }
  const { page } = await bench.openApp();
  const last = `[...document.querySelectorAll('[data-run-id]')].at(-1)`;
  const goHome = () => page.getByRole('button', { name: 'Home', exact: true }).click();
  for (const name of names) {
    await openFilm(page, name);
    await page.waitForTimeout(3000);
    await goHome();
  }

  const switches = [];
  // Without the first name, five switches remain, and the two projects take turns.
  for (const name of [...names, ...names, ...names].slice(1)) {
    // The untimed round above ended at home, so only later turns have to go back, and they do so
    // before the clock starts.
    if (switches.length > 0) await goHome();
    const tile = page.getByRole('main').getByRole('listitem').filter({ hasText: name }).getByRole('button').first();
    // The name in the last answer tells this project's chat from the other's, which has just as
    // many runs. For Ferry the text is "Ferry 300."
    const stands = `${last}?.textContent.includes('${name} ${RUNS}.')`;
    switches.push(await pressToPaint(page, page, stands, () => tile.click()));
    await page.waitForTimeout(1500);
  }

  await page.getByRole('textbox', { name: 'Message' }).click();
  await page.keyboard.type('stream 8');
  await page.keyboard.press('Enter');
  // Typing starts only once the newest run is working and has some text. The state is needed
  // because the finished runs carry text too.
  await page.evaluate(`painted(() => ${last}.dataset.state === 'working' && ${last}.textContent.length > 150)`);
  const length = `document.querySelector('[aria-label=Message]').textContent.length`;
  const [letters, paints]: number[][] = [[], []];
  for (let letter = 0; letter < 15; letter += 1) {
    // The length before the press goes into the condition as a number, so any change of the box's
    // text counts as the letter's arrival.
    const now = await page.evaluate<number>(length);
    letters!.push(await pressToPaint(page, page, `${length} !== ${now}`, () => page.keyboard.press('x')));
  }
  // The reference waits for the answer to end, or the streaming would slow it as well.
  await page.evaluate(`painted(() => ${last}.dataset.state === 'done')`);
  for (let turn = 0; turn < 7; turn += 1)
    paints!.push(await pressToPaint(page, page, 'true', () => page.keyboard.press('Shift')));
  const paint = { unit: 'ms', reference: median(paints!), beside: 'the page’s next picture' } as const;
  return [
    { what: `A letter beside a streaming answer and ${RUNS} runs`, goal: 30, value: median(letters!), ...paint },
    { what: `Project switch: its chat of ${RUNS} runs stands`, goal: 1000, value: median(switches), ...paint },
  ];
};
