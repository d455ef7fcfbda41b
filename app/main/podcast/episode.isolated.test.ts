/*
 * Drives the podcast cut through a running app, from lined-up recording to finished page, and
 * checks what a person gets back when they undo. The tests share one app and one project and run
 * in order, so each begins with what the one before has left. `texts` reads the project's pages
 * and records, and comparing two such readings shows whether an undo or a failed cut left a trace.
 */
import { records } from '@vantora/podcast/projectPaths.ts';
import type { EpisodeMade } from '@vantora/studio-contracts/bridge/areas/podcast/cut.ts';
import type { EpisodeRows } from '@vantora/studio-contracts/podcast/episode.ts';
import type { PodcastDone } from '@vantora/studio-contracts/podcast/podcastStatus.ts';
import { mkdir, readdir, rename, readFile, writeFile } from 'node:fs/promises';
import { join } from 'node:path';
import { afterAll, beforeAll, expect, test, vi } from 'vitest';
import type { AppInHome } from '../projects/app.testkit.ts';
import { startWithTalk } from './talk.testkit.ts';

let app: AppInHome;
let project: string;

beforeAll(async () => {
  ({ app, project } = await startWithTalk());
  // The page of all cameras comes with the first look, and stays.
  await vi.waitFor(async () => expect((await status()).lanes).toBeDefined(), 60_000);
}, 120_000);
afterAll(() => app.close());

const make = (settings = {}) => app.call<EpisodeMade>('podcast.episode', project, settings);
const status = () => app.call<PodcastDone>('podcast.status', project);

/** All that a person can lose. */
async function texts(): Promise<Record<string, string>> {
  // `aside.txt` of the last test falls outside this filter, so moving a record there does not show
  // up as a file of its own.
  const names = (await readdir(project, { recursive: true })).filter(
    // What was said is not taken back, and the blends of a cut come when they come.
    (name) => /\.(html|json)$/.test(name) && !/^\.vantora|transcript|words\.json/.test(name),
  );
  // A name that cannot be read as a file, such as a folder whose name ends in .json, counts as "a
  // folder" and does not end the whole reading.
  return Object.fromEntries(
    await Promise.all(
      names
        .toSorted()
        .map(async (name) => [name, await readFile(join(project, name), 'utf8').catch(() => 'a folder')] as const),
    ),
  );
}

test('a session becomes an episode, and the step is taken back byte by byte', async () => {
  // The page with all cameras comes with the first look at them.
  await expect.poll(async () => (await status()).lanes, { timeout: 20_000 }).toBeDefined();
  expect((await status()).episode).toBeUndefined();
  // Read only once the lanes are there: a page that came with them later would look like something
  // the undo had left behind.
  const before = await texts();
  const made = await make();
  expect(made).toMatchObject({ ok: true, summary: 'Episode: 3 ums, 1 false start, 2 pauses out' });
  const { episode, transcript } = await status();
  expect(transcript).toBe(true);
  // The status finds the step by searching the history, while `make` reports the step it wrote;
  // both must name the same one.
  expect(episode?.undo).toBe(made.ok && made.entryId);
  expect(episode).toMatchObject({ style: 'speaker-cuts', edited: false, summary: { ums: 3, restarts: 1 } });
  const page = await readFile(join(project, 'index.html'), 'utf8');
  expect(page).toContain('data-track-kind="captions"');

  expect(await app.call('podcast.undo', project, made.ok ? made.entryId : '', { withPlans: true })).toEqual({
    ok: true,
  });
  expect(await texts()).toEqual(before);
});

test('a page changed by hand is known for it; a speaker gets captions of their own in it', async () => {
  await make({ style: 'quick', fillers: 'mute' });
  const file = join(project, 'index.html');
  // Written straight to the disk, past the app, so the print kept in the episode's record no
  // longer fits the page.
  await writeFile(file, (await readFile(file, 'utf8')).replace('</title>', ', my way</title>'));
  expect((await status()).episode).toMatchObject({ style: 'quick', fillers: 'mute', edited: true });
  const { captionColors } = await app.call<PodcastDone>('podcast.captionColors', project, { 1: 'amber' });
  expect(captionColors).toEqual({ 1: 'amber' });
  const page = await readFile(file, 'utf8');
  // The colors go onto the page as it stands, so the change made by hand must outlive them.
  expect(page).toContain('my way');
  expect(page.match(/data-caption-seats="[^"]*"/g)).toEqual(['data-caption-seats="0"', 'data-caption-seats="1"']);
  // A refusal arrives as its plain sentence, not as a thrown error.
  expect(await app.call('podcast.captionColors', project, { 8: 'amber' })).toBe('There is no speaker 8.');
  const captionPick = { style: 'marker', highlight: '#ff9a86' };
  expect(await app.call('podcast.captionPick', project, captionPick)).toMatchObject({ captionPick });
  expect(await readFile(file, 'utf8')).toContain('data-caption-style="marker"');
  await app.call('agent.stepHistory', project, 'undo');
  expect((await status()).captionPick, 'one press takes it back').toBeUndefined();

  // The shelf of captions gives all the same look, and that stays when the cut is another one.
  const { rows } = JSON.parse(await readFile(join(project, records.episode), 'utf8')) as EpisodeRows;
  // The same sound comes back in many rows, one for each piece that is played, so the set leaves
  // each source once.
  const sounds = new Set(rows.flatMap(({ kind, src }) => (kind === 'audio' ? [src] : [])));
  expect(await app.call('captions.apply', project, 'bold', [...sounds])).toMatchObject({ applied: { title: 'Bold' } });
  expect(await status()).toMatchObject({ captionPick: { style: 'bold' } });
  // A new cut builds a new page. The look is in the camera record, so it must return on every
  // caption there.
  await make({ style: 'calm' });
  expect(new Set((await readFile(file, 'utf8')).match(/data-caption-style="[^"]*"/g))).toEqual(
    new Set(['data-caption-style="bold"']),
  );
});

test('behind a finished episode its cuts are blended and its sound is cleaned, and one undo takes back all', async () => {
  // The calm episode with bold captions from the test before is still there, so the undo has to
  // bring back that one and not an empty project.
  const before = await texts();
  const made = await make({ style: 'calm', fillers: 'cut', noise: 'clean' });
  // Cleaning waits for the blends, so once the noise has settled the blend has too. A failure also
  // ends the wait, and the next check then shows its note instead of a timeout.
  await expect
    .poll(async () => (await status()).noise?.state, { timeout: 200_000, interval: 500 })
    .toMatch(/done|failed/);
  const { blend, episode, noise } = await status();
  expect(noise).toMatchObject({ state: 'done', windows: 2 });
  expect(blend).toMatchObject({ state: 'done', blended: expect.any(Number) as number });
  // Blending and cleaning write the page as well, and that must not count as an edit by hand.
  expect(episode!.edited).toBe(false);
  const joins = await app.call<{ key: string }[]>('podcast.joins', project);
  expect(joins.length).toBeGreaterThan(0);

  expect(await app.call('podcast.undo', project, made.ok ? made.entryId : '')).toEqual({ ok: true });
  expect(await texts()).toEqual(before);
  const now = await status();
  expect([now.blend, now.noise]).toEqual([undefined, undefined]);
}, 240_000);

test('when a file cannot be written, the project stays as it was', async () => {
  // A folder with something in it takes the place of the plan, so no file can be put there. It is
  // not cleared away again, which is why this test has to stay the last.
  const [plan, aside] = [join(project, records.plan), join(project, 'aside.txt')];
  await rename(plan, aside);
  await mkdir(join(plan, 'in the way'), { recursive: true });
  const before = await texts();
  expect(await make({ style: 'calm' })).toMatchObject({ ok: false });
  expect(await texts()).toEqual(before);
});
