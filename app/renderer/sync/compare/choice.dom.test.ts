/*
 * Checks the ways out of two versions against a mocked desktop bridge that writes down what it was
 * asked. Each test gets a fresh choice made from version s2 and may change `cloud`, the answer to
 * the check, or `taken`, the answer to keeping or taking, before it acts. It then compares the
 * order of `steps`, the stage in the choice's store and what was left in the sync store.
 */
import type { Desktop } from '@vantora/studio-contracts/bridge/desktop.ts';
import type { Settled, SyncStatus } from '@vantora/studio-contracts/sync/syncStatus.ts';
import { afterEach, beforeEach, expect, test, vi } from 'vitest';
import { changeSync, syncByPath, syncOf } from '../syncStore.ts';
import { createChoice, type Choice } from './choice.ts';
import type { ReadyCopies } from './useCompareCopies.ts';

const project = '/films/ferry';
const version = (id: string) => ({
  id,
  createdBy: 'ingrid',
  createdByName: 'Ingrid',
  createdAt: '2026-03-01T10:00:00Z',
});
const changes = { count: 2, added: 0, removed: 0 };
const both = (latest: string): SyncStatus => ({
  ...{ at: 'both-changed', changes, latest: version(latest), conflictSnapshotIds: ['c1'] },
});
const synced: SyncStatus = { at: 'up-to-date', snapshotId: 's3' };
const shown = { project, latest: version('s2'), changes, conflicts: ['c1'] };

/**
 * What the check answers. The mocked actions do not change it, so several choices in one test all
 * find s2 still the latest.
 */
let cloud: SyncStatus;
/**
 * An Error here is thrown by the bridge and not returned.
 */
let taken: Settled | Error;
let steps: unknown[];
let choice: Choice;
/**
 * Writes down the name alone or, where something was asked along with it, the pair of both; the
 * project is left out.
 */
const step = (name: string, answer: () => unknown) => async (_project: string, asked?: unknown) => {
  steps.push(asked === undefined ? name : [name, asked]);
  return answer();
};

beforeEach(() => {
  vi.spyOn(console, 'warn').mockReturnValue();
  [cloud, taken, steps] = [both('s2'), { at: 'done', status: synced }, []];
  // Reads `taken` at the moment of the call, so a test can set it after this setup has run.
  const settled = () => {
    if (taken instanceof Error) throw taken;
    return taken;
  };
  // The check is not written down, so an empty `steps` means that no action followed it.
  const sync = {
    check: async () => cloud,
    keepMine: step('keepMine', settled),
    takeLatest: step('takeLatest', settled),
    saveMineAsCopy: step('saveMineAsCopy', () => ({ at: 'saved', copyPath: '/films/ferry copy', ids: [] })),
  };
  globalThis.desktop = { sync, drafts: { keep: async () => undefined } } as unknown as Desktop;
  choice = createChoice(shown, () => void steps.push('closed'));
});
afterEach(() => {
  // The sync store outlives a test, so the project's entry is freed, or a choice or failure would
  // leak into the next one.
  syncByPath.free!(project);
  vi.restoreAllMocks();
});
const seen = { latest: 's2', conflicts: ['c1'] };

test('each way asks for what it promises, and for the versions that were seen', async () => {
  await choice.keepMine();
  await choice.takeTheirs();
  await choice.saveMine();
  // Keeping one's own closes the page before it asks, taking theirs only after the answer. Saving
  // a copy does not close it, and its second request carries the ids that the copy gave back, here
  // none, in place of c1.
  expect(steps).toEqual([
    ...['closed', ['keepMine', seen]],
    ...[['takeLatest', seen], 'closed'],
    ...[
      ['saveMineAsCopy', ['c1']],
      ['takeLatest', { latest: 's2', conflicts: [] }],
    ],
  ]);
  expect(choice.store.getState().stage).toEqual({ at: 'copied', path: '/films/ferry copy', newer: null });
  expect(syncOf(project)).toMatchObject({ status: synced, choice: { keep: 'copy' }, acting: false });
});

test.each<{ why: string; prepare: () => void; stage: string; said?: string }>([
  { why: 'a newer version has come', prepare: () => void (cloud = both('s3')), stage: 'newer' },
  { why: 'another action is under way', prepare: () => changeSync(project, { acting: true }), stage: 'choosing' },
  {
    why: 'the cloud cannot be asked',
    // Offline is neither a newer version nor something open to choose, so the check ends in a
    // refusal, and the stage goes from working back to choosing.
    prepare: () => void (cloud = { at: 'offline', changes }),
    stage: 'choosing',
    said: "Couldn't confirm these versions. Close Compare and check Sync again. Your work here is unchanged.",
  },
])('nothing is done where $why', async ({ prepare, said, stage }) => {
  prepare();
  await choice.takeTheirs();
  expect([steps, choice.store.getState()]).toMatchObject([[], { stage: { at: stage }, failure: said ?? null }]);
});

test('a combine that nobody was asked for gives the copies back to the page, which does not stay at work', async () => {
  // Each call of `handOver` in order: true before the copies are handed off, then false when the
  // combine ends without having been asked and the page is still there.
  const kept: boolean[] = [];
  const copies = { session: 'one', theirs: { folder: '/copy', snapshot: version('s2') } } as unknown as ReadyCopies;
  Object.assign(desktop.sync, { handOffCompare: async () => undefined, send: async () => synced });
  // The conflicts are read when a choice is made, so a case without any needs a new one.
  choice = createChoice({ ...shown, conflicts: [] }, () => void steps.push('closed'));
  await choice.combine(copies, (isAway) => void kept.push(isAway));
  expect([kept, steps, syncOf(project)]).toMatchObject([[true, false], ['closed'], { combining: null, choice: null }]);
});

test('a version that comes during the choice is told of, and what fails after the page has gone waits in the panel', async () => {
  // The copy is saved before this stop comes, so the stage stays copied and only gains the newer
  // version, s3.
  taken = { at: 'stopped', status: both('s3') };
  await choice.saveMine();
  expect(choice.store.getState().stage).toMatchObject({ at: 'copied', newer: { latest: { id: 's3' } } });

  // The request is done, but its status is a failure, so theirs has not arrived and no choice may
  // be noted. The note from saving the copy is cleared first, or it would hide that.
  taken = { at: 'done', status: { at: 'failed', failure: { reason: 'upload-expired' } } };
  changeSync(project, { choice: null });
  await choice.takeTheirs();
  expect(syncOf(project).choice).toBeNull();

  taken = new Error('The disk is full.');
  // After the stop there is no page to show the sentence, so it goes to the project's entry in the
  // sync store.
  choice.stop();
  await choice.keepMine();
  expect(syncOf(project).failure).toBe('The disk is full.');
});
