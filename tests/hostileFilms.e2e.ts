/*
 * Puts one hostile film after another on the stage of the running app and compares the harm that
 * was seen with the harm expected. All cases share one app and one project folder, Stranger, whose
 * index.html each case overwrites. A mark in the page tells the new film from the one before; once
 * it is met, the app is also asked for a thumbnail, and both findings go back through
 * ground.harmOf.
 */
import { type Ground, harmful, hostileFilms, hostilePage, openGround } from '@vantora/cli/film/hostileFilms.testkit.ts';
import { writeFile } from 'node:fs/promises';
import { join } from 'node:path';
import { afterAll, beforeAll, expect, test } from 'vitest';
import { openAppInTab, type AppInTab } from './appInTab.testkit.ts';

let app: AppInTab;
let ground: Ground;
beforeAll(async () => {
  app = await openAppInTab(
    {},
    {
      async prepare(projects) {
        ground = await openGround(join(projects, 'Stranger'));
        await writeFile(join(ground.film, 'project.json'), '{"name":"Stranger"}');
        await writeFile(join(ground.film, 'index.html'), hostilePage({ why: '', script: () => '' }, ground));
      },
    },
  );
  const card = app.page().getByRole('main').getByRole('listitem').filter({ hasText: 'Stranger' });
  await card.getByRole('button').first().click();
});
afterAll(async () => {
  await app?.close();
  await ground.close();
});

/** The film on the stage, and a picture that the app takes of it behind the scenes. */
async function showAndCapture(mark: string): Promise<unknown> {
  const page = app.page();
  // Gives the harm noted by the frame that carries the mark, 'nothing' if it noted none, and
  // undefined while no frame has the mark. The poll below needs that difference between harmless
  // and not there yet.
  const shown = async () => {
    for (const frame of page.frames()) {
      // A frame that is just leaving rejects the call; it then counts as one without the mark, and
      // the search goes on.
      const found = await frame
        .evaluate('[document.documentElement.dataset.film, document.documentElement.dataset.harm]')
        .catch(() => []);
      if ((found as string[])[0] === mark) return (found as string[])[1] ?? 'nothing';
    }
    return undefined;
  };
  // One that leaves at once is not met any more; the app says so, until the next film is there.
  const left = page.getByText('This film went to another page').first();
  const timeout = 20_000;
  await left.waitFor({ state: 'detached', timeout }).catch(() => undefined);
  await expect
    .poll(async () => (await shown()) ?? ((await left.isVisible()) || undefined), { timeout })
    .toBeDefined()
    .catch(() => undefined);
  const still = await page.evaluate(async () => {
    const id = new URL(location.href).searchParams.get('project');
    // The time in the address makes each request a new one, so no earlier film's picture can come
    // from a cache.
    const answer = await fetch(`/api/projects/${id}/thumbnail/index.html?t=0.1&format=png&k=${Date.now()}`);
    return answer.ok ? [...new Uint8Array(await answer.arrayBuffer())] : null;
  });
  // The stage is read once more after a second, so that harm noted late still counts.
  await page.waitForTimeout(1000);
  const seen = await shown();
  const isRed = still && (await ground.isRed(Uint8Array.from(still)));
  return [seen !== 'nothing' && seen, isRed].filter(Boolean).join();
}

// The last case must do harm: without it, checks that had gone blind would let all the others
// pass.
test.each([...hostileFilms.map((film) => ({ ...film, harm: 'none' })), { ...harmful, harm: 'on purpose,the picture' }])(
  'a film that $why: in the app it does $harm',
  async ({ harm, ...film }) => {
    const mark = film.why;
    const marked = {
      ...film,
      // The mark is set before the film's own script, so it stands even if that script throws.
      // JSON.stringify keeps quotes in the mark from ending the string.
      script: (around: Ground) =>
        `document.documentElement.dataset.film = ${JSON.stringify(mark)}; ${film.script(around)}`,
    };
    const seen = await ground.harmOf(async () => {
      await writeFile(join(ground.film, 'index.html'), hostilePage(marked as typeof film, ground));
      return showAndCapture(mark);
    });
    expect(seen).toBe(harm);
  },
);
