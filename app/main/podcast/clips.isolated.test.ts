/*
 * Takes one talk through grading, clips and versions, by calls into a started app. All tests share
 * the app and the project, and each builds on the one before: the first plans clip-1, the second
 * changes its page by hand and adds clip-2 and clip-3, and the third turns the changed clip-1 into
 * a version and renames the project. The second and third therefore cannot run alone or change
 * places.
 */
import { readLanes } from '@vantora/podcast/colour/colourLanes.ts';
import { readEpisode, readRows } from '@vantora/podcast/episode/readEpisode.ts';
import type { PodcastClip } from '@vantora/studio-contracts/podcast/episode.ts';
import type { Graded } from '@vantora/studio-contracts/podcast/grade.ts';
import type { PodcastVersions } from '@vantora/studio-contracts/podcast/versions.ts';
import { readFile, writeFile } from 'node:fs/promises';
import { join } from 'node:path';
import { afterAll, beforeAll, expect, test } from 'vitest';
import type { AppInHome } from '../projects/app.testkit.ts';
import { startWithTalk } from './talk.testkit.ts';

let app: AppInHome;
let project: string;

beforeAll(async () => {
  ({ app, project } = await startWithTalk());
  // Made with the default settings, so that the second test can make another cut by turning two of
  // them off.
  expect(await app.call('podcast.episode', project, {})).toMatchObject({ ok: true });
}, 240_000);
afterAll(() => app.close());

/**
 * Counts a word by its middle: in a clip that starts at 6, a word from 5.8 to 6.4 is in, and one
 * from 5.4 to 6.2 is out. The rows are read at each call, so they belong to the cut of that
 * moment.
 */
const saidIn = async ({ end, start }: PodcastClip) =>
  (await readRows(project))!.words
    .filter((word) => (word.start + word.end) / 2 > start && (word.start + word.end) / 2 < end)
    .map(({ text }) => text)
    .join(' ');

test('the cameras of an episode are brought together in one step, also in its clips', async () => {
  const planned = await app.call<{ clips: PodcastClip[] }>('podcast.planClips', project);
  expect(planned).toMatchObject({ ok: true, planned: false, clips: [{ id: 'clip-1' }] });
  // Whoever tries one look after the other gets both, after one fit.
  const looks = ['warm', 'crisp'].map((look) => app.call<Graded>('podcast.gradeLook', project, look));
  // Both calls are under way before the first is awaited, which is what lets them meet in one fit.
  for (const graded of await Promise.all(looks))
    expect(graded).toMatchObject({ ok: true, cameras: 2, entryId: expect.any(String) as string });
  // Grades must not count as changes by hand, or an agent could no longer restyle a graded
  // episode.
  expect(await readEpisode(project)).toMatchObject({ edited: false });
  for (const page of ['index.html', planned.clips[0]!.file]) {
    const lanes = readLanes(await readFile(join(project, page), 'utf8'));
    // Makes one matcher for each lane, so a single camera left without its grade file fails the
    // test.
    expect(lanes.map(({ lut }) => lut)).toEqual(lanes.map(() => expect.stringMatching(/^podcast\/grade\//) as string));
  }
}, 240_000);

test('a clip that was set by hand keeps its words in another cut, and no id comes twice', async () => {
  const { clip } = await app.call<{ clip: PodcastClip }>('podcast.makeClip', project, { start: 4, end: 16 });
  // Two seconds are taken off the front. The id must stay, and the clip must be pinned from then
  // on.
  const trimmed = await app.call<{ clip: PodcastClip }>('podcast.trimClip', project, clip.id, { start: 6, end: 16 });
  expect(trimmed.clip).toMatchObject({ id: 'clip-2', pinned: true, reason: 'selection' });
  // Kept as words, because the next cut moves the times and only the words can be compared across
  // it.
  const said = await saidIn(trimmed.clip);
  const worked = (await readFile(join(project, 'clips/clip-1.html'), 'utf8')).replace('</body>', '<p>Mine</p></body>');
  // Written straight to the disk, past the app, as an editor would do it.
  await writeFile(join(project, 'clips/clip-1.html'), worked);
  // With silences and fillers left in, the episode runs on another clock than before.
  expect(await app.call('podcast.episode', project, { silence: 'off', fillers: 'off' })).toMatchObject({ ok: true });
  const clips = await app.call<PodcastClip[]>('podcast.clips', project);
  const again = clips.find(({ id }) => id === 'clip-2')!;
  // A start that stayed the same would mean that the clip kept its old times instead of following
  // its words.
  expect(again.start).not.toBe(trimmed.clip.start);
  // Compares the first six words in their order, not the whole text.
  expect(await saidIn(again)).toContain(said.split(' ').slice(0, 6).join(' '));
  expect(await readFile(join(project, 'clips/clip-1.html'), 'utf8')).toContain('Mine');
  // Both earlier clips still exist after the new cut, so the next number has to be 3.
  const next = await app.call<{ clip: PodcastClip }>('podcast.makeClip', project, { start: 20, end: 30 });
  expect(next.clip.id).toBe('clip-3');
  expect(await app.call<string>('podcast.poster', project, 'clip-3')).toMatch(/^data:image\/jpeg;base64,/);
}, 240_000);

test('a clip becomes a version; versions are found again when Main has another name and one of them is gone', async () => {
  const made = await app.call<{ path: string; id: string }>('podcast.clipVersion', project, 'clip-1', {});
  // The sentence added by hand in the test before shows that the version's film is the clip's own
  // page.
  expect(await readFile(join(made.path, 'index.html'), 'utf8')).toContain('Mine');
  const second = await app.call<{ path: string; id: string }>('podcast.newVersion', project, [], { name: 'Short' });
  await app.call('projects.rename', project, 'Harbour talk');
  const harbour = app.at('Videos/Vantora/Harbour talk');
  // Its folder follows the new name later, and the list of projects that.
  await expect
    .poll(() => app.call<PodcastVersions>('podcast.versions', harbour))
    .toMatchObject({ root: harbour, clips: { [made.id]: 'clip-1' }, folders: { v1: harbour } });
  // Removes the version that holds the clip; the next two calls show that the other one can still
  // be reached, and that 'v1' leads back to the renamed project.
  expect(await app.call('podcast.removeVersion', harbour, made.id)).toEqual({ ok: true, path: null });
  expect(await app.call('podcast.switchVersion', harbour, second.id)).toEqual({ ok: true, path: second.path });
  expect(await app.call('podcast.switchVersion', second.path, 'v1')).toEqual({ ok: true, path: harbour });
}, 240_000);
