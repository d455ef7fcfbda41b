/*
 * Runs the publish store against a fake desktop bridge. The tests press, tell progress or change
 * what the bridge answers, then compare the derived screen and the number of publish calls.
 */
import type { PublishProgress, PublishStatus } from '@vantora/studio-contracts/publish/publishRecords.ts';
import { beforeEach, expect, test, vi } from 'vitest';
import { fakeDesktop } from '../composer/desktop.testkit.ts';
import { publishView } from './publishState.ts';
import { usePublish } from './publishStates.ts';
import { editYoutube, openPublish, press, publishState } from './publishStore.ts';

const film = '/Ferry';
const ready: PublishStatus = { enabled: true, connection: { connected: true }, offered: ['youtube'] };
const under = { projectPath: film, platform: 'youtube', stage: 'uploading' } as const;
const status = vi.fn<() => Promise<unknown>>();
const publish = vi.fn<() => Promise<unknown>>();
/**
 * Holds the listener that the store registers, so a test can speak as the main process.
 */
let tell: (progress: PublishProgress) => void;
const view = () => publishView(publishState(film));

// The answers must be set before openPublish, which reads the status at once. The store subscribes
// to progress only on the first opening, so `tell` keeps that listener through the later tests.
beforeEach(async () => {
  usePublish.setState({}, true);
  status.mockReset().mockResolvedValue(ready);
  publish.mockReset().mockResolvedValue(under);
  const onProgress = (hear: typeof tell) => ((tell = hear), () => undefined);
  fakeDesktop({ publish: { status, publish, onProgress, lastForm: async () => null } });
  await openPublish(film, 'Ferry');
  editYoutube(film, { madeForKids: false });
});

test('two presses are one post', async () => {
  // The first press sets `submitting` before it first waits, so the second finds it set and
  // returns.
  await Promise.all([press(film), press(film)]);
  expect([publish.mock.calls.length, view()]).toEqual([1, 'uploading']);
});

test('an earlier post that turns up in time is followed, and none is added', async () => {
  // The run turns up in the status read that a press makes before it posts.
  status.mockResolvedValue({ ...ready, publishing: { ...under, stage: 'posting' } });
  await press(film);
  expect([publish.mock.calls.length, view()]).toEqual([0, 'posting']);
});

test.each([
  { code: 'login_required', answer: 401, shows: 'signed_out' },
  { code: 'offline', answer: 0, shows: 'offline' },
  { code: 'feature_disabled', answer: 403, shows: 'restricted' },
])('a press that fails with $code shows $shows, before and after the question', async ({ answer, code, shows }) => {
  // First the status read fails and nothing is sent; then the read succeeds and publishing itself
  // fails. Both ways must end on the same screen.
  const failure = { error_code: code, status: answer };
  status.mockResolvedValue(failure);
  await press(film);
  expect([publish.mock.calls.length, view()]).toEqual([0, shows]);
  status.mockResolvedValue(ready);
  publish.mockResolvedValue(failure);
  await press(film);
  expect([publish.mock.calls.length, view()]).toEqual([1, shows]);
});

test('who says no is back at the form; what was lost with the line comes back with it', async () => {
  // The status is 0, yet this code is dropped before it can become an error.
  publish.mockResolvedValue({ error_code: 'publish_declined', status: 0 });
  await press(film);
  expect(view()).toBe('form');
  tell({ ...under, runId: '1', stage: 'failed', error_code: 'offline', status: 0 });
  expect(view()).toBe('offline');
  // The store reads the status again and puts the failure away only after that, hence the wait.
  dispatchEvent(new Event('online'));
  await vi.waitFor(() => expect(view()).toBe('form'));
});
