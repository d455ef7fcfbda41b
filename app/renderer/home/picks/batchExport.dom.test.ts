import { renderHook } from '@testing-library/react';
import { beforeEach, expect, test, vi } from 'vitest';
import type { RecentProject } from '@vantora/studio-contracts/projects/recentProject.ts';
import {
  batchByPath,
  dismissBatch,
  exportPicked,
  stopBatch,
  summary,
  useBatch,
  useBatchFailure,
} from './batchExport.ts';
import { togglePick, usePicks } from './picks.ts';

const order = ['/a', '/b', '/c', '/d'];
let tellEnd: (end: { id: string; complete: boolean; cancelled: boolean; error?: string }) => void;
const renders = {
  exportProject: vi.fn(),
  cancel: vi.fn(),
  batchEnded: vi.fn(),
  current: vi.fn(),
  // Keeps the listener that the batch code registers, so that a test can report the end of a job
  // whenever it likes.
  onEnded: (hear: typeof tellEnd) => {
    tellEnd = hear;
    return () => undefined;
  },
  onLine: () => () => undefined,
};
vi.stubGlobal('desktop', { renders });

beforeEach(() => {
  // The old batch goes first, so that calls made on its account are wiped with the rest. The reset
  // also drops the mocks' answers, hence the default one is set after it.
  dismissBatch();
  vi.resetAllMocks();
  renders.exportProject.mockImplementation(async (path: string) =>
    path === '/c' ? { path, error: 'There is no video yet.' } : { path, jobId: `job${path}` },
  );
  usePicks.setState({ picked: [], anchor: null });
  // The first toggle sets the anchor and the second extends from it, which picks /b, /c and /d
  // although they were clicked from the end.
  togglePick('/d', order, false);
  togglePick('/b', order, true);
});

// /c gets an error in place of a job and counts as failed at once. After /b has ended the sum is 1
// done and 1 failed of 3, so the batch is still open until /d ends. The end is reported once, as 2
// done and 1 failed.
test('what is picked is exported as it is listed; one that cannot start holds up no other', async () => {
  await exportPicked(order, 'Videos');
  expect(renders.exportProject.mock.calls.map(([path]) => path)).toEqual(['/b', '/c', '/d']);
  expect(usePicks.getState().picked).toEqual([]);
  tellEnd({ id: 'job/b', complete: true, cancelled: false });
  expect(summary(useBatch.getState().batch!)).toEqual({
    done: 1,
    total: 3,
    failed: 1,
    reasons: ['There is no video yet.'],
    lastDone: '/b',
    hasEnded: false,
  });
  tellEnd({ id: 'job/d', complete: true, cancelled: false });
  expect(summary(useBatch.getState().batch!)).toMatchObject({ done: 2, lastDone: '/d', hasEnded: true });
  expect(renders.batchEnded.mock.calls).toEqual([[2, 1]]);
});

// /c has failed from the start, yet nothing is told while /d still runs. After the move the reason
// is found under the new path and no longer under /d.
test('once a batch has ended, a project whose film was not made tells why, also after its folder has moved', async () => {
  await exportPicked(order, undefined);
  const told = () => ['/b', '/c', '/d', '/moved'].map((path) => renderHook(() => useBatchFailure(path)).result.current);
  tellEnd({ id: 'job/b', complete: true, cancelled: false });
  expect(told()).toEqual([undefined, undefined, undefined, undefined]);
  tellEnd({ id: 'job/d', complete: false, cancelled: false, error: 'The disk is full.' });
  batchByPath.move('/d', { path: '/moved' } as RecentProject);
  expect(told()).toEqual([undefined, 'There is no video yet.', undefined, 'The disk is full.']);
  expect(summary(useBatch.getState().batch!).reasons).toEqual(['There is no video yet.', 'The disk is full.']);
});

// The second start is held open while the batch is stopped. Its job has no id to cancel yet, so it
// is cancelled when the id arrives, and /d is not started at all.
test('stopping ends every export of the batch that has not ended, also the one that is just being started', async () => {
  let answer: (job: object) => void = () => undefined;
  renders.exportProject.mockImplementationOnce(async (path: string) => ({ path, jobId: 'first' }));
  renders.exportProject.mockReturnValueOnce(new Promise((settle) => (answer = settle)));
  const started = exportPicked(order, undefined);
  // Waits until the second start is pending; stopping sooner would test a different moment.
  await vi.waitFor(() => expect(renders.exportProject).toHaveBeenCalledTimes(2));
  await stopBatch();
  answer({ path: '/c', jobId: 'late' });
  await started;
  expect(renders.cancel.mock.calls).toEqual([
    ['/b', 'first'],
    ['/c', 'late'],
  ]);
  expect(renders.exportProject).toHaveBeenCalledTimes(2);
});

// Dismisses in the middle of the first start. The job that comes back must neither bring the batch
// back nor let the next film start.
test('a dismissed batch starts nothing more and leaves no trace', async () => {
  renders.exportProject.mockImplementationOnce(async (path: string) => {
    dismissBatch();
    return { path, jobId: 'first' };
  });
  await exportPicked(order, undefined);
  expect(renders.exportProject).toHaveBeenCalledTimes(1);
  expect(useBatch.getState().batch).toBeNull();
});

// /2 is rendered on the computer and takes no room, so /1, /3 and /4 fill the three places and /5
// and /6 wait. The end of /1 lets /5 in; stopping then keeps /6 from starting.
test('films for the cloud wait until it has room; those that it does not take need none', async () => {
  usePicks.setState({ picked: ['/1', '/2', '/3', '/4', '/5', '/6'], anchor: null });
  renders.exportProject.mockImplementation(async (path: string) => {
    return { path, jobId: path, ...(path === '/2' && { onMac: 'size' }) };
  });
  const started = exportPicked(['/1', '/2', '/3', '/4', '/5', '/6'], undefined, 'cloud');
  await vi.waitFor(() => expect(useBatch.getState().batch!.waiting).toEqual(['/5', '/6']));
  tellEnd({ id: '/1', complete: true, cancelled: false });
  await vi.waitFor(() => expect(useBatch.getState().batch!.waiting).toEqual(['/6']));
  await stopBatch();
  await started;
  expect(renders.exportProject.mock.calls.map(([path]) => path)).toEqual(['/1', '/2', '/3', '/4', '/5']);
});
