/*
 * Pins the exact words people read about a sync: the badge's label and tone for a status, the
 * sentence and retry kind for a failure, and the sentence for a broken limit. Each table row is
 * one case, and small builders fill in the fields that it doesn't care about. A change of wording
 * in the helpers has to be matched here.
 */
import type { ChangeSummary, SyncFailure, SyncStatus } from '@vantora/studio-contracts/sync/syncStatus.ts';
import { expect, test } from 'vitest';
import { limitWords } from './panel/limitWords.ts';
import { syncFailureWords } from './panel/syncFailureWords.ts';
import { syncFaceOf } from './syncFace.ts';

const changes = (count: number): ChangeSummary => ({ count, added: 0, removed: 0 });
/**
 * Without a name the key `createdByName` is left out altogether, not set to undefined.
 */
const sent = (createdBy: string, createdByName?: string) => ({
  ...{ id: 's2', createdBy, createdAt: '2026-03-01T10:00:00Z' },
  ...(createdByName && { createdByName }),
});
/**
 * The total is 1,000 bytes, so 999 is 99.9 percent and must show as 99. The file counts play no
 * part as long as there is a byte total.
 */
const moving = (bytesDone: number) => ({ bytesDone, bytesTotal: 1000, filesDone: 0, filesTotal: 3 });

// A label of undefined stands for no badge at all, and a row without a tone expects `plain`.
test.each<{ why: string; status: SyncStatus; label: string | undefined; tone?: string }>([
  { why: 'where sync is not offered', status: { at: 'hidden' }, label: undefined },
  { why: 'never synced', status: { at: 'not-synced' }, label: 'On this computer' },
  {
    why: 'many edits wait',
    status: { at: 'changes-to-send', changes: changes(1234) },
    label: '1,234 to upload',
  },
  {
    why: 'only times of files changed',
    status: { at: 'changes-to-send', changes: changes(0) },
    label: 'Synced',
  },
  {
    why: 'nearly done is not done',
    status: { at: 'sending', progress: moving(999) },
    label: 'Syncing to the cloud · 99%',
  },
  { why: 'nothing has come yet', status: { at: 'getting', progress: moving(0) }, label: 'Getting · 0%' },
  {
    why: 'somebody sent a version',
    status: { at: 'update-available', latest: sent('ingrid', 'Ingrid Holt') },
    label: 'Get Ingrid Holt’s version',
    tone: 'ink',
  },
  {
    why: 'the person did, on another computer',
    status: { at: 'update-available', latest: sent('ada', 'Ada Holm') },
    label: 'Get the new version',
    tone: 'ink',
  },
  {
    why: 'both changed, though no conflict is saved yet',
    status: { at: 'both-changed', changes: changes(3), latest: sent('ingrid'), conflictSnapshotIds: [] },
    label: 'Choose what to keep',
    tone: 'amber',
  },
  {
    why: 'its workspace is another one',
    status: {
      ...{ at: 'off', reason: 'other-workspace', changes: null },
      ...{ workspace: { id: 'a', name: 'Holm Ferries' }, signedIn: { id: 'b', name: 'Studio' } },
    },
    label: 'Synced to Holm Ferries',
  },
  { why: 'the account cannot sync', status: { at: 'off', reason: 'byok' }, label: 'Sync off' },
])('the badge, $why', ({ label, status, tone = 'plain' }) => {
  // The person looking is always "ada". That is why a version by "ada" reads "Get the new
  // version", while Ingrid's carries her name.
  const face = syncFaceOf(status, 'ada');
  // Where no label is expected, `label && tone` makes the expected tone undefined too, in spite of
  // the default.
  expect([face?.label, face?.tone]).toEqual([label, label && tone]);
});

/**
 * Order matters: the first problem is told in full and the others are only counted.
 */
const capture = (...problems: Extract<SyncFailure, { reason: 'capture' }>['problems']): SyncFailure => ({
  reason: 'capture',
  problems,
});
/**
 * Serves as a further problem behind the first. Given twice, it makes "2 more files have", and
 * once "1 more file has", which covers both plural forms.
 */
const link = { path: 'b.mov', problem: 'symlink' } as const;

test.each<{ why: string; failure: SyncFailure; said: string; retry: string }>([
  {
    why: 'a character that cannot be stored everywhere',
    failure: capture({ path: 'wake?.mov', problem: 'invalid-name', character: '?' }, link, link),
    said: 'wake?.mov has ? in its name, which can’t sync because Windows can’t store it. 2 more files have a problem too. Your work is safe on this computer.',
    retry: 'start',
  },
  {
    why: 'a film without its first page',
    failure: capture({ path: 'index.html', problem: 'no-entrypoint' }, link),
    said: 'This project has no index.html, with which its film begins. 1 more file has a problem too. Your work is safe on this computer.',
    retry: 'start',
  },
  {
    why: 'a path that is too long here',
    failure: capture({ path: 'a/b.mov', problem: 'invalid-name', code: 'local_path_too_long' }),
    said: 'a/b.mov lies so deep in folders that its path is too long for this computer. Your work is safe on this computer.',
    retry: 'check',
  },
  {
    why: 'a service that says no more',
    failure: { reason: 'server', code: null },
    said: 'Zentrik couldn’t answer. Your work is safe on this computer.',
    retry: 'check',
  },
  {
    why: 'a storage that refused',
    failure: { reason: 'upload-failed', code: 'storage_507' },
    said: 'The upload didn’t finish (storage_507). Your work is safe on this computer.',
    retry: 'send',
  },
])('$why is told in a whole sentence', ({ failure, retry, said }) => {
  // The answered `retry` is renamed because the row's expected value already has that name.
  const { file, marked, retry: way, what } = syncFailureWords(failure);
  // The file's name stands apart from the sentence. Joining them gives what is read, and the
  // filter avoids a leading space where there is no file.
  expect([[file, what].filter(Boolean).join(' '), way]).toEqual([said, retry]);
  // The marked parts must add up to the same sentence, since the panel draws them in place of
  // `what`.
  if (marked) expect(marked.before + marked.text + marked.after).toBe(what);
});

test('one file too many is told as a number, not as a size', () => {
  const { amount, lead, rest } = limitWords({ limit: 'file_count', actual: 10_001, maximum: 10_000 });
  // No space goes between amount and rest, just as `TooBig` draws them, so `rest` has to bring its
  // own.
  expect(`${lead} ${amount}${rest}`).toBe('This project has 10,001 files. Sync takes up to 10,000.');
});
