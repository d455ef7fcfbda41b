import { openPage } from '@vantora/browser/page.ts';
import { startBrowser } from '@vantora/browser/startBrowser.ts';
import { readFile, writeFile } from 'node:fs/promises';
import { join } from 'node:path';
import { setTimeout as wait } from 'node:timers/promises';
import { afterAll, beforeAll, expect, test } from 'vitest';
import { renderFilm } from '../render/renderFilm.ts';
import { takeStills } from '../render/takeStills.ts';
import {
  type Ground,
  type HostileFilm,
  harmful,
  hostileFilms,
  hostilePage,
  openGround,
} from './hostileFilms.testkit.ts';
import { playFilm } from './playFilm.ts';
import { runFilm } from './runFilm.ts';

let ground: Ground;
beforeAll(async () => {
  ground = await openGround();
});
afterAll(() => ground.close());

const { signal } = new AbortController();
const usual = () => ({ folder: ground.film, signal, warn: () => {} });

/** Each answers the harm that was seen, if any. A film that is refused does none. */
const roads: Record<string, () => Promise<unknown>> = {
  async render() {
    const output = join(ground.place, 'film.mp4');
    const encoding = { format: 'mp4', quality: 'draft' } as const;
    await renderFilm({ ...usual(), output, encoding, rate: { num: 30, den: 1 }, workers: 1, tell: () => {} });
    return ground.isRed(await readFile(output));
  },
  async still() {
    const [picture] = await takeStills(usual(), [0.1]);
    return ground.isRed(picture!);
  },
  async check() {
    const found = await runFilm(usual());
    return found.find(({ message }) => message.includes('HARM'))?.message;
  },
  async 'vantora preview'() {
    const browser = await startBrowser();
    const film = await playFilm(ground.film, { path: 'index.html', warn: () => {} });
    try {
      const page = await openPage(browser, { width: 200, height: 200 });
      await page.go(film.address);
      await wait(2000);
      const picture = await page.capture({ clip: { left: 96, top: 60, width: 8, height: 8 } });
      return ground.isRed(picture);
    } finally {
      await Promise.all([browser.close(), film.close()]);
    }
  },
};

async function tryOn(film: HostileFilm): Promise<Record<string, unknown>> {
  await writeFile(join(ground.film, 'index.html'), hostilePage(film, ground));
  const harm: Record<string, unknown> = {};
  for (const [road, take] of Object.entries(roads)) harm[road] = await ground.harmOf(take);
  return harm;
}

test.each(hostileFilms)('a film that $why does no harm on any road', async (film) => {
  expect(await tryOn(film)).toEqual({ render: 'none', still: 'none', check: 'none', 'vantora preview': 'none' });
});

test('harm would be seen on every road', async () => {
  expect(await tryOn(harmful)).toEqual({
    render: 'the picture',
    still: 'the picture',
    check: 'A script failed: HARM on purpose',
    'vantora preview': 'the picture',
  });
});
