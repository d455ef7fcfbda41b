/*
 * Checks how the combining state of a project ends, using the sync store itself and a small fake
 * of the desktop bridge. The first cases ask findCombineEnd about a job and look at the state it
 * leaves; the last test changes the status and expects the state to go once the project is up to
 * date.
 */
import type { Desktop } from '@vantora/studio-contracts/bridge/desktop.ts';
import type { SyncStatus } from '@vantora/studio-contracts/sync/syncStatus.ts';
import { afterEach, expect, test } from 'vitest';
import { changeSync, syncByPath, syncOf } from '../syncStore.ts';
import { findCombineEnd } from './combineEnd.ts';

const film = '/films/ferry';
const combining = { jobId: 'j1', conflicts: ['c1'], latest: 's2' };
// The store outlives a single test, so the film's entry is freed after each one; a combining state
// left behind would otherwise reach the next.
afterEach(() => syncByPath.free!(film));

test.each([
  { why: 'goes on', status: 'running', at: 'working' },
  { why: 'is done', status: 'done', at: 'waiting' },
  { why: 'has failed', status: 'failed', at: undefined },
  { why: 'is not known any more', status: undefined, at: undefined },
])('sync is not held for ever by an agent whose end nobody has heard: one that $why', async ({ at, status }) => {
  // An undefined status gives an empty list: the agent no longer knows the job, and the combining
  // state has to be cleared.
  const jobs = async () => (status ? [{ id: 'j1', status }] : []);
  globalThis.desktop = { agent: { jobs }, drafts: { keep: async () => undefined } } as unknown as Desktop;
  changeSync(film, { combining: { at: 'working', ...combining } });
  await findCombineEnd(film);
  expect(syncOf(film).combining?.at).toBe(at);
});

test('a combined version waits until there is nothing more to send, whichever way that came', () => {
  globalThis.desktop = { drafts: { keep: async () => undefined } } as unknown as Desktop;
  const changes = { count: 1, added: 0, removed: 0 };
  const become = (status: SyncStatus) => (changeSync(film, { status }), syncOf(film).combining?.at);
  changeSync(film, { combining: { at: 'waiting', ...combining } });
  expect(become({ at: 'both-changed', changes, latest: null, conflictSnapshotIds: ['c1'] })).toBe('waiting');
  expect(become({ at: 'up-to-date', snapshotId: 's3' })).toBeUndefined();
});
