/*
 * Drives the share and its updater against a played bridge, and reads what was done, and in which
 * order, from `bridge.house.steps`. Each test gets a fresh bridge, Ada signed in, a share that
 * follows, and an updater. Sync and renderer are handed over as functions that read `view` and
 * `start` when called, so a test can still change both after the setup. Every test presses share
 * first; the first three then run the updater, the others look at the share alone.
 */
import type { ProjectSync, SyncView } from '@vantora/studio-contracts/sync/projectSync.ts';
import { afterEach, beforeEach, expect, test } from 'vitest';
import { createLinkNow } from './createLink.ts';
import { createShare, type Share } from './createShare.ts';
import { createUpdater, type Updater } from './createUpdater.ts';
import { film, page, playBridge, signIn, video } from './share.testkit.ts';

let bridge: ReturnType<typeof playBridge>;
let share: Share;
let stop: () => void;
let updater: Updater;
let view: SyncView | null;
let start: () => Promise<string | undefined>;

/**
 * A timeout runs after the promise callbacks that are already queued, so work that waits on
 * settled promises gets its turn before the test goes on.
 */
const soon = () => new Promise((settle) => setTimeout(settle));

beforeEach(async () => {
  bridge = playBridge();
  signIn('Ada');
  view = null;
  // The usual render: it leaves its name in the steps, puts the video in place, and only then
  // tells of its end, so whoever reacts to the end finds the video there.
  start = async () => {
    bridge.house.steps.push('render');
    bridge.house.last = video();
    bridge.house.endRender({});
    return 'e1';
  };
  share = createShare(film);
  stop = share.follow();
  // With `view` at null there is no sync at all and nothing to send. Otherwise `send` notes itself
  // and answers `synced`.
  const sync = (): ProjectSync | null =>
    view && ({ view, send: async () => (bridge.house.steps.push('send'), 'synced') } as unknown as ProjectSync);
  updater = createUpdater(share, { sync, renderer: () => ({ start }), handOver: () => undefined });
  await soon();
});
// `stop` belongs to the share of the test that has just run; without it that share would go on
// following into the next one.
afterEach(() => stop());

const link = () => createLinkNow(share, 'public');
const behind = { last: { exportedAt: 0, current: false }, source: 'stale', exporting: null, failure: null } as const;

test.each([
  {
    why: 'a first share sends, renders and makes the link, each once',
    sync: { at: 'changes', toSend: 3 } as const,
    steps: ['send', 'render', 'share public'],
  },
  { why: 'what is done already is left out', last: video(), steps: ['share public'] },
  {
    why: 'a synced storyboard is shared without a video',
    storyboard: true,
    steps: ['share public', 'share_storyboard:created'],
  },
  { why: 'a page that is up to date stays as it is', page: page(), steps: [] },
  {
    why: 'a film that has moved on is rendered and added',
    page: page({ version: behind }),
    steps: ['render', 'addVersion'],
  },
  {
    why: 'where both sides have changed, nothing is sent',
    sync: { at: 'both' } as SyncView,
    steps: [],
    ends: 'stopped',
  },
])('$why', async ({ ends = 'done', last = null, page: online = null, steps, storyboard = false, sync = null }) => {
  // The house is filled before the press, because the press is what asks for the state of the
  // page.
  Object.assign(bridge.house, { last, page: online, storyboard });
  view = sync;
  await share.press();
  // Both are started in the same tick, as by a double press. The second has to end as `stopped`
  // and may add no step of its own.
  const pressed = [online ? updater.update() : updater.firstShare(link), updater.update()];
  expect(await Promise.all(pressed)).toEqual([ends, 'stopped']);
  expect(bridge.house.steps).toEqual(steps);
});

test('a render that fails stops there, with its reason; a sign-out ends one that nobody will hear the end of', async () => {
  start = async () => {
    // This render does not push its name, which is why the steps are still empty at the end of the
    // test.
    bridge.house.endRender({ complete: false, error: 'The disk is full.' });
    return 'e1';
  };
  await share.press();
  expect(await updater.firstShare(link)).toBe('stopped');
  expect(updater.store.getState().failed).toEqual({ step: 'render', sentence: 'The disk is full.' });

  // Nothing ever ends `e2`, so the updater would wait for good if the change of account did not
  // release it.
  start = async () => 'e2';
  const waiting = updater.firstShare(link);
  // Lets the updater get as far as waiting for the render before the account changes.
  await soon();
  signIn('Ben');
  expect(await waiting).toBe('stopped');
  // A start that gives no id counts as a failure of the render step too.
  start = async () => undefined;
  await soon();
  expect(await updater.firstShare(link)).toBe('stopped');
  expect(updater.store.getState().failed?.step).toBe('render');
  expect(bridge.house.steps).toEqual([]);
});

test('a question that was answered with no is no failure', async () => {
  bridge.house.last = video();
  bridge.review.share = async () => {
    throw new Error('Nothing was uploaded.');
  };
  await share.press();
  expect(await updater.firstShare(link)).toBe('stopped');
  expect([updater.store.getState().failed, share.now().failure]).toEqual([null, null]);

  // The answer is the very page that was there before, so no version was added, and that too has
  // to stop without a failure.
  const online = (bridge.house.page = page({ version: behind }));
  bridge.review.addVersion = async () => online;
  await share.press();
  expect([await updater.update(), updater.store.getState().failed]).toEqual(['stopped', null]);
});

test('a video that has just been exported can be put on the page at once', async () => {
  bridge.house.page = page({ version: behind });
  await share.press();
  // Nobody presses again after this: the end of the render alone must bring the new status into
  // the share.
  bridge.house.page = page({ version: { ...behind, source: 'ready' } });
  bridge.house.endRender({});
  await soon();
  expect(share.now().status?.version?.source).toBe('ready');
});

test('what was asked for one account does not show for the next', async () => {
  let answer: (status: ReturnType<typeof page>) => void = () => undefined;
  // The test keeps the `settle` of the promise, and so decides when the check is over.
  bridge.review.status = () => new Promise((settle) => (answer = settle));
  const pressed = share.press();
  // Only the first check hangs. Those that come after the sign-in of Ben find no page at once.
  bridge.review.status = async () => null;
  signIn('Ben');
  answer(page());
  await pressed;
  await soon();
  expect(share.now()).toMatchObject({ status: null, running: null, destination: { name: 'Holm Ferries' } });
});

test('a link that was copied during the check, and is another one after it, is told', async () => {
  let answer: (status: ReturnType<typeof page>) => void = () => undefined;
  bridge.review.status = () => new Promise((settle) => (answer = settle));
  const pressed = share.press();
  // The check has to be under way when the link is copied, and is still unanswered then.
  await soon();
  await share.copy('https://holm.example/old');
  answer(page({ takedown: {} }));
  await pressed;
  expect(share.now().copyWarning).toBe('The link you copied no longer opens. Check the link below before sharing it.');
});
