/*
 * Drives one real app through a whole podcast session: recordings are refused, taken in, stopped,
 * resumed, nudged, looked at, and finally checked against the reports that were sent. The app, the
 * project, the session folder and the list of reports are shared by all tests, and each test
 * builds on what the ones before it left behind. So they must run together and in this order: the
 * history steps and the report counts at the end add up everything done earlier.
 */
import { handOver } from '@vantora/projects/handedPaths.ts';
import type { PodcastDone, PodcastStatus } from '@vantora/studio-contracts/podcast/podcastStatus.ts';
import { hearReports, type ReportFields } from '@vantora/system/reports/record.ts';
import { cp, readdir, stat } from 'node:fs/promises';
import { join } from 'node:path';
import { afterAll, beforeAll, expect, onTestFinished, test, vi } from 'vitest';
import { talkSession } from '../../../dev/films/talkSession.ts';
import { startInHome, type AppInHome } from '../projects/app.testkit.ts';
import { podcastOf } from './podcastService.ts';

/** On a machine that is busy with other things. */
const soon = { timeout: 120_000 };
let app: AppInHome;
let project: string;
let session: string;
let endReports = () => {};
/**
 * The name is spread in last, so a field of the report that is also called name cannot replace it.
 */
const told: (ReportFields & { name: string })[] = [];

beforeAll(async () => {
  // Listening begins before the app starts, so events from its start are collected too.
  endReports = hearReports((report) => {
    if (report.kind === 'event') told.push({ ...report.fields, name: report.name });
  });
  const talk = await talkSession(); // made by the computer's own FFmpeg: the app gets an old one in these tests
  app = await startInHome({});
  ({ path: project } = await app.call<{ path: string }>('projects.create', 'Talk'));
  session = app.at('Session');
  await cp(talk, session, { recursive: true });
});
afterAll(async () => {
  endReports();
  await app.close();
});

/**
 * A refusal comes back as its text and not as an exception, hence the string in the answer.
 */
const start = (options = {}) => app.call<PodcastStatus | string>('podcast.start', project, session, options);
/**
 * Each small copy with the time it was last written. A copy that is made again gets another time,
 * so equal entries mean an untouched file; before the first copy there is no folder, and the list
 * is empty.
 */
const copies = async () =>
  Promise.all(
    (await readdir(join(project, 'podcast/proxies')).catch(() => [])).map(async (name) => {
      const { mtimeMs } = await stat(join(project, 'podcast/proxies', name));
      return `${name} ${mtimeMs}`;
    }),
  );

test('a session comes in once, is stopped in the middle, and goes on behind what was done', async () => {
  // Nobody has handed over the folder yet, and the project does not know it, so the start is
  // refused.
  expect(await start()).toContain('Choose');
  handOver([session]);
  const first = start();
  // The second start is refused only once the first is registered as a run, so the test waits for
  // that.
  await vi.waitFor(() => expect(podcastOf(app.host).runs.of(project)).toBeDefined(), soon);
  expect(await start()).toBe('Something is running in this project. Wait for it, or stop it first.');
  // One finished copy shows that the work is past its beginning and has something worth keeping
  // when it is stopped.
  await vi.waitFor(async () => expect(await copies()).toHaveLength(1), soon);
  await app.call('podcast.cancel', project);
  expect(await first).toEqual({ state: 'interrupted', folder: session });
  const [made] = await copies();

  const steps = new Set<string>();
  // Looks every 20 ms at the step the run is in. Between steps or runs there is none, which adds
  // an empty string and does no harm to the check below.
  const looks = setInterval(() => steps.add(podcastOf(app.host).runs.of(project)?.progress?.step ?? ''), 20);
  const done = (await start({ resume: true })) as PodcastDone;
  clearInterval(looks);
  // The line-up was kept from the first run, so resuming must not analyze again.
  expect(steps).not.toContain('analyze');
  expect(await copies()).toContain(made);
  expect(done).toMatchObject({ state: 'done', folder: session, mics: 2, micNames: ['Mic 1', 'Mic 2'] });
  expect(done.rows.map(({ camera, placed, seat, wide }) => ({ camera, placed, seat, wide }))).toEqual([
    { camera: 'CAM A', placed: 1, seat: 0, wide: false },
    { camera: 'CAM B', placed: 1, seat: 1, wide: false },
    { camera: 'WIDE', placed: 1, seat: null, wide: true },
  ]);
});

test('a camera is moved by ten seconds at most, and presses that follow each other are one step', async () => {
  // Its words are written down by themselves.
  await vi.waitFor(
    async () => expect(await app.call('podcast.status', project)).toMatchObject({ state: 'done', transcript: true }),
    soon,
  );
  const nudge = (by: unknown) => app.call<PodcastDone | string>('podcast.nudge', project, 'CAM A', by);
  // A string is refused even though it reads as a number: nothing is converted.
  expect(await nudge('1')).toBe('A nudge needs a number of milliseconds.');
  // Only the date stands still; real timers go on, so waiting still works while the presses count
  // as simultaneous.
  vi.useFakeTimers({ toFake: ['Date'] }); // on a busy machine each takes longer than a person between two presses
  onTestFinished(() => void vi.useRealTimers());
  await nudge(6000);
  // The limit is on the sum: 6000 + 5000 = 11000 is refused and not kept, so the next press gives
  // 6000 - 4000 = 2000.
  expect(await nudge(5000)).toBe('That is more than ten seconds; this camera needs a new match.');
  expect(((await nudge(-4000)) as PodcastDone).rows[0]).toMatchObject({ nudgeMs: 2000 });
  const steps = await app.call<{ label: string }[]>('agent.historySteps', project);
  // Two accepted nudges make one step, and the words written before them make none.
  expect(steps.map(({ label }) => label)).toEqual(['Line up the cameras', 'Nudge CAM A']);
});

test('the cameras can be looked at, and what was said proposes what to do', async () => {
  type Stills = { camera: string; still: string; discs?: { seat: number; x: number }[] }[];
  // Faces are looked for behind the pictures: whoever asks again gets them.
  await vi.waitFor(async () => {
    const stills = await app.call<Stills>('podcast.stills', project);
    expect(stills.map(({ camera }) => camera)).toEqual(['CAM A', 'CAM B', 'WIDE']);
    // Places are rounded to quarters of the width, so that a small shift in where a face is found
    // does not matter: 0.27 becomes 0.25.
    expect(stills[2]!.discs?.map(({ seat, x }) => [seat, Math.round(x * 4) / 4])).toEqual([
      [0, 0.25],
      [1, 0.75],
    ]);
  }, soon);
  // No microphone has seat 5, which is an answer of null and not a refusal.
  expect(await app.call('podcast.micSample', project, 5)).toBeNull();
  expect(await app.call('podcast.facts', project)).toMatchObject({
    signals: { cut: { why: '3 cameras, 2 people talking' }, cap: {} },
    captions: null,
  });
  expect(await app.call('podcast.folderFacts', session)).toMatchObject({
    ...{ minutes: 1, recorderFiles: 3 },
    perCamera: [{ name: 'CAM A', files: 1 }, { name: 'CAM B' }, { name: 'WIDE' }],
  });
  expect(await app.call('podcast.folderFacts', join(session, 'RECORDER'))).toBeNull();
});

test('reports tell how it went, and nothing of what it was', async () => {
  const of = (name: string) => told.filter((report) => report.name === `desktop_${name}`);
  await vi.waitFor(() => expect(of('footage_added')).toHaveLength(1), soon);
  expect(of('footage_added')).toEqual([
    expect.objectContaining({ via: 'podcast', files: 6, videos: 3, read: 6, fps: '25' }),
  ]);
  expect(of('podcast_stopped')).toEqual([expect.objectContaining({ what: 'intake' })]);
  // One result for each of the four starts above: not handed over, already running, cancelled,
  // resumed. The second is refused while the first is still at work, so both failures come before
  // the interruption.
  expect(of('podcast_intake_ended').map(({ result }) => result)).toEqual(['failed', 'failed', 'interrupted', 'done']);
  expect(of('podcast_intake_ended').at(-1)).toMatchObject({ length: '1_5m', cameras: 3, speakers: 2, drift_fixed: 3 });
  expect(JSON.stringify(told)).not.toContain('CAM A');
});
