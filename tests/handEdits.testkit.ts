import { createIdStamps } from '@vantora/studio-server/preview/stampIds.ts';
import { readFile } from 'node:fs/promises';
import { join } from 'node:path';
import type { Page } from 'playwright-core';
import { vi } from 'vitest';

const until = (isSo: () => Promise<unknown>) => vi.waitUntil(isSo, { timeout: 90_000, interval: 20 });

/** As in a film that was open before. The app would give them as it opens, and load the film anew when it hears of that. */
export const giveEditIds = (project: string) => createIdStamps()(project, (_paths, write) => write());

/** A person's hands on an open film, and what its files and its history say afterwards. */
export async function openFilmByHand(page: Page, project: string, name: RegExp) {
  await page.evaluate('globalThis.__studioAutomation = true');
  await page.getByRole('button', { name }).first().click();
  const read = (file = 'index.html') => readFile(join(project, file), 'utf8');
  const frames = page.locator('[data-film-box] iframe');
  const picture = page.frameLocator('[data-film-box] iframe').last();
  /** An expression that may use `film`, `edits`, `studio()`, `clip(id)` and `chosen()`. */
  const run = <Result>(expression: string) =>
    page.evaluate<Result>(`(async ({ film, studio, ...hooks }) => {
      const { edits } = film, chosen = () => studio().stageSelection;
      const clip = (id) => studio().elements.find(({ domId }) => domId === id);
      return (${expression});
    })(__studioTest)`);

  /** The film shows what it was last asked for. */
  const painted = () => run('film.player.link()?.request("presented")');

  /** Nothing is on its way: no save, and no film that is being loaded behind the shown one. */
  async function rest() {
    await run('film.saves.settle().then(() => new Promise((next) => requestAnimationFrame(() => setTimeout(next))))');
    await until(async () => !(await run('film.picture.isLoading()')) && (await frames.count()) === 1);
    await until(() => run('film.player.store.getState().at === "painted" && studio().timelineReady'));
    await painted();
  }

  async function drag([x, y]: [number, number], [right, down]: [number, number]) {
    await page.mouse.move(x, y);
    await page.mouse.down();
    await page.mouse.move(x + right, y + down, { steps: 4 });
    await page.mouse.up();
  }
  async function middleOf(selector: string): Promise<[number, number]> {
    const { x, y, width, height } = (await page.locator(selector).first().boundingBox())!;
    return [x + width / 2, y + height / 2];
  }
  const pick = (words: string) =>
    page
      .locator('[role^="menuitem"]')
      .filter({ hasText: new RegExp(`^${words}`) })
      .first()
      .click();
  const inspector = page.getByRole('region', { name: 'Inspector' });
  async function inspect() {
    if (!(await inspector.isVisible())) await page.getByRole('button', { name: 'More actions' }).click();
    return inspector;
  }
  const cell = (id: string) => `[data-timeline-focus-id="index.html#${id}"]`;

  await page.locator('[data-clip]').first().waitFor();
  await until(async () => (await read()).includes('data-vna-id'));
  await rest();
  return {
    page,
    picture,
    read,
    run,
    rest,
    painted,
    inspect,
    drag,
    middleOf,
    cell,
    labels: () => run<string[]>('desktop.agent.historySteps(film.path).then((rows) => rows.map(({ label }) => label))'),
    async seek(seconds: number) {
      await run(`new Promise((next) => {
        film.player.on('seeked', ({ time }) => time === ${seconds} && next());
        film.player.seek(${seconds});
      })`);
    },
    /** On the picture. */
    async choose(id: string) {
      await until(() => run(`hooks.selectByDomId('${id}')`));
      await page.locator('[data-stage-selection]').waitFor();
    },
    async clipMenu(id: string, ...items: string[]) {
      await page.locator(cell(id)).click({ button: 'right' });
      for (const item of items) await pick(item);
    },
    /** By the tools over the picture. */
    async pickFont(name: string) {
      await page.locator('[data-stage-tools] [data-text-font]').click();
      await page.getByRole('option', { name, exact: true }).first().click();
    },
    /** Types into a field of the inspector; `first` are the buttons on the way there. */
    async typeInInspector(field: string, text: string, ...first: (string | RegExp)[]) {
      const panel = await inspect();
      for (const name of first) await panel.getByRole('button', { name, exact: true }).first().click();
      await panel.getByRole('textbox', { name: field, exact: true }).first().fill(text);
      await page.keyboard.press('Enter');
    },
    async layerMenu(...items: string[]) {
      await (await inspect()).getByRole('button', { name: 'More', exact: true }).click();
      for (const item of items) await pick(item);
    },
  };
}

export type Hands = Awaited<ReturnType<typeof openFilmByHand>>;
