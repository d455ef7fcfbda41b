/*
 * Checks what callers outside the panel get back from `projectSync` when the service answers with
 * trouble or with no sync at all. Each case sets a status in the store, stubs the desktop bridge
 * with one fixed answer, and then calls `get` or `send`.
 */
import type { Desktop } from '@vantora/studio-contracts/bridge/desktop.ts';
import type { SyncStatus } from '@vantora/studio-contracts/sync/syncStatus.ts';
import { afterEach, expect, test } from 'vitest';
import { projectSync } from './projectSync.ts';
import { changeSync, syncByPath } from './syncStore.ts';

const film = '/films/ferry';
// The store outlives a test, so the film's entry is dropped after each one.
afterEach(() => syncByPath.free!(film));

/** The project as it stands before, and what the service makes of the next press. */
function syncThat(before: SyncStatus, answers: SyncStatus) {
  // Get, send and start all give this same answer.
  const answer = async () => answers;
  const drafts = { keep: async () => undefined };
  globalThis.desktop = { drafts, sync: { get: answer, send: answer, start: answer } } as unknown as Desktop;
  changeSync(film, { status: before });
  return projectSync(film)!;
}
const latest = { id: 's2', createdBy: 'ingrid', createdAt: '2026-03-01T10:00:00Z' };

test.each<{ why: string; status: SyncStatus; sentence: RegExp }>([
  { why: 'the network is away', status: { at: 'offline', changes: null }, sentence: /offline/ },
  {
    why: 'a file is in the way',
    status: { at: 'failed', failure: { reason: 'capture', problems: [{ path: 'a.mp4', problem: 'unreadable' }] } },
    sentence: /^a\.mp4 can’t be read\./,
  },
])('whoever gets a version hears why none came: $why', async ({ sentence, status }) => {
  await expect(syncThat({ at: 'update-available', latest }, status).get()).rejects.toThrow(sentence);
});

test('where the first try shows that a workspace does not sync, whatever needs no sync goes on', async () => {
  // `start` answers `hidden`, not `changes-to-send`, so `syncNow` skips the real send and maps the
  // status to this word.
  expect(await syncThat({ at: 'not-synced' }, { at: 'hidden' }).send()).toBe('not-offered');
});
