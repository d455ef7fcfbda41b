/*
 * Runs the reader, the opener and the version copier together against a fake client, with a local
 * HTTP server handing out the file contents. `openShare` builds all of that, follows the link and
 * returns once the choice is on view, so each test starts from there. The tables at the end check
 * `explainOpening` by itself, for failures of the service and of the cloud.
 */
import { makeHome } from '@vantora/projects/list/list.testkit.ts';
import { createArchiveOpener } from '@vantora/projects/links/openArchive.ts';
import type { ShareOpening } from '@vantora/studio-contracts/bridge/areas/shareOpen.ts';
import { Refusal } from '@vantora/studio-contracts/refusal.ts';
import { SyncApiError } from '@vantora/sync/api/syncApiError.ts';
import { manifestOf } from '@vantora/sync/manifest.ts';
import { createHash } from 'node:crypto';
import { readFile, readdir } from 'node:fs/promises';
import { createServer } from 'node:http';
import type { AddressInfo } from 'node:net';
import { join } from 'node:path';
import { expect, onTestFinished, test } from 'vitest';
import { ReviewFailed } from '../client/reviewFailed.ts';
import { createVersionCopier } from './copyVersion.ts';
import { explainOpening } from './explainOpening.ts';
import { readShare } from './readShare.ts';
import { createShareOpener } from './shareOpener.ts';

const digestOf = (text: string) => createHash('sha256').update(text).digest('hex');
const link = { token: 'token-one', versionId: null, handoffId: null };
/** Two files have the same content. */
const contents: Record<string, string> = {
  'index.html': 'film',
  'media/one.txt': 'same',
  'media/two.txt': 'same',
  'notes.txt': 'notes',
};

async function openShare({ serve = (text: string) => text } = {}) {
  // Keyed by digest, so the two files with equal content share one entry, as they share one
  // download.
  const blobs = new Map(Object.values(contents).map((text) => [digestOf(text), text]));
  // The path without its slash is the digest. `serve` may change the text on its way out, which is
  // how a test damages a download.
  const server = createServer((asked, answer) => answer.end(serve(blobs.get(asked.url!.slice(1))!)));
  // Port 0 lets the system pick a free port; `addressOf` reads it only when asked, after the
  // server is listening.
  await new Promise<void>((settle) => server.listen(0, '127.0.0.1', settle));
  onTestFinished(() => void server.close());
  const addressOf = (sha256: string) => ({
    sha256,
    url: `http://127.0.0.1:${(server.address() as AddressInfo).port}/${sha256}`,
  });
  // The manifest names two files more than `contents`: a git hook and a `project.json`, both with
  // the text of the notes. The first must not reach the project, and the second must not replace
  // the one the copier writes. `text.length` is the size in bytes here because all the texts are
  // ASCII.
  const files = Object.entries({ ...contents, '.git/hooks/post-checkout': 'notes', 'project.json': 'notes' }).map(
    ([path, text]) => ({ path, sha256: digestOf(text), size: text.length }),
  );
  const client = {
    openSummary: async () => ({
      project: { kind: 'vantora', project_id: 'p1', title: 'Boat', owner_name: 'Ada' },
      version: { id: 'v1', label: 'Version 1' },
      can_get: true,
    }),
    versionFiles: async () => ({ manifest: manifestOf(files).document }),
    fileUrls: async (_token: string, _version: string, _more: string | null, digests: string[]) => ({
      urls: digests.map(addressOf),
    }),
    // Logging fails on purpose in every test, so a copy that succeeds also shows that the log
    // cannot spoil it.
    logCopy: async () => Promise.reject(new Error('offline')),
  };
  const { at, listed, recents, root } = await makeHome();
  const placeForNew = async () => ({ folder: root });
  const recordReceived = async () => {};
  const views: (ShareOpening | null)[] = [];
  const shown: string[] = [];
  const opener = createShareOpener({
    // The cast lets a client through that has only the methods these tests call.
    readSummary: (wanted) => readShare(client as never, wanted),
    copy: createVersionCopier({
      ...{ client, placeForNew, recents, recordReceived },
      openArchive: createArchiveOpener({ placeForNew, recents, recordReceived }),
      workFolder: at('.data/work'),
    }),
    show: async (project) => shown.push(project),
    onChange: (view) => views.push(view),
    onLinked: () => {},
    track: () => {},
  });
  // Waits until the summary is read, so callers find the opening at 'choose'.
  await opener.open(link);
  return { at, listed, opener, recents, root, shown, views };
}

test('a shared version becomes a project of one’s own, with every file', async () => {
  const { listed, opener, recents, root, shown, views } = await openShare();
  const { id } = opener.current()!;
  expect(opener.current()).toMatchObject({ at: 'choose', owner: 'Ada', work: null, copy: { versionId: 'v1' } });
  // Both calls must do nothing: without `cloud` there is no work card, and 'another' is not the
  // version on offer. The views stay at two, loading and choose, and nothing is listed.
  await opener.work(id);
  await opener.copy(id, 'another');
  expect([views.length, await listed()]).toEqual([2, []]);

  await opener.copy(id, 'v1');
  const project = join(root, 'Boat');
  // The project was shown once, the dialog is gone and the project is listed under its title.
  expect([shown, opener.current(), await listed()]).toEqual([[project], null, ['Videos/Vantora/Boat']]);
  for (const [path, text] of Object.entries(contents))
    expect(await readFile(join(project, path), 'utf8'), path).toBe(text);
  expect(await recents.find(project)).toMatchObject({
    sharedCopy: true,
    copiedFrom: { owner: 'Ada', reviewProjectId: 'p1' },
  });
  // Nothing that runs on its own comes along.
  expect((await readdir(project)).toSorted()).toEqual(['index.html', 'media', 'notes.txt', 'project.json']);
  // Parsing proves that this is the copier's own file, because the one in the manifest holds the
  // bare word 'notes', which is not JSON.
  expect(JSON.parse(await readFile(join(project, 'project.json'), 'utf8'))).toMatchObject({ name: 'Boat' });
});

test('what arrives damaged, or is called off, leaves nothing behind', async () => {
  // Upper case keeps the length and changes the content: 'film' and 'FILM' are both four bytes, so
  // comparing sizes would not notice and the hash has to.
  const damaged = await openShare({ serve: (text) => text.toUpperCase() });
  await damaged.opener.copy(damaged.opener.current()!.id, 'v1');
  expect(damaged.opener.current()).toMatchObject({
    at: 'failed',
    offers: 'try_again',
    sentence: expect.stringContaining('broke off'),
  });

  const { at, listed, opener, root, shown } = await openShare();
  const { id } = opener.current()!;
  // Not awaited yet: `copy` runs up to its first wait and has stored its abort controller by the
  // time `dismiss` is called on the next line.
  const copying = opener.copy(id, 'v1');
  opener.dismiss(id);
  await copying;
  // Nothing shown, listed or left in the projects folder. The work folder may be empty or may not
  // exist, and both count as clean.
  expect([shown, await listed(), await readdir(root), await readdir(at('.data/work')).catch(() => [])]).toEqual([
    [],
    [],
    [],
    [],
  ]);
});

// The rows cover the order of the checks: an unknown reason under a known status, a pair that
// beats its status, a cursor reason that beats 404, and 401, which beats the cursor reason.
test.each([
  [426, 'other', 'error'],
  [403, 'unknown', 'not_allowed'],
  [403, 'not_editor', 'not_editor'],
  [404, 'version_not_found', 'version_gone'],
  [404, 'cursor_expired', 'download'],
  [401, 'cursor_expired', 'signed_out'],
  [410, '', 'gone'],
  [0, 'offline', 'offline'],
])('a share that answers %i %s is %s', (status, reason, word) => {
  expect(explainOpening(new ReviewFailed(status, reason), 'read').reason).toBe(word);
});

// Lost access gets the sentence with the owner's name and being offline gets the table's, while
// the last two keep the Refusal's own message.
test.each([
  ['forbidden', 'not_allowed', "Ada's project isn't shared with you for editing any more."],
  ['offline', 'offline', "You're offline."],
  ['signed-out', 'signed_out', 'what the cloud says'],
  ['server', 'error', 'what the cloud says'],
] as const)('work on somebody’s project that ends with %s is %s', (kind, reason, sentence) => {
  // The kind sits on the cause, not on the Refusal, which is where `explainOpening` has to look
  // for it.
  const failure = new Refusal('what the cloud says', { cause: new SyncApiError(kind) });
  expect(explainOpening(failure, 'work', 'Ada')).toMatchObject({ reason, sentence: expect.stringContaining(sentence) });
});
