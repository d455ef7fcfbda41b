/*
 * Runs the version steps against a local review service, from the order and the upload to what
 * versionState tells the page. Each test gets its own folder, a real one-second film and a newly
 * shared project, while the service and the client are shared by the whole run. The tests change
 * the shared source between calls to stand for a new or outdated export, and steer the service's
 * answers through dev. They then compare what add answers, what the service has on the page and
 * what the local record says.
 */
import { runFfmpeg } from '@vantora/ffmpeg/runFfmpeg.ts';
import type { UploadStep } from '@vantora/studio-contracts/sharing/reviewRecords.ts';
import { mkdir, mkdtemp, rm } from 'node:fs/promises';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { afterAll, beforeAll, beforeEach, expect, test, vi } from 'vitest';
import { openHouse } from '../../../../dev/service/house.ts';
import { createReviewClient } from '../client/reviewClient.ts';
import { shareProject } from '../links/shareProject.ts';
import type { ExportSource, ReadyExport } from './exportSource.ts';
import { readModeration, withModeration } from './moderationRecord.ts';
import { type VersionParts, createVersions } from './versions.ts';
import { versionState } from './versionState.ts';

let house: Awaited<ReturnType<typeof openHouse>>;
let root: string;
let project: string;
let projectId: string;
let source: ExportSource;
/**
 * Shared by the tests and reset before each one, like steps below.
 */
let watched = true;
const steps: (UploadStep | null)[] = [];
/**
 * The access is asked for through a function because house is assigned only in beforeAll, after
 * this line has run.
 */
const client = createReviewClient(async () => house.access());

/**
 * Reading the text waits until the service has answered in full, so the ruling is set before the
 * next step.
 */
const dev = (path: string, body: object) =>
  fetch(house.address + path, { method: 'POST', body: JSON.stringify(body) }).then((answer) => answer.text());
/**
 * The service's own list, not the local record: a version made twice would show here. The project
 * must exist there, or the lookup throws.
 */
const onPage = async () => {
  const all = (await (await fetch(`${house.address}/dev/reviews`)).json()) as {
    project_id: string;
    versions: object[];
  }[];
  return all.find((one) => one.project_id === projectId)!.versions;
};

/**
 * The plain case: no snapshot in the cloud and any address allowed. source is read at each call,
 * so a test can replace it between two adds.
 */
const parts: VersionParts = {
  sourceOf: async () => source,
  snapshotFor: async () => null,
  mayPutTo: () => true,
  isWatched: () => watched,
  onProgress: (_project, step) => void steps.push(step),
  onAdded: vi.fn(),
};
const versions = createVersions(parts);
/**
 * Another createVersions can be passed in. It has its own map of running work but reads the same
 * record in the folder.
 */
const add = (own = versions) => own.add(project, { title: 'Boat', client: withModeration(client, project) });
/**
 * No latestReadyVersionId is given, so versionState takes the last version as the newest, and
 * current depends on the fingerprint alone.
 */
const state = async () =>
  versionState(project, { projectId, moderation: await readModeration(project, projectId) }, { ...parts, versions });

beforeAll(async () => {
  house = await openHouse();
  root = await mkdtemp(join(tmpdir(), 'versions-'));
});
afterAll(async () => {
  await house.close();
  await rm(root, { recursive: true });
});
beforeEach(async ({ task }) => {
  watched = true;
  steps.length = 0;
  // One folder for each test keeps the version and moderation records apart.
  project = join(root, task.id);
  await mkdir(project);
  const file = join(project, 'film.mp4');
  await runFfmpeg(['-f', 'lavfi', '-i', 'testsrc2=s=160x90:r=10:d=1', '-pix_fmt', 'yuv420p', file]);
  // Key '1' is stored with a failure, fingerprint 'f' with the version, and exportedAt 5 comes
  // back as last.exportedAt.
  source = { state: 'ready', key: '1', fingerprint: 'f', ready: { file, exportedAt: 5, fingerprint: 'f' } };
  const share = { title: 'Boat', spaceId: null, audience: 'public' as const, ownerEmail: null };
  ({ project_id: projectId } = await shareProject(project, client, {
    ...{ ...share, composition: null, storyboardOnly: false },
  }));
});

// With the POST lost no video id was stored, so the retry repeats the order under the same
// client_operation_id. With the PUT lost the id is stored, and the retry reads that video instead
// of ordering again.
test.each([
  ['POST', 'the order', '/v1/vantora/review-projects/'],
  ['PUT', 'the film', '/review-films/'],
])('a %s whose answer is lost, for %s, makes no second version', async (method, _what, path) => {
  await dev('/dev/orders', { path, method, how: 'drop' });
  expect(await add()).toContain("Couldn't reach Zentrik");
  expect(await state()).toMatchObject({ failure: expect.any(String), retryable: true, last: null });
  // As after a new start of the app.
  expect(await add(createVersions(parts))).toBeNull();
  expect(await onPage()).toMatchObject([{ status: 'ready' }]);
  expect(await state()).toMatchObject({ failure: null, last: { exportedAt: 5, current: true } });
  expect(steps).toContainEqual(expect.objectContaining({ step: 'uploading' }));
  // The record holds fingerprint 'f' and the page's newest video is that version, so add ends
  // before it orders anything.
  expect(await add()).toBeNull();
  expect(await onPage()).toHaveLength(1);
});

test('a film that is turned down can be looked at again, and a page that takes no more says so', async () => {
  await dev('/dev/rulings', { next: 'reject' });
  const sentence = await add();
  const rejection = { reviewRequest: 'available', lastStrike: false };
  expect(await state()).toMatchObject({ retryable: false, rejection, failure: expect.stringContaining('guidelines') });
  expect(sentence).toContain('guidelines');
  // Two more rulings follow the first, then one add without a ruling. By then the state must be
  // blocked, with lastStrike true, which versionState sets from two strikes on.
  for (let more = 0; more < 2; more++) {
    await dev('/dev/rulings', { next: 'reject' });
    await add();
  }
  await add();
  expect(await state()).toMatchObject({ blocked: true, rejection: { lastStrike: true } });
  // The failure was stored with key '1'. With another key it no longer counts, so the new export
  // starts without it.
  source = { ...source, key: '2' };
  expect(await state()).toMatchObject({ failure: null });
});

test('a film that is held back goes on its page by itself once it may', async () => {
  await dev('/dev/rulings', { next: 'hold' });
  await add();
  expect(await state()).toMatchObject({ held: true, last: null });
  // The video is still being checked, so resumeHeld leaves the record as it is.
  await versions.resumeHeld(project, client);
  expect(await state()).toMatchObject({ held: true });
  const [{ video_id } = { video_id: '' }] = (await onPage()) as { video_id: string }[];
  await dev('/dev/rulings', { video_id, status: 'ready' });
  await versions.resumeHeld(project, client);
  expect(await state()).toMatchObject({ failure: null, last: { current: true } });
});

test('files that are another state than the film stay here, and an export that is too old never leaves', async () => {
  const snapshot = { composition_id: 'other', snapshot_id: 'other' };
  const onAdded = vi.fn();
  // The service refuses this snapshot. As files is not 'required', orderExport sends the order
  // again without it, which is why files is false.
  expect(await add(createVersions({ ...parts, onAdded, snapshotFor: async () => snapshot }))).toBeNull();
  expect(onAdded).toHaveBeenCalledWith(project, { files: false, first: true, fromReview: false });
  source = { ...source, state: 'stale', ready: null };
  expect(await add()).toBe('Export an MP4 of the project as it is now first.');
  // The one version is still the earlier one. A failure that a new export helps is final, so
  // retryable is false.
  expect([await onPage(), await state()]).toMatchObject([[{}], { exportHelps: true, retryable: false }]);
});

test('a film that has to take the project’s files along stays here without them, until it may go alone', async () => {
  const send = (files: 'required' | 'none', own = versions) =>
    own.add(project, { title: 'Boat', client: withModeration(client, project), files });
  expect(await send('required')).toContain('Source changed after preparation.');
  expect([await onPage(), await state()]).toMatchObject([[], { retryable: true, filesMissing: true }]);
  const snapshot = { composition_id: 'other', snapshot_id: 'other' };
  const snapshotFor = vi.fn(async () => snapshot);
  // Here 'required' makes orderExport pass the refusal on instead of sending the film alone.
  expect(await send('required', createVersions({ ...parts, snapshotFor }))).toContain('files changed');
  expect([await onPage(), await state()]).toMatchObject([[], { filesMissing: true }]);
  // The pending order carries a snapshot and this one does not, so send begins a new order
  // although the film is the same.
  expect(await send('none', createVersions({ ...parts, snapshotFor }))).toBeNull();
  // One call in all, from the 'required' try: 'none' never asks for a snapshot.
  expect([await onPage(), snapshotFor.mock.calls]).toMatchObject([[{ status: 'ready' }], [expect.anything()]]);
});

test('an export that took the place of the one the person agreed to stays on the computer', async () => {
  const { ready } = source;
  const send = (film: ReadyExport | null) =>
    versions.add(project, { title: 'Boat', client: withModeration(client, project), film });
  // null says that there was no export when the person was asked, so the one that exists now
  // counts as another.
  expect(await send(null)).toContain('exported again');
  // The same file, but exported at 4 and not at 5: the time alone is enough to turn it away.
  expect(await send({ ...ready!, exportedAt: 4 })).toContain('exported again');
  expect(await onPage()).toEqual([]);
  expect(await send(ready)).toBeNull();
  expect(await onPage()).toHaveLength(1);
});
