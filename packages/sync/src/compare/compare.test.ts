/*
 * Runs two computers against one development service and checks what happens once both have
 * changed the same project. bothChanged sets up that state under a name of its own for each test,
 * because the service and the computers are shared by them all. The tests then compare versions,
 * choose one side, save a copy or send a combined version, and look at the files in the folders
 * and the snapshots in the cloud to see that nothing was lost.
 */
import { FETCH_STOPPED } from '@vantora/studio-contracts/sync/fetchStopped.ts';
import { existsSync, readdirSync, readFileSync, statSync, writeFileSync } from 'node:fs';
import { join } from 'node:path';
import { afterAll, beforeAll, expect, test } from 'vitest';
import { openHouse } from '../../../../dev/service/house.ts';
import { createSyncBindingStore } from '../bindings/bindingStore.ts';
import { lookInCloud, openComputer } from '../engine/engine.testkit.ts';

let house: Awaited<ReturnType<typeof openHouse>>;
/**
 * Destructuring an empty array leaves both undefined until beforeAll has run, hence the assertions
 * in the tests and the optional call in afterAll.
 */
let [mine, theirs] = [] as Awaited<ReturnType<typeof openComputer>>[];
const ended = new Set<string>();
beforeAll(async () => {
  house = await openHouse();
  const hasJobEnded = (id: string) => ended.has(id);
  [mine, theirs] = [await openComputer(house, { hasJobEnded }), await openComputer(house)];
});
afterAll(async () => {
  for (const computer of [mine, theirs]) await computer?.engine.close();
  await house.close();
});

const start = { 'index.html': 'start', 'assets/boat.txt': 'boat', 'assets/old.txt': 'old' };
const filesIn = (folder: string) =>
  Object.fromEntries(
    readdirSync(folder, { recursive: true, encoding: 'utf8' })
      .filter((path) => statSync(join(folder, path)).isFile())
      .map((path) => [path, readFileSync(join(folder, path), 'utf8')]),
  );
/**
 * Projects are found by title, so two tests with the same name would read each other's snapshots.
 */
const snapshotsOf = async (name: string) =>
  (await lookInCloud(house)).compositions.find(({ title }) => title === name)!.snapshots;

/** Both have changed the page; the person has a file more, and the others have one less. */
async function bothChanged(name: string) {
  const project = await mine!.write(name, start);
  await mine!.engine.start(project);
  await mine!.engine.sendProject(project);
  const binding = (await mine!.engine.binding(project))!;
  const other = await theirs!.write(name, { 'index.html': 'theirs', 'assets/boat.txt': 'boat' });
  // The second computer gets the same binding with its own folder. Both therefore start from the
  // same base version, which is what makes the later edits collide.
  await createSyncBindingStore(join(theirs!.data, 'composition-sync')).write({ ...binding, projectPath: other });
  // This must come before the first computer checks: the others' version is then the latest, while
  // the first still stands on the start.
  await theirs!.engine.sendProject(other);
  // Writing adds to the folder and removes nothing, so boat.txt and old.txt from the start are
  // still there, as ofMine expects.
  await mine!.write(name, { 'index.html': 'mine', 'assets/new.txt': 'new' });
  const status = await mine!.engine.check(project);
  if (status.at !== 'both-changed') throw new Error(status.at);
  const seen = { latest: status.latest!.id, conflicts: status.conflictSnapshotIds };
  return { project, other, seen };
}
/**
 * Four files against two, and three at the start: the different counts let a later test tell the
 * versions apart by number alone.
 */
const [ofMine, ofTheirs] = [
  { ...start, 'index.html': 'mine', 'assets/new.txt': 'new' },
  { 'index.html': 'theirs', 'assets/boat.txt': 'boat' },
];

test('the other version and what both began from lie here for as long as somebody needs them', async () => {
  const { project, seen } = await bothChanged('Compared');
  const { engine } = mine!;
  // The same id twice must give one folder, followed by the version that both began from.
  const request = { session: 'one', snapshotIds: [seen.latest, seen.latest] };
  const copies = await engine.fetchForCompare(project, request);
  expect(copies.map(({ folder, role }) => [role, filesIn(folder)])).toEqual([
    [undefined, ofTheirs],
    ['start', start],
  ]);
  expect(filesIn(project)).toEqual(ofMine);

  const [first] = copies;
  const before = statSync(join(first!.folder, 'index.html')).ino;
  await engine.fetchForCompare(project, { ...request, keep: true });
  // The same inode shows that the second request used the file that lay there and did not write a
  // new one.
  expect(statSync(join(first!.folder, 'index.html')).ino).toBe(before);

  await engine.handOffCompare(project, 'one');
  await engine.handOffCompare(project, 'one', 'job');
  // Releasing another session must leave this one alone. Its own release removes the folder even
  // though it was handed off to a job.
  await engine.releaseCompare(project, 'two');
  expect(existsSync(first!.folder)).toBe(true);
  await engine.releaseCompare(project, 'one');
  expect(existsSync(first!.folder)).toBe(false);
  // The session becomes part of a folder path, so a name that climbs out of it has to be refused.
  await expect(engine.fetchForCompare(project, { session: '../out', snapshotIds: ['a'] })).rejects.toThrow();
});

test('one comparison begins while the last one goes', async () => {
  const { project, seen } = await bothChanged('Again');
  const { engine } = mine!;
  const request = { session: 'one', snapshotIds: [seen.latest] };
  for (let time = 0; time < 3; time++) {
    const [first] = await engine.fetchForCompare(project, request);
    // Many extra files make the removal take longer, so that the next comparison really begins
    // while the old folder is still going.
    for (let file = 0; file < 200; file++) writeFileSync(join(first!.folder, `${file}.txt`), '');
    const closing = engine.releaseCompare(project, request.session);
    const [next] = await engine.fetchForCompare(project, { ...request, session: 'two' });
    expect(filesIn(next!.folder)).toEqual(ofTheirs);
    await closing;
  }
});

test('a comparison that is closed early stops, and leaves nothing', async () => {
  const { project, seen } = await bothChanged('Closed');
  const { engine, told } = mine!;
  // Storage answers two seconds late, which keeps the fetch under way while the lines below try to
  // send and then close it.
  const order = { path: '/storage', how: 'delay', seconds: 2 };
  await fetch(`${house.address}/dev/orders`, { method: 'POST', body: JSON.stringify(order) });
  const request = { session: 'short', snapshotIds: [seen.latest] };
  // The expectation is attached before the release, so the rejection already has a handler when it
  // comes; it is awaited further down.
  const outcome = expect(engine.fetchForCompare(project, request)).rejects.toThrow(FETCH_STOPPED);
  await expect.poll(() => told.at(-1)?.at).toBe('getting');
  await expect(engine.sendProject(project)).rejects.toThrow('syncing already');
  await engine.releaseCompare(project, 'short');
  await outcome;
  expect(await engine.status(project)).toMatchObject({ at: 'both-changed' });
});

test.each([
  { way: 'keepMine', here: ofMine, published: ofMine },
  { way: 'takeTheirs', here: ofTheirs, published: ofTheirs },
] as const)('$way: the files are as promised, and no version is lost', async ({ here, published, way }) => {
  const { other, project, seen } = await bothChanged(way);
  // The way is both the name of the project and the engine method that is called.
  expect(await mine!.engine[way](project, seen)).toMatchObject({ at: 'done', status: { at: 'up-to-date' } });
  expect(filesIn(project)).toEqual(here);
  await theirs!.engine.getProject(other);
  expect(filesIn(other)).toEqual(published);
  const kept = (await snapshotsOf(way)).map(({ manifest }) => manifest.files.length);
  // Three files at the start, two of theirs and four of mine: all three counts must be present,
  // whichever side was chosen.
  expect(new Set(kept)).toEqual(new Set([Object.keys(start).length, 2, Object.keys(ofMine).length]));
});

test('mine as a project of its own, and then theirs: nothing of mine goes to the cloud for it', async () => {
  const { project, seen } = await bothChanged('Copied');
  const saved = await mine!.engine.saveMineAsCopy(project, seen.conflicts);
  if (saved.at !== 'saved') throw new Error(saved.at);
  expect(await mine!.engine.takeTheirs(project, seen)).toMatchObject({ at: 'done', status: { at: 'up-to-date' } });
  expect([filesIn(saved.copyPath), filesIn(project)]).toEqual([ofMine, ofTheirs]);
  // Only the start and their version. Without the copy on this computer, taking theirs would first
  // have sent mine as a third.
  expect(await snapshotsOf('Copied')).toHaveLength(2);
});

test('a version that somebody else has saved beside the latest is chosen for everyone', async () => {
  const { other, project } = await bothChanged('Beside');
  // The person sends, which is saved beside the others' version; that computer then has to choose.
  await mine!.engine.sendProject(project);
  const status = await theirs!.engine.check(other);
  // The latest in the cloud is this computer's own version, so there is nothing newer to name,
  // only the conflict beside it.
  expect(status).toMatchObject({ at: 'both-changed', latest: null });
  const conflicts = status.at === 'both-changed' ? status.conflictSnapshotIds : [];
  const [copy, began] = await theirs!.engine.fetchForCompare(other, { session: 'one', snapshotIds: conflicts });
  expect([filesIn(copy!.folder), filesIn(began!.folder)]).toEqual([ofMine, start]);
  // With latest null, the cloud is compared with the base of the binding. The chosen conflict is
  // installed and then sent, which makes it the latest for everyone.
  expect(await theirs!.engine.takeTheirs(other, { latest: null, conflicts })).toMatchObject({
    ...{ at: 'done', status: { at: 'up-to-date' } },
  });
  expect(filesIn(other)).toEqual(ofMine);
  // The person’s own version is what everyone has now.
  expect(await mine!.engine.check(project)).toMatchObject({ at: 'up-to-date' });
});

test('one film of both is the version that everyone gets, unless the cloud has moved on', async () => {
  const { other, project } = await bothChanged('Combined');
  await mine!.engine.sendProject(project);
  const { conflictSnapshotIds: conflicts } = (await theirs!.engine.check(other)) as { conflictSnapshotIds: string[] };
  await theirs!.write('Combined', { 'index.html': 'of both' });
  const combined = { resolvesConflictSnapshotIds: conflicts };
  expect(await theirs!.engine.sendProject(other, combined)).toMatchObject({ at: 'up-to-date' });

  await mine!.engine.sendProject(project);
  await mine!.write('Combined', { 'index.html': 'of both, again' });
  // The conflicts named here were settled by the other computer's version, so naming them again
  // does not let this one publish over it.
  expect(await mine!.engine.sendProject(project, combined)).toMatchObject({ at: 'both-changed' });
});

test('where the cloud has moved on since the person looked, nothing is done', async () => {
  const { other, project, seen } = await bothChanged('Moved');
  await theirs!.write('Moved', { 'index.html': 'theirs again' });
  await theirs!.engine.sendProject(other);
  // What was seen is now one version behind, so both ways must stop before they touch a file or
  // send anything.
  for (const way of ['keepMine', 'takeTheirs'] as const)
    expect(await mine!.engine[way](project, seen)).toMatchObject({ at: 'stopped', status: { at: 'both-changed' } });
  expect(filesIn(project)).toEqual(ofMine);
  // The start and their two versions: mine was not even saved beside them.
  expect(await snapshotsOf('Moved')).toHaveLength(3);
});
