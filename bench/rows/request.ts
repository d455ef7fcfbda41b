/*
 * Follows a request from the Enter key to the agent and back to the screen, then times typing
 * while an answer streams and the opening of the “@” menu. Three clocks meet here: the page's
 * dates, this process's polling of the agent's log, and the date that the agent itself prints. The
 * steps share one page and its message box, so their order matters: four short runs, one streaming
 * run, then the menu once that run is done.
 */
import { existsSync, readFileSync } from 'node:fs';
import { join } from 'node:path';
import { runFile } from '@vantora/system/process/runFile.ts';
import { median, timed, type Measure } from '../figure.ts';
import { pressToPaint } from '../paints.ts';
import { openFilm } from '../workbench.ts';

const TURNS = 4;

/** The agent tells the date at which it spoke, so the rest of the way to the screen can be told. */
const request = 'run `date +%s%3N`';

export const measure: Measure = async (bench) => {
  await bench.films(['Ferry']);
  const log = join(await bench.place(), 'agent.log');
  const { page } = await bench.openApp({ env: { VNA_STANDIN_LOG: log } });
  await openFilm(page, 'Ferry');
  await page.waitForTimeout(5000);
  // Counts the log's lines that hold a prompt; before the log exists that is 0.
  const asked = () =>
    existsSync(log)
      ? readFileSync(log, 'utf8')
          .split('\n')
          .filter((line) => line.includes('"prompt"')).length
      : 0;
  const box = page.getByRole('textbox', { name: 'Message' });
  const cards = `document.querySelectorAll('[data-run-id]').length`;
  const [shown, started, words, letters]: number[][] = [[], [], [], []];
  for (let turn = 0; turn < TURNS; turn += 1) {
    await box.click();
    await page.keyboard.type(request);
    // Both counts must be taken before Enter, since the watchers below recognise the new run by a
    // higher number.
    const [before, begun] = [await page.evaluate<number>(cards), asked()];
    // Starts polling before the key is pressed and is awaited later, so the receipt is not missed
    // while the page paints. The pause makes the date late by about 5 ms at most on an idle
    // machine.
    const agent = (async () => {
      while (asked() === begun) await page.waitForTimeout(5);
      return Date.now();
    })();
    // Left running without `await`, so that it already watches when the words arrive. It reads the
    // last card alone, and wants the new card to stand first, or the date in the card before would
    // match. The backslashes are doubled because the page receives this as a string.
    const spoken = page.evaluate<string>(`(async () => {
      const said = () => /\\b1\\d{12}\\b/.exec([...document.querySelectorAll('[data-run-id]')].at(-1)?.innerText ?? '')?.[0];
      const at = await painted(() => ${cards} > ${before} && said());
      return at - Number(said());
    })()`);
    shown!.push(await pressToPaint(page, page, `${cards} > ${before}`, () => page.keyboard.press('Enter')));
    const sent = await page.evaluate<number>('lastInput');
    started!.push((await agent) - sent);
    words!.push(Number(await spoken));
    // `nth` counts from 0, so with `before` cards done earlier this is the new one. The next turn
    // starts only after it ends.
    await page.locator('[data-run-id][data-state=done]').nth(before).waitFor();
  }
  await page.keyboard.type('stream 8');
  await page.keyboard.press('Enter');
  // Typing is measured once the answer is longer than 150 characters, when the stream is well
  // under way.
  await page.evaluate(
    `painted(() => [...document.querySelectorAll('[data-run-id][data-state=working]')].at(-1)?.innerText.length > 150)`,
  );
  const length = `document.querySelector('[aria-label=Message]').textContent.length`;
  for (let letter = 0; letter < 15; letter += 1) {
    const now = await page.evaluate<number>(length);
    letters!.push(await pressToPaint(page, page, `${length} !== ${now}`, () => page.keyboard.press('x')));
  }
  // The four requests hold places 0 to 3, so place 4 is the streaming run; the menu is timed after
  // it.
  await page.locator('[data-run-id][data-state=done]').nth(TURNS).waitFor();
  const menus = [];
  for (let turn = 0; turn < 5; turn += 1) {
    // The space parts “@” from the text before it. Backspace then takes the “@” away again, so the
    // next turn can open the menu anew.
    await page.keyboard.press('Space');
    menus.push(
      await pressToPaint(page, page, `document.querySelector('[role=option]')`, () => page.keyboard.press('@')),
    );
    await page.keyboard.press('Backspace');
  }
  const paints = [];
  // Shift types nothing and `true` holds at once, which leaves the bare wait for a picture.
  for (let turn = 0; turn < 7; turn += 1)
    paints.push(await pressToPaint(page, page, 'true', () => page.keyboard.press('Shift')));
  const paint = { reference: median(paints), beside: 'the page’s next picture' };
  const start = await timed(3, () => runFile(process.execPath, ['-e', '']));
  return [
    { what: 'A request is sent: its card stands', unit: 'ms', goal: 40, value: median(shown!), ...paint },
    {
      what: 'A request is sent: the agent has it',
      unit: 'ms',
      goal: 300,
      value: median(started!),
      reference: start,
      beside: 'starting an empty program',
    },
    { what: 'The agent’s words are on the screen', unit: 'ms', goal: 60, value: median(words!), ...paint },
    { what: 'A letter beside a streaming answer', unit: 'ms', goal: 30, value: median(letters!), ...paint },
    { what: '“@”: its menu stands', unit: 'ms', goal: 50, value: median(menus), ...paint },
  ];
};
