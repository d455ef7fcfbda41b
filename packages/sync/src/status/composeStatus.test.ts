/*
 * Checks which status wins when several things are true of a project at once. The cases start from
 * one quiet state in which folder and service agree, and replace just the inputs they name. The
 * helpers above the table build those inputs, and composeStatus is called on the merged result.
 */
import type { SyncStatus } from '@vantora/studio-contracts/sync/syncStatus.ts';
import { expect, test } from 'vitest';
import { manifestOf } from '../manifest.ts';
import type { Capture } from '../records.ts';
import { type RemoteState, type StatusInputs, composeStatus } from './composeStatus.ts';

/**
 * One letter stands for the content: 'a' and 'b' give the same path with different 64-character
 * digests, which counts as one changed file.
 */
const folder = (words: string): Capture => {
  const manifest = manifestOf([{ path: 'index.html', sha256: words.repeat(64), size: 1 }]);
  return {
    at: 'captured',
    manifest,
    settled: { agentTurnOpen: false, projectLocked: false },
    waiting: [],
    leftOut: [],
  };
};
/**
 * An id other than 's1' means that the service has moved on from the base in the quiet state.
 */
const inCloud = (id: string, openConflictIds: string[] = []): RemoteState => ({
  ...{ at: 'known', latest: { id, createdBy: 'ada', createdAt: '' }, openConflictIds },
});
const refused = (kind: 'forbidden' | 'server'): RemoteState => ({
  at: 'refused',
  kind,
  code: null,
  retryAfterMs: null,
});
const broken: Capture = { at: 'problems', problems: [{ path: 'a', problem: 'unreadable' }] };
const sending: SyncStatus = { at: 'sending', progress: { bytesDone: 0, bytesTotal: 1, filesDone: 0, filesTotal: 1 } };

/**
 * The base takes the manifest of folder('a'), the same as the local capture, so the quiet state
 * has no changes to send.
 */
const { document: manifest, sha256: manifestSha256 } = (folder('a') as Capture & { at: 'captured' }).manifest;
const quiet: StatusInputs = {
  ...{ refusal: null, activity: null, placement: null, isBeingSaved: false },
  ...{ local: folder('a'), remote: inCloud('s1') },
  binding: { base: { snapshotId: 's1', manifest, manifestSha256 }, owner: { name: 'Holm', kind: 'team' } },
};

// Several rows pin the order of the checks. With broken files, a 'forbidden' refusal gives 'off'
// because it is returned before the capture's problems, while a 'server' refusal is held back
// until after them.
test.each<{ why: string; given: Partial<StatusInputs>; then: object }>([
  { why: 'nothing has changed', given: {}, then: { at: 'up-to-date', snapshotId: 's1' } },
  {
    why: 'what runs is shown, whatever the files are like',
    given: { activity: sending, local: broken },
    then: sending,
  },
  {
    why: 'a workspace without sync shows nothing of it',
    given: { refusal: 'not-enabled', activity: sending },
    then: { at: 'hidden' },
  },
  {
    why: 'an open conflict is one, also when nothing has changed',
    given: { remote: inCloud('s1', ['c']) },
    then: { at: 'both-changed', latest: null, conflictSnapshotIds: ['c'] },
  },
  {
    why: 'both sides have changed',
    given: { local: folder('b'), remote: inCloud('s2') },
    then: { at: 'both-changed', latest: { id: 's2' } },
  },
  {
    why: 'lost access goes before files that cannot travel',
    given: { local: broken, remote: refused('forbidden') },
    then: { at: 'off', reason: 'no-access', workspace: 'Holm' },
  },
  {
    why: 'which go before a passing failure',
    given: { local: broken, remote: refused('server') },
    then: { at: 'failed', failure: { reason: 'capture' } },
  },
  {
    why: 'offline one still sees what is to be sent',
    given: { local: folder('b'), remote: { at: 'offline' } },
    then: { at: 'offline', changes: { count: 1 } },
  },
])('$why', ({ given, then }) => {
  // The spread is shallow, so a case replaces an input whole. toMatchObject compares the named
  // fields and lets others pass, such as the full change summary.
  expect(composeStatus({ ...quiet, ...given })).toMatchObject(then);
});
