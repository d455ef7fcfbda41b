/*
 * Runs the real app and a second computer against a local service, and follows one project through
 * sending, getting a newer version, undo, redo and removal. The tests share the film and its cloud
 * id: the second one needs what the first has sent, so they must run in this order.
 */
import { filesBelow } from '@vantora/projects/list/list.testkit.ts';
import type { HistoryRow } from '@vantora/studio-contracts/history/historyStep.ts';
import type { RecentProject } from '@vantora/studio-contracts/projects/recentProject.ts';
import { openComputer } from '@vantora/sync/engine/engine.testkit.ts';
import { rm, writeFile } from 'node:fs/promises';
import { basename, join } from 'node:path';
import { afterAll, beforeAll, expect, test } from 'vitest';
import { openHouse } from '../../../dev/service/house.ts';
import { type AppInHome, startInHome } from '../projects/app.testkit.ts';
import { studioOf } from '../studio/studioService.ts';

let house: Awaited<ReturnType<typeof openHouse>>;
let app: AppInHome;
/** Another computer of the same person. */
let other: Awaited<ReturnType<typeof openComputer>>;
let film: string;
/**
 * Set by the first test from the cloud's list and used again by the second.
 */
let compositionId: string;

beforeAll(async () => {
  house = await openHouse();
  // Set before the app starts, so that the values are in place whenever it reads them.
  Object.assign(process.env, { VANTORA_SIGNIN_SITE: house.address, VANTORA_TEST_ACCOUNT: 'ada' });
  [app, other] = await Promise.all([startInHome({}), openComputer(house)]);
  film = (await app.call<RecentProject>('projects.create', 'Boat')).path;
  await app.call('projects.open', film);
});
afterAll(async () => {
  // The house closes last, since both computers talk to it.
  await Promise.all([app.close(), other.engine.close()]);
  await house.close();
});

/**
 * Paths are sorted so that the comparison does not depend on the order in which files were
 * written.
 */
const steps = async () =>
  (await app.call<HistoryRow[]>('agent.historySteps', film)).map(({ files, label }) => [
    label,
    files.map(({ path }) => path).toSorted(),
  ]);
const step = (direction: 'undo' | 'redo') => app.call('agent.stepHistory', film, direction);
/**
 * A file that is not there comes out as undefined, which is how the tests see a deletion.
 */
const own = async () => {
  const { 'index.html': page, 'notes.txt': notes, 'new.txt': fresh } = await filesBelow(film);
  return { page, notes, fresh };
};

test('a newer version is one step of the history, which outlives all that is synced', async () => {
  // Written through the histories, so that the change is a step of its own that can be undone
  // later.
  const write = () => writeFile(join(film, 'notes.txt'), 'mine');
  await studioOf(app.host).histories.writeAsPerson(film, 'Write notes', write, () => ['notes.txt']);
  await app.call('sync.start', film);
  expect(await app.call('sync.send', film)).toMatchObject({ at: 'up-to-date' });
  [{ compositionId }] = (await app.call<{ copies: [{ compositionId: string }] }>('sync.cloudCopies')).copies;
  const before = await own();

  const there = await other.engine.cloud.open(compositionId);
  // The other computer changes one file, adds one and then deletes one, so that the single step
  // has to cover all three cases.
  await other.write(basename(there), { 'index.html': '<!doctype html>newer', 'new.txt': 'new' });
  await rm(join(there, 'notes.txt'));
  expect(await other.engine.sendProject(there)).toMatchObject({ at: 'up-to-date' });
  expect(await app.call('sync.get', film)).toMatchObject({ at: 'up-to-date', installed: true });
  const after = { page: '<!doctype html>newer', notes: undefined, fresh: 'new' };
  expect(await own()).toEqual(after);
  const all = [
    ['Write notes', ['notes.txt']],
    ['Get the newest version', ['index.html', 'new.txt', 'notes.txt']],
  ];
  // Sending adds no step: the list holds only the written notes and the newer version that was
  // fetched.
  expect(await steps()).toEqual(all);

  expect(await step('undo')).toMatchObject({ ok: true });
  expect(await own()).toEqual(before);
  // The second undo takes back the notes, which were written before the project was ever sent. So
  // the history reaches past the start of the sync.
  expect(await step('undo')).toMatchObject({ ok: true });
  expect(await own()).toEqual({ ...before, notes: undefined });
  // One redo for each of the two steps, which leads back to the fetched version.
  for (const _step of all) await step('redo');
  expect(await own()).toEqual(after);
  expect(await app.call('sync.check', film)).toMatchObject({ at: 'up-to-date' });
});

test('a project leaves the cloud after a yes, and not before', async () => {
  const titles = async () =>
    (await app.call<{ copies: { title: string }[] }>('sync.cloudCopies')).copies.map(({ title }) => title);
  // Stands for the person's click in the dialog, so each half of the test sets its own answer
  // first.
  app.recording.answer = () => 'Cancel';
  // The refusal comes back as the call's result, so its text is compared and no rejection is
  // expected.
  expect(await app.call('sync.removeFromCloud', compositionId)).toBe('Nothing was removed.');
  expect([await titles(), await app.call('sync.check', film)]).toMatchObject([['Boat'], { at: 'up-to-date' }]);

  app.recording.answer = () => 'Remove for Everyone';
  await app.call('sync.removeFromCloud', compositionId);
  expect([await titles(), await app.call('sync.status', film)]).toEqual([[], { at: 'not-synced' }]);
  // The removal concerns the cloud only; the file fetched earlier still lies in the local folder.
  expect(await own()).toMatchObject({ fresh: 'new' });
});
