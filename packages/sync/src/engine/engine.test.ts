/*
 * Runs the sync engine against a development service, and looks both at the statuses it tells and
 * at what the service then holds. One service and one computer are shared by the tests, so each
 * works on a project with a title of its own and finds its composition by title or id. The first
 * test expects its composition to be the only one in the cloud, so it has to stay ahead of the
 * others that send. Tests about two sides open a second computer and close it themselves.
 */
import { contentHash } from '@vantora/system/files/contentVersion.ts';
import { writeJson } from '@vantora/system/files/jsonFile.ts';
import { filesBelow } from '@vantora/projects/list/list.testkit.ts';
import { readLines } from '@vantora/system/process/readLines.ts';
import { startChild } from '@vantora/system/process/startChild.ts';
import { randomBytes, randomInt } from 'node:crypto';
import { existsSync } from 'node:fs';
import { rm } from 'node:fs/promises';
import { join } from 'node:path';
import { fileURLToPath } from 'node:url';
import { build } from 'rolldown';
import { afterAll, beforeAll, expect, test } from 'vitest';
import { openHouse } from '../../../../dev/service/house.ts';
import { createSyncBindingStore } from '../bindings/bindingStore.ts';
import { journalOf } from '../installs/installSnapshotFiles.ts';
import { lookInCloud, openComputer } from './engine.testkit.ts';

let house: Awaited<ReturnType<typeof openHouse>>;
let here: Awaited<ReturnType<typeof openComputer>>;
/** Projects that an agent works in. */
const busy = new Set<string>();
beforeAll(async () => {
  house = await openHouse();
  // The set is read at each call, so a test can make an agent come and go after the engine has
  // been opened.
  here = await openComputer(house, { isAgentAt: (project) => busy.has(project) });
});
afterAll(async () => {
  // The engine closes while the service can still answer it.
  await here.engine.close();
  await house.close();
});

const page = (words: string) => `<!doctype html><html><body>${words}</body></html>`;
const sourceOf = (name: string) => fileURLToPath(new URL(name, import.meta.url));

test('a project is synced once however often it is asked for, and its changes follow', async () => {
  const { engine, write } = here;
  const project = await write('Harbour', { 'index.html': page('one'), 'assets/a.txt': 'one' });
  expect(await engine.status(project)).toEqual({ at: 'not-synced' });
  const { owner, zentrikApi } = house.access();
  // The same three parts that the engine puts into its key, so the journal written below lies
  // where the engine looks for it.
  const key = { backend: zentrikApi, account: owner!, projectPath: project };
  const leftBefore = journalOf({ key, syncFolder: join(here.data, 'composition-sync') });
  await writeJson(leftBefore, {});
  const started = { at: 'changes-to-send', changes: { count: 2, added: 2, removed: 0 } };
  // Two starts at the same moment have to share one result. Both files count as added, because
  // nothing has been sent yet.
  expect(await Promise.all([engine.start(project), engine.start(project)])).toEqual([started, started]);
  expect(existsSync(leftBefore)).toBe(false);
  expect(await engine.sendProject(project)).toMatchObject({ at: 'up-to-date' });

  await write('Harbour', { 'index.html': page('two') });
  // Only the page was written again. The text file under assets is as it was sent, so the count is
  // 1 and not 2.
  expect(await engine.status(project)).toMatchObject({ at: 'changes-to-send', changes: { count: 1 } });
  expect(await engine.sendProject(project)).toMatchObject({ at: 'up-to-date' });
  expect(await engine.rename(project, 'The harbour')).toBe(true);
  const { compositions } = await lookInCloud(house);
  // Two sends make two versions of one composition, and the new title replaces the old one without
  // a version of its own.
  expect(compositions.map(({ snapshots, title }) => [title, snapshots.length])).toEqual([['The harbour', 2]]);
  expect(await engine.stop(project)).toEqual({ at: 'not-synced' });
});

test(
  'a send that is killed at any moment ends with the next one: one version, and nothing sent twice',
  { timeout: 400_000 },
  async () => {
    const { data, engine, write } = here;
    // Random bytes give each clip a content of its own, so a hash that appears twice in the store
    // points to a second upload and not to two equal files.
    const clips = Object.fromEntries(Array.from({ length: 6 }, (_, at) => [`media/${at}.mp4`, randomBytes(2 ** 20)]));
    const project = await write('Killed', {
      'index.html': page('one'),
      'media/long.mp4': randomBytes(66 * 2 ** 20),
      ...clips,
    });
    await engine.start(project);

    const programs = join(data, 'programs');
    // The send runs in a plain Node process, which needs built files. The workers are built beside
    // it under names of their own, each as a single file.
    for (const [name, source] of [
      ['send', 'sendAtWork.testkit.ts'],
      ['capture.worker', '../capture/capture.worker.ts'],
      ['partDigests.worker', '../transfers/partDigests.worker.ts'],
    ] as const) {
      const output = { file: join(programs, `${name}.mjs`), codeSplitting: false };
      await build({ input: sourceOf(source), platform: 'node', logLevel: 'warn', output });
    }
    // The store already holds what earlier tests have sent. Slicing from this length leaves only
    // the pieces that this test has added.
    const before = (await lookInCloud(house)).stored.length;
    /** Killed a moment after it has told this. */
    async function send(killedAt?: string): Promise<string> {
      const access = JSON.stringify(house.access());
      const child = startChild(process.execPath, [
        join(programs, 'send.mjs'),
        join(data, 'composition-sync'),
        project,
        access,
      ]);
      let last = '';
      let killer: NodeJS.Timeout | undefined;
      readLines(child.stdout, (line) => {
        last = line;
        // The first matching line sets the timer and later ones leave it alone. The delay of 0 to
        // 199 ms lets the kill fall at a different point within the same phase.
        if (line === killedAt) killer ??= setTimeout(() => process.kill(child.pid()!, 'SIGKILL'), randomInt(200));
      });
      await child.ended;
      // A process that ended by itself may leave its timer pending, which would then signal an id
      // that is no longer this child's.
      clearTimeout(killer);
      return last;
    }
    // Each run starts from what the killed ones before it have left in the same sync folder. The
    // second kill while sending hits a run that has an interrupted send behind it.
    for (const moment of ['preparing', 'sending', 'sending', 'finishing']) await send(moment);
    expect(await send()).toMatch('up-to-date');
    const { compositions, stored } = await lookInCloud(house);
    // Five processes have worked on this send, and still only one version may exist.
    expect(compositions.find(({ title }) => title === 'Killed')!.snapshots).toHaveLength(1);
    const pieces = stored.slice(before).map(({ sha256 }) => sha256);
    // Equal sizes mean no hash came twice: a, b, a would be three pieces but a set of two.
    expect(pieces.length).toBe(new Set(pieces).size);
  },
);

test('two computers change the same page: both versions are in the cloud, until the person has chosen', async () => {
  const [one, two] = [here, await openComputer(house)];
  const first = await one.write('Shared', { 'index.html': page('start') });
  await one.engine.start(first);
  await one.engine.sendProject(first);
  const second = await two.write('Shared', { 'index.html': page('start') });
  // Stands in for opening the project on the second computer: the binding is copied with only the
  // path changed. This has to come before the first computer sends again, so that both sides begin
  // from the same version.
  const binding = (await one.engine.binding(first))!;
  await createSyncBindingStore(join(two.data, 'composition-sync')).write({ ...binding, projectPath: second });

  await one.write('Shared', { 'index.html': page('of one') });
  await one.engine.sendProject(first);
  expect(await two.engine.check(second)).toMatchObject({ at: 'update-available', latest: { createdBy: 'ada' } });
  // Written only after the check has seen the update, so the second computer now has a change of
  // its own on an outdated base.
  await two.write('Shared', { 'index.html': page('of two') });
  const both = await two.engine.sendProject(second);
  const { snapshots } = (await lookInCloud(house)).compositions.find(({ title }) => title === 'Shared')!;
  // The newest version comes first. The one from the second computer is stored too, but as a
  // conflict, and the latest is still that of the first computer.
  const [ofTwo, ofOne] = snapshots;
  expect(both).toMatchObject({ at: 'both-changed', latest: { id: ofOne!.id }, conflictSnapshotIds: [ofTwo!.id] });

  // The choice names the conflict it settles and the latest version it was made against.
  const options = { resolvesConflictSnapshotIds: [ofTwo!.id], expectedLatestSnapshotId: ofOne!.id };
  expect(await two.engine.sendProject(second, options)).toMatchObject({ at: 'up-to-date' });
  // Settling the conflict has made a new version, so the first computer is now the one behind.
  expect(await one.engine.check(first)).toMatchObject({ at: 'update-available' });
  await two.engine.close();
});

test('a newer version comes into the folder, and nothing that was written here meanwhile is lost', async () => {
  const steps: string[][] = [];
  const received: string[] = [];
  const two = await openComputer(house, {
    async asOneStep(_project, paths, work) {
      steps.push(paths);
      await work();
    },
    noteReceived: async (_project, paths) => void received.push(...paths),
  });
  const first = await here.write('Got', { 'index.html': page('start'), 'old.txt': 'old', 'mine.txt': 'start' });
  await here.engine.start(first);
  await here.engine.sendProject(first);
  const start = { 'index.html': page('start'), 'old.txt': 'old', 'mine.txt': 'start' };
  const second = await two.write('Got', start);
  // Taken before the next send, so the second computer starts from the version with all three
  // files.
  const binding = (await here.engine.binding(first))!;
  await createSyncBindingStore(join(two.data, 'composition-sync')).write({ ...binding, projectPath: second });

  await here.write('Got', { 'index.html': page('new'), 'media/new.txt': 'new' });
  await rm(join(first, 'old.txt'));
  await here.engine.sendProject(first);
  // Each file now stands for one case: the page changed in the cloud, old.txt was removed there,
  // media/new.txt was added there, and mine.txt changed only here.
  await two.write('Got', { 'mine.txt': 'written here' });
  // What came from the cloud no longer counts as a change. The 1 that is left is mine.txt.
  expect(await two.engine.getProject(second)).toEqual({
    ...{ at: 'changes-to-send', changes: { count: 1, added: 0, removed: 0 }, installed: true },
  });
  expect(await filesBelow(second)).toEqual({
    ...{ 'index.html': page('new'), media: 'folder', 'media/new.txt': 'new', 'mine.txt': 'written here' },
  });
  // It is the person's own work, from another computer.
  expect([steps.map((paths) => paths.toSorted()), received]).toEqual([
    [['index.html', 'media/new.txt', 'old.txt']],
    [],
  ]);

  // This time both sides change the same page. The fetch then has to leave the folder alone and
  // report the conflict, not pick a side.
  await here.write('Got', { 'index.html': page('newer') });
  await here.engine.sendProject(first);
  await two.write('Got', { 'index.html': page('of two') });
  expect(await two.engine.getProject(second)).toMatchObject({ at: 'both-changed' });
  expect(await filesBelow(second)).toMatchObject({ 'index.html': page('of two') });
  await two.engine.close();
});

test('while an agent writes, a send waits, and then brings what it has finished', async () => {
  const { engine, told, write } = here;
  const project = await write('Written', { 'index.html': page('half') });
  await engine.start(project);
  // Set before the send begins, so that it finds the agent at work and has to wait.
  busy.add(project);
  const sent = engine.sendProject(project);
  // A project has one operation at a time, and a waiting send already counts as that one.
  await expect(engine.sendProject(project)).rejects.toThrow('syncing already');
  await expect.poll(() => told.at(-1)?.at).toBe('waiting-for-zibbo');
  // The order matters: the page is finished before the agent is said to be gone. The other way
  // round, the send could still take the half page.
  await write('Written', { 'index.html': page('whole') });
  busy.clear();
  await sent;
  const { snapshots } = (await lookInCloud(house)).compositions.find(({ title }) => title === 'Written')!;
  expect(snapshots[0]!.manifest.files).toEqual([expect.objectContaining({ sha256: contentHash(page('whole')) })]);
});

test('who goes on editing while a version is sent does not end that', async () => {
  const { engine, told, write } = here;
  const project = await write('Edited', { 'index.html': page('as sent') });
  await engine.start(project);
  const { compositionId } = (await engine.binding(project))!;
  const path = `/v3/vantora/workspaces/space-ada/compositions/${compositionId}/uploads/`;
  // Holds up the upload request for a second, which leaves time to write to the page while the
  // send is under way.
  const order = { path, method: 'POST', how: 'delay', seconds: 1 };
  await fetch(`${house.address}/dev/orders`, { method: 'POST', body: JSON.stringify(order) });
  const sent = engine.sendProject(project);
  await expect.poll(() => told.at(-1)?.at).toBe('sending');
  await write('Edited', { 'index.html': page('written since') });
  // The send succeeds with the content it began with, and the later edit shows as one change still
  // to send.
  expect(await sent).toMatchObject({ at: 'changes-to-send', changes: { count: 1 } });
});

// The status alone does not decide: of the two 403 answers, one hides sync altogether and the
// other says that the person has no access. The code in the body makes the difference.
test.each([
  { why: 'the workspace does not sync', status: 403, code: 'vantora_sync_not_enabled', then: { at: 'hidden' } },
  {
    why: 'somebody has removed it',
    status: 404,
    code: 'vantora_composition_not_found',
    then: { at: 'off', reason: 'removed' },
  },
  {
    why: 'the person has left',
    status: 403,
    code: 'other',
    then: { at: 'off', reason: 'no-access', workspace: 'Ada Holm' },
  },
  {
    why: 'the service fails',
    status: 500,
    code: 'oh_no',
    then: { at: 'failed', failure: { reason: 'server', code: 'oh_no' } },
  },
])('a refused look at the cloud says why: $why', async ({ code, status, then, why }) => {
  const { engine, write } = here;
  const project = await write(why, { 'index.html': page(why) });
  await engine.start(project);
  const { compositionId } = (await engine.binding(project))!;
  const path = `/v3/vantora/workspaces/space-ada/compositions/${compositionId}`;
  // Limited to two refusals, so that the second check can get through and show that the refusal
  // has not ended the sync of the project.
  const order = { path, how: 'refuse', status, body: { error: { code } }, times: 2 };
  await fetch(`${house.address}/dev/orders`, { method: 'POST', body: JSON.stringify(order) });
  expect(await engine.check(project)).toMatchObject(then);
  expect(await engine.check(project)).toMatchObject({ at: 'changes-to-send' });
});
