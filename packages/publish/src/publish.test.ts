/*
 * Runs the publishing code from end to end against a service opened for the tests, with a real
 * film made by ffmpeg. Most tests start a run, wait until the project has none, and then compare
 * three things: the progress told, the ends reported, and the posts the service holds. Faults are
 * ordered from the service beforehand through `/dev/orders`, and a fresh `newRuns()` plays the app
 * after a restart. The last tests take the browser's part in connecting a channel and check which
 * consent addresses are allowed.
 */
import { runFfmpeg } from '@vantora/ffmpeg/runFfmpeg.ts';
import { createReviewClient } from '@vantora/sharing/client/reviewClient.ts';
import type { ExportSource } from '@vantora/sharing/versions/exportSource.ts';
import type { PublishProgress } from '@vantora/studio-contracts/publish/publishRecords.ts';
import { mkdir, mkdtemp, rm } from 'node:fs/promises';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { afterAll, beforeAll, beforeEach, expect, test, vi } from 'vitest';
import { openHouse } from '../../../dev/service/house.ts';
import { createConnecting, createConsentCheck } from './connectPlatform.ts';
import { createPublishClient } from './publishClient.ts';
import { createPublishRuns, type Post } from './publishRuns.ts';
import { createFilmUpload } from './uploadFilm.ts';

let house: Awaited<ReturnType<typeof openHouse>>;
let root: string;
let film: string;
let post: Post;
/**
 * Filled by `onProgress` and `onEnd` of whichever runs a test makes; `beforeEach` empties both, or
 * one test would see the reports of another.
 */
const told: PublishProgress[] = [];
const ends = vi.fn<(platform: string, failure?: unknown) => void>();

const access = async () => house.access();
/**
 * Steers the service itself: which channels are connected, and which requests it is to drop,
 * refuse or delay. The answer is read to its end, so an order is in place before the test goes on.
 */
const dev = (path: string, body: object) =>
  fetch(house.address + path, { method: 'POST', body: JSON.stringify(body) }).then((answer) => answer.text());
const posts = async () => (await (await fetch(`${house.address}/dev/posts`)).json()) as { video_id: string }[];
const client = () => createPublishClient(access)(house.accounts.people[0]!.space.space_id);

/**
 * Each call gives an object with no memory of earlier runs. What a second one still knows must
 * come from outside it.
 */
const newRuns = () =>
  createPublishRuns({
    space: async () => ({ id: house.accounts.people[0]!.space.space_id, client: client() }),
    owner: async () => house.access().owner,
    upload: createFilmUpload({
      review: createReviewClient(access),
      // The export has the same key and fingerprint each time, so each post counts as one of the
      // same film.
      sourceOf: async (): Promise<ExportSource> => ({ state: 'ready', key: '1', fingerprint: 'f', ready: post.film }),
      mayPutTo: () => true,
    }),
    onProgress: (progress) => void told.push(progress),
    onEnd: ends,
    pollMs: 5,
  });
/**
 * Waits for the end of a run, good or bad; the outcome has to be read from `told` or `ends`
 * afterwards.
 */
const ended = (runs: ReturnType<typeof newRuns>) =>
  vi.waitFor(() => expect(runs.current(post.project)).toBeUndefined(), 20_000);
/**
 * Takes the step where there is one, else the stage, and drops repeats that follow each other:
 * uploading, uploading, submitting becomes uploading, submitting. A stage that returns later is
 * kept.
 */
const stages = () => told.map(({ stage, step }) => step ?? stage).filter((one, at, all) => one !== all[at - 1]);

// One service and one film serve all the tests. Posts pile up from test to test, which is why the
// tests count from `before` and not from zero.
beforeAll(async () => {
  house = await openHouse();
  root = await mkdtemp(join(tmpdir(), 'publish-'));
  film = join(root, 'film.mp4');
  // A test picture of one second, 160 by 90, at 10 frames a second: small enough to upload
  // quickly, yet a real video.
  await runFfmpeg(['-f', 'lavfi', '-i', 'testsrc2=s=160x90:r=10:d=1', '-pix_fmt', 'yuv420p', film]);
});
afterAll(async () => {
  await house.close();
  await rm(root, { recursive: true });
});
beforeEach(async ({ task }) => {
  told.length = 0;
  ends.mockClear();
  // Each test has a project folder of its own, so a post left by one is not taken for the last
  // post of another.
  const project = join(root, task.id);
  await mkdir(project);
  await dev('/dev/posts', { connected: [`${house.accounts.people[0]!.id} youtube`] });
  post = {
    ...{ project, projectPath: project, title: 'First boat', platform: 'youtube', owner: house.access().owner },
    form: { title: 'First boat', description: '', tags: [], privacy_status: 'public', made_for_kids: false },
    film: { file: film, exportedAt: 5, fingerprint: 'f' },
  };
});

test('a film goes up once, also for a second post', async () => {
  const before = (await posts()).length;
  for (const _post of [1, 2]) {
    // New runs for each post, so the second can't know of the upload from memory. It still goes
    // straight to `submitting`.
    const runs = newRuns();
    runs.start(post);
    await ended(runs);
  }
  expect(stages()).toEqual([
    ...['preparing', 'uploading', 'submitting', 'posting', 'done'],
    ...['submitting', 'posting', 'done'],
  ]);
  const made = (await posts()).slice(before);
  // Two posts were made, and a set of size one means that both carry the same video.
  expect(new Set(made.map(({ video_id }) => video_id))).toHaveLength(1);
  expect(ends.mock.calls).toEqual([
    ['youtube', undefined],
    ['youtube', undefined],
  ]);
});

// The code differs with the place of the break: a lost upload has surely ordered nothing, while a
// lost order may have reached the service.
test.each([
  { where: 'the upload', path: '/review-films/', method: 'PUT', first: 'offline' },
  { where: 'the order', path: '/v1/social_publish/youtube/jobs', method: 'POST', first: 'submit_unanswered' },
])('a line that goes during $where makes no second post', async ({ first, method, path }) => {
  const before = (await posts()).length;
  await dev('/dev/orders', { path, method, how: 'drop' });
  let runs = newRuns();
  runs.start(post);
  await ended(runs);
  expect(told.at(-1)).toMatchObject({ stage: 'failed', error_code: first });
  // As after a new start of the app.
  runs = newRuns();
  runs.start(post);
  await ended(runs);
  expect(told.at(-1)).toMatchObject({ stage: 'done' });
  // One post in all, counted over both the broken run and the repeated one.
  expect((await posts()).slice(before)).toHaveLength(1);
});

test('an order that was lost is found again by itself; one that never came is no earlier post of the same film', async () => {
  const before = (await posts()).length;
  const orders = '/v1/social_publish/youtube/jobs';
  await dev('/dev/orders', { path: orders, method: 'POST', how: 'drop' });
  let runs = newRuns();
  runs.start(post);
  await ended(runs);
  // Asks for the project's last job, with no `start`; this alone has to make the new runs follow
  // the lost order.
  const look = () => runs.lastJob(post.project, post.project, 'youtube', client());
  runs = newRuns();
  expect(await look()).toMatchObject({ title: 'First boat' });
  await ended(runs);
  expect(told.at(-1)).toMatchObject({ stage: 'done' });
  // A second look after the end must not report that end again, which the count of two below would
  // show.
  await look();
  expect(ends.mock.calls.at(-1)).toEqual(['youtube', undefined]);
  expect(ends, 'the lost answer, and the end').toHaveBeenCalledTimes(2);

  // Here the order is refused, so no post exists, though the error code is the same as for a lost
  // answer. The earlier post of the same film must not be taken for this one.
  await dev('/dev/orders', { path: orders, method: 'POST', how: 'refuse', status: 502 });
  runs.start(post);
  await ended(runs);
  expect(told.at(-1)).toMatchObject({ error_code: 'submit_unanswered' });
  expect((await posts()).slice(before)).toHaveLength(1);
  runs.start(post);
  await ended(runs);
  // The repeated order is a post of its own, so there are now two.
  expect((await posts()).slice(before)).toHaveLength(2);
});

test('a project has one post at a time, and who is signed out meanwhile hears of it', async () => {
  const before = (await posts()).length;
  // The delay holds the upload open for 0.4 seconds, so that the sign-out falls into it.
  await dev('/dev/orders', { path: '/review-films/', method: 'PUT', how: 'delay', seconds: 0.4 });
  const runs = newRuns();
  runs.start(post);
  // The refusal is thrown at once by `start` itself, and the first run goes on undisturbed.
  expect(() => runs.start(post)).toThrow('already_publishing');
  await vi.waitFor(() => expect(stages()).toContain('uploading'), 20_000);
  runs.signedOut();
  await ended(runs);
  expect(told.at(-1)).toMatchObject({ stage: 'failed', error_code: 'login_required' });
  expect(await posts()).toHaveLength(before);
});

test('a line that goes while a post is followed makes no end of it', async () => {
  const before = (await posts()).length;
  // Two questions about the job's state get no answer; the run has to ask on, not report a
  // failure.
  await dev('/dev/orders', { path: '/v1/social_publish/jobs/', method: 'GET', how: 'drop', times: 2 });
  const runs = newRuns();
  runs.start(post);
  await ended(runs);
  expect(told.at(-1)).toMatchObject({ stage: 'done' });
  expect((await posts()).slice(before)).toHaveLength(1);
});

test('what is called off during the upload is not posted; what is ordered goes out', async () => {
  const before = (await posts()).length;
  await dev('/dev/orders', { path: '/review-films/', method: 'PUT', how: 'delay', seconds: 0.4 });
  const runs = newRuns();
  runs.start(post);
  await vi.waitFor(() => expect(stages()).toContain('uploading'), 20_000);
  runs.cancel(post.project);
  await ended(runs);
  expect(told.at(-1)).toMatchObject({ stage: 'failed', error_code: 'cancelled' });
  expect(await posts()).toHaveLength(before);
  // Calling off is told as progress but is not reported as an end, unlike the lost order above.
  expect(ends).not.toHaveBeenCalled();
});

test('a post that was on its way as the app closed is followed again, and its end counted once', async () => {
  const first = newRuns();
  // Slows the answers about the job, so that the post is still being followed when `stopAll`
  // comes.
  await dev('/dev/orders', { path: '/v1/social_publish/jobs/', method: 'GET', how: 'delay', seconds: 0.3 });
  first.start(post);
  await vi.waitFor(() => expect(stages()).toContain('posting'), 20_000);
  first.stopAll();
  await ended(first);
  // Stopping with the app is no end of the post, so nothing is counted until the next runs have
  // seen it through.
  expect(ends).not.toHaveBeenCalled();
  const runs = newRuns();
  expect(await runs.lastJob(post.project, post.project, 'youtube', client())).toMatchObject({ title: 'First boat' });
  await ended(runs);
  // Asked once more after the end; the single call expected below shows that it is not counted
  // twice.
  await runs.lastJob(post.project, post.project, 'youtube', client());
  expect(ends.mock.calls).toEqual([['youtube', undefined]]);
});

test('a channel is connected by way of the browser; who calls it off, or comes from elsewhere, connects nothing', async () => {
  const count = vi.fn();
  // Plays the person in the browser: loads the consent page, finds the link that matches and
  // follows it. In HTML an `&` inside `href` is written `&amp;`, so it is turned back first.
  const visit = (link: RegExp) => async (address: string) => {
    const page = await (await fetch(address)).text();
    await fetch(link.exec(page)![1]!.replaceAll('&amp;', '&'));
  };
  let openExternal: (address: string) => Promise<unknown> = visit(/href="([^"]+error=[^"]+)"/);
  const parts = { client: async () => client(), onBack() {}, count, waitMs: 10_000 };
  const connecting = createConnecting({
    ...parts,
    // Wrapped in a function so that `openExternal` can be exchanged between the steps while
    // `connecting` stays the same.
    openExternal: (address) => openExternal(address),
    mayAskAt: createConsentCheck({ local: true }),
  });
  expect(await connecting.connect('linkedin'), 'refused on the page').toEqual({ connected: false });

  // Cancels at the moment the browser would open, so the wait for its return begins with a signal
  // that is already aborted.
  openExternal = async () => connecting.cancel();
  // The second call joins the first one's attempt, so one cancel answers both.
  const both = Promise.all([connecting.connect('linkedin'), connecting.connect('linkedin')]);
  expect(await connecting.connect('instagram')).toMatchObject({ error_code: 'already_in_progress' });
  expect(await both, 'called off').toEqual([{ connected: false }, { connected: false }]);

  // The same service, but without `local`: its address is refused before the browser is opened.
  const strict = createConnecting({ ...parts, openExternal: vi.fn(), mayAskAt: createConsentCheck({ local: false }) });
  expect(await strict.connect('linkedin')).toMatchObject({ error_code: 'bad_authorize_url' });

  openExternal = visit(/href="([^"]+ticket=[^"]+)"/);
  expect(await connecting.connect('linkedin')).toEqual({ connected: true });
  expect(await client().connection('linkedin')).toMatchObject({ identity: { display_name: 'Holm Ferries' } });
  expect(count, 'only for YouTube').not.toHaveBeenCalled();
});

// The fourth address carries the known host as a user name. The fifth would pass only with
// `local`, and the last is a valid URL that fails on its protocol.
test.each([
  ['https://accounts.google.com/o/oauth2?x=1', true],
  ['http://accounts.google.com/o/oauth2', false],
  ['https://accounts.google.com.example.org/', false],
  ['https://accounts.google.com@example.org/', false],
  ['http://127.0.0.1:80/', false],
  ['javascript:alert(1)', false],
])('%s may ask for YouTube: %s', (address, may) => {
  expect(createConsentCheck({ local: false })('youtube', address)).toBe(may);
});
