/*
 * Lets an agent change an open film and checks how the app shows it: what the guide says, that the
 * show leaves no marks behind, and that picture, timeline and file end up with the change. An
 * observer set up in `beforeAll` gathers the guide's words in the page, and the tests wait on that
 * list through `said`. Film and list are shared and keep growing from test to test, so a test that
 * must not be misled by older words notes the length of the list first.
 */
import { readFile } from 'node:fs/promises';
import { join } from 'node:path';
import { afterAll, beforeAll, expect, test } from 'vitest';
import { openAppInTab, type AppInTab } from './appInTab.testkit.ts';
import { openFilmByHand } from './handEdits.testkit.ts';

let app: AppInTab;
let film: Awaited<ReturnType<typeof openFilmByHand>>;
/**
 * A function, since `app` has no value until `beforeAll` has run.
 */
const project = () => join(app.projects, 'launch');
const patient = { timeout: 90_000 };

beforeAll(async () => {
  app = await openAppInTab({ launch: 'launch' });
  film = await openFilmByHand(app.page(), project(), /First boat to Holm/);
  // Whatever Zibbo says, and whether he is to be seen.
  await app.page().evaluate(`{
    const guide = document.querySelector('[data-guide]');
    globalThis.said = [];
    const hear = () => {
      const words = guide.textContent || (guide.hasAttribute('data-out') ? 'out' : 'home');
      if (said.at(-1) !== words) said.push(words);
    };
    new MutationObserver(hear).observe(guide, { attributes: true, childList: true, subtree: true });
  }`);
});
afterAll(() => app.close());

/** The film is the person's for a moment after each touch: what an agent changes then is not shown. */
const afterTheTouch = () => new Promise((later) => setTimeout(later, 1_600));
/**
 * The list is a global of the page, so a reload would lose it together with its observer.
 */
const said = () => app.page().evaluate<string[]>('said');
/**
 * `JSON.stringify` keeps quotes within the words, as in `title "Night boat"`, from ending the
 * string in the code that the page runs.
 */
const ask = (words: string) => film.run(`desktop.agent.run(film.path, ${JSON.stringify(words)}, 'claude', null, {})`);
/** What a show may leave behind: marks in the page, and styles that no film writes itself. */
const leftOvers = async () => [
  await app.page().locator('[data-clip-left], [data-change-frame], [data-acted]').count(),
  await app.page().locator('[data-clip][style*="transform"], [data-clip][style*="opacity"]').count(),
  await film.picture.locator('[style*="important"]').count(),
];

test('what an agent adds, moves, recolours and takes away is shown, and nothing of the show stays', async () => {
  // In the `sed` commands a dot stands where the film has a quote, which keeps them free of quotes
  // that would clash with those around them. `&` puts back what was matched, so the new clip lands
  // right before the music.
  const clip = '<h2 id="new" data-start="11" data-duration="3" data-track-index="5" data-label="New title">New</h2>';
  const changes = [
    `s|<audio id=.music|${clip}&|`,
    '/id=.see-you/s/data-start=.[0-9.]*./data-start="16"/',
    '/id=.every-morning/d',
  ];
  // By a program that the agent runs, as real ones do it.
  await ask(`run \`sed -i ${changes.map((change) => `-e '${change}'`).join(' ')} index.html\``);
  for (const words of [
    'New title comes in at 0:11.0',
    'See you on deck now starts at 0:16.0',
    'Every morning, 6:40 is gone',
  ])
    await expect.poll(said, patient).toContain(words);
  // `home` as the last entry means that the guide has neither words nor `data-out`, so the show is
  // over.
  await expect.poll(async () => (await said()).at(-1), patient).toBe('home');
  const count = (await said()).length;
  await ask('red');
  // Looks only past the noted length. The `home` of the first run would otherwise pass at once;
  // while nothing new has come, `at(-1)` gives undefined and the wait goes on.
  await expect.poll(async () => (await said()).slice(count).at(-1), patient).toBe('home');
  // One for each of the two runs.
  expect((await said()).filter((words) => words === 'On it!')).toHaveLength(2);
  await film.rest();
  expect(await leftOvers()).toEqual([0, 0, 0]);
  await expect
    .poll(() => film.picture.locator('#first-boat').evaluate((one) => getComputedStyle(one).color))
    .toBe('rgb(255, 0, 0)');
});

test('the timeline goes to a new clip that lies out of sight, and back', async () => {
  const scrolled = () =>
    app.page().evaluate<number>('document.querySelector("[data-timeline-scroll-viewport]").scrollLeft');
  const [closer, wider] = ['Come closer', 'Show more of the film'].map((name) =>
    app.page().getByRole('button', { name }),
  );
  // Five steps closer, with the playhead at second 1, are to leave second 17 out of sight. The
  // same five are taken back at the end, so the next test finds the old scale.
  for (let press = 0; press < 5; press += 1) await closer!.click();
  await film.run('film.player.seek(1)');
  const before = await scrolled();
  const clip = '<h2 id="late" data-start="17" data-duration="1" data-track-index="6" data-label="Late title">Late</h2>';
  await afterTheTouch();
  await ask(`run \`sed -i -e 's|<audio id=.music|${clip}&|' index.html\``);
  await expect.poll(said, patient).toContain('Late title comes in at 0:17.0');
  await expect.poll(async () => (await said()).at(-1), patient).toBe('home');
  // Polled, as the timeline may still be on its way back when the guide is home.
  await expect.poll(scrolled).toBe(before);
  for (let press = 0; press < 5; press += 1) await wider!.click();
  await film.rest();
});

test('who presses play has the film as it is now, at once', async () => {
  const count = (await said()).length;
  await afterTheTouch();
  // The observer is in place before the agent is asked, so the guide's going out cannot be missed.
  // It stops itself before it presses play, which therefore happens once, and the call returns
  // only after that.
  await film.run(`new Promise((done) => {
    const guide = document.querySelector('[data-guide]');
    const watch = new MutationObserver(() => {
      if (!guide.hasAttribute('data-out')) return;
      watch.disconnect();
      film.player.play();
      done();
    });
    watch.observe(guide, { attributes: true });
    desktop.agent.run(film.path, 'title "Last boat"', 'claude', null, {});
  })`);
  // Read once and without polling: play has to finish the show by itself, not merely let it run
  // out.
  expect(await leftOvers()).toEqual([0, 0, 0]);
  expect((await said()).slice(count).at(-1)).toBe('home');
  expect(await film.picture.locator('#first-boat').textContent()).toBe('Last boat');
  expect(await readFile(join(project(), 'index.html'), 'utf8')).toContain('>Last boat<');
  // Playback would otherwise run on into the next test.
  await film.run('film.player.pause()');
});

test('words that an agent has typed over stand on the timeline once they were shown', async () => {
  await afterTheTouch();
  await ask('title "Always early"');
  await expect.poll(() => film.run('clip("first-boat").text'), patient).toBe('Always early');
});

test('with reduced motion the film just shows what has changed', async () => {
  const count = (await said()).length;
  await app.page().emulateMedia({ reducedMotion: 'reduce' });
  await ask('title "Night boat"');
  await expect.poll(() => film.picture.locator('#first-boat').textContent(), patient).toBe('Night boat');
  // Has to come before the list is read, or a show that began late would go unnoticed.
  await film.rest();
  expect((await said()).slice(count)).toEqual([]);
});
