/*
 * Runs the moving of projects on real folders: the batch move out of a previous folder, the check
 * that a copy is faithful, the settling of notes after a crash, the move of old projects at
 * launch, and the counting and clearing of storage. Each test builds its own home with `makeHome`,
 * so no folders or lists carry over. The batch tests go through `moveAll`, which starts a move,
 * waits until it has ended and returns its final status. The others call the functions directly
 * and then compare what lies on the disk with what the list says.
 */
import type { MoveStatus } from '@vantora/studio-contracts/projects/projectRecords.ts';
import { cp, readdir, readlink, rename, symlink, writeFile } from 'node:fs/promises';
import { join } from 'node:path';
import { expect, test } from 'vitest';
import { folderIdentity } from '@vantora/system/files/findMovedFolder.ts';

import { copyVerified, treeStamp } from './copyVerified.ts';
import { pointLink } from '../folderLinks.ts';
import type { StorageState } from '../storageState.ts';
import { filesBelow, makeHome } from '../list/list.testkit.ts';
import { type ProjectsMoveParts, createProjectsMove } from './moveProjects.ts';
import { moveOldProjects } from '../list/oldProjects.ts';
import { recordMove } from './projectMover.ts';
import { createStorageUsage } from '../list/storageUsage.ts';

/**
 * Given to `makeHome`, this makes the mover believe that source and target lie on different
 * drives, so its way of copying is tested without a second drive.
 */
const farAway = { onOneDrive: async () => false };

/**
 * Two refusals are checked on the way: a folder that was not offered, and a second start while the
 * first move runs. The second works without waiting because `start` sets its running state before
 * it returns.
 */
async function moveAll(home: Awaited<ReturnType<typeof makeHome>>, parts: Partial<ProjectsMoveParts> = {}) {
  const move = createProjectsMove({
    mover: home.mover,
    projectsRoot: () => home.root,
    previousFolders: () => [home.at('old')],
    space: async () => ({ state: 'ok', freeBytes: 1e9 }),
    ...parts,
    // The pause is asked for from within the third project's report, so a fourth project is not
    // begun. Its promise is dropped with `void`, since the callback has to return at once.
    publish: (status) => void (status.moved === 3 && move.pause()),
  });
  expect(() => move.start([home.home])).toThrow('Choose a previous projects folder');
  move.start([home.at('old')]);
  expect(() => move.start([home.at('old')])).toThrow('already moving');
  await expect.poll(move.isRunning).toBe(false);
  return move.status();
}

test.each([
  { why: 'on one drive', parts: {} },
  { why: 'to another drive', parts: farAway },
])('projects move $why under free names; busy ones and those with links stay', async ({ parts }) => {
  const home = await makeHome(parts);
  for (const name of ['Boat', 'Busy', 'Linked']) await home.project(`old/${name}`, { listed: true });
  await home.project('Videos/Vantora/boat', { listed: true });
  // The link lies inside the project, so the project is refused while candidates are being listed
  // and its size never enters `bytes`. That is why `movedBytes` can equal `bytes` although two of
  // three projects stay.
  await symlink('/', home.at('old/Linked/top'));
  home.busy.add(home.at('old/Busy'));
  const files = await filesBelow(home.at('old/Boat'));

  const status = await moveAll(home);
  expect(status).toMatchObject({ phase: 'done', total: 3, moved: 1, movedBytes: status.bytes, leftovers: [] });
  // Both reasons are cut to 28 characters, the length of the second one. Their order is fixed
  // because `projectsIn` sorts the paths, which puts Busy before Linked.
  expect(status.skipped.map(({ reason }) => reason.slice(0, 28))).toEqual([
    'An agent is working.',
    'This project contains a link',
  ]);
  // `Boat` becomes `Boat 2` because `boat` is already there: names that differ only in case count
  // as taken, even on a drive that would hold both.
  expect(await home.listed()).toEqual(['Videos/Vantora/Boat 2', 'Videos/Vantora/boat', 'old/Busy', 'old/Linked']);
  expect(await filesBelow(join(home.root, 'Boat 2'))).toEqual(files);
  // Listing whole folders also shows what must not be left over, such as a half-made copy at the
  // target or an extra file beside the list.
  const left = await Promise.all([home.at('old'), home.root, home.data].map((folder) => readdir(folder)));
  expect(left).toEqual([
    ['Busy', 'Linked'],
    ['Boat 2', 'boat'],
    ['recents.json', 'recents.json.last'],
  ]);
});

// Four projects are waiting in each case. Where moving is allowed, `moveAll` pauses after three,
// so `moved: 3` also shows that the fourth was left alone. With one free byte the move passes on
// one drive, since nothing counts as needed there, and fails across drives.
test.each<{ why: string; space: StorageState; near?: boolean; then: Partial<MoveStatus> }>([
  {
    why: 'a pause ends it after a whole project',
    space: { state: 'ok', freeBytes: 1e9 },
    then: { phase: 'paused', moved: 3 },
  },
  { why: 'on one drive it needs no room', space: { state: 'ok', freeBytes: 1 }, near: true, then: { moved: 3 } },
  {
    why: 'without room nothing moves',
    space: { state: 'ok', freeBytes: 1 },
    then: { phase: 'stopped', moved: 0, problem: expect.stringContaining('Not enough room') },
  },
  {
    why: 'nor to a drive that is away',
    space: { state: 'missing', freeBytes: null },
    then: { phase: 'stopped', moved: 0, problem: expect.stringContaining('Plug in its drive') },
  },
])('$why', async ({ space, near = false, then }) => {
  const home = await makeHome();
  for (const name of 'abcd') await home.project(`old/${name}`);
  expect(await moveAll(home, { space: async () => space, sameDevice: async () => near })).toMatchObject(then);
});

// ENOSPC is no `Refusal`, so it ends the whole move instead of skipping one project. The empty
// target folder shows that no partial copy stays, and the list still has the old path.
test('a disk that fills up stops the move, and the project lies whole where it lay', async () => {
  const copyRecords = () => Promise.reject(Object.assign(new Error('full'), { code: 'ENOSPC' }));
  const home = await makeHome({ ...farAway, copyRecords });
  await home.project('old/Boat', { listed: true });
  const problem = `Couldn't write to ${home.root}. The drive may be full or unplugged.`;
  expect(await moveAll(home)).toMatchObject({ phase: 'stopped', problem });
  expect([await home.listed(), await readdir(home.root)]).toEqual([['old/Boat'], []]);
});

test('a copy counts only when the project has not changed meanwhile', async () => {
  const { at, project } = await makeHome();
  const film = await project('Film');
  // The edit lands after the copying itself has succeeded but before `copyVerified` gets control
  // back, so it has to be noticed by looking at the source again.
  const copyAndEdit: typeof cp = (...args) =>
    cp(...args).then(() => writeFile(join(film, 'index.html'), '<p>Edit</p>'));
  await expect(copyVerified(film, at('Copy'), copyAndEdit)).rejects.toThrow('changed while it was copied');
});

// Builds the state a crash leaves by writing notes and moving folders by hand, then lets `settle`
// finish it. `Moved` stays at its new place and is recorded, `Checked` comes back under its old
// name, and `Copied` is deleted.
test('the next launch ends what a crash left half done, and touches no folder that is another one', async () => {
  const { at, home, listed, notes, project, recents } = await makeHome();
  for (const [name, kind] of [
    ['Moved', 'move'],
    ['Checked', 'check'],
    ['Copied', 'remove'],
  ] as const) {
    const from = await project(name, { listed: kind !== 'remove' });
    // The identity is read before the rename and must still fit afterwards, because `settle`
    // compares it with the folder it finds at `to`.
    await notes.note({ kind, from, to: `${from}-aside`, identity: (await folderIdentity(from))! });
    await rename(from, `${from}-aside`);
  }
  // The noted identity is not that of `Stranger`, so the folder at `to` counts as another one and
  // must not be deleted.
  await notes.note({ kind: 'remove', from: at('Gone'), to: await project('Stranger'), identity: '1:2:3' });
  const copy = { path: at('Stranger'), identity: (await folderIdentity(at('Stranger')))! };
  for (const name of ['Replaced', 'Worked on']) {
    const from = await project(name);
    const identity = (await folderIdentity(from))!;
    // Here the crash came before the original was set aside, so it still lies at `from`. `settle`
    // may remove it only if the copy has the noted identity and the original still has its noted
    // stamp.
    await notes.note({
      kind: 'remove',
      from,
      to: `${from}-aside`,
      identity,
      copy: { ...copy, stamp: await treeStamp(from) },
    });
  }
  // The new file changes the stamp taken above, so `Worked on` no longer matches its copy and
  // stays, while `Replaced` goes.
  await writeFile(at('Worked on/new.txt'), '');
  await notes.settle((move) => recordMove(recents, move));
  // `Replaced` is reported at the path of its copy, not at its `-aside` name. It comes second
  // because `remove` notes are settled after the others.
  expect(await notes.arrived).toEqual([
    { from: at('Moved'), to: at('Moved-aside') },
    { from: at('Replaced'), to: at('Stranger') },
  ]);
  expect(await listed()).toEqual(['Checked', 'Moved-aside']);
  expect(await readdir(home)).toEqual(['.data', 'Checked', 'Moved-aside', 'Stranger', 'Videos', 'Worked on']);
});

test('projects of the old folder move at launch and links follow them; an old folder that is a link stays', async () => {
  const { at, listed, mover, project, root } = await makeHome();
  const from = await project('Vantora/Boat', { listed: true });
  await symlink(from, join(root, 'Ferry'));
  await symlink(at('Vantora'), at('Linked'));
  expect(await moveOldProjects(at('Linked'), root, mover)).toEqual([]);
  expect(await moveOldProjects(at('Vantora'), root, mover)).toEqual([{ from, to: join(root, 'Boat') }]);
  expect([await listed(), await readlink(join(root, 'Ferry'))]).toEqual([['Videos/Vantora/Boat'], join(root, 'Boat')]);

  const move = (old: string, to: string) =>
    /relink-[\da-f]{8}/.test(old) ? Promise.reject(new Error('held')) : rename(old, to);
  // Only renames whose source has a `relink-` name with eight hex digits fail here. After the
  // failure the link must still lead to the project, and no helper entry may stay beside it.
  await expect(pointLink(join(root, 'Ferry'), from, { platform: 'win32', move })).rejects.toThrow('held');
  expect([await readdir(root), await readlink(join(root, 'Ferry'))]).toEqual([['Boat', 'Ferry'], join(root, 'Boat')]);
});

test('storage counts no links, and clears only what the app can make again, while nothing uses it', async () => {
  const { at, write } = await makeHome();
  await write({ 'films/a': '12345', 'cache/one/b': '123', 'cache/c': '1' });
  await symlink(at('films'), at('cache/link'));
  let work: string | undefined = 'the export';
  const usage = createStorageUsage(
    () => [
      { id: 'projects', yours: true, paths: [at('films')] },
      { id: 'caches', yours: false, clearable: true, paths: [at('none'), at('cache')] },
    ],
    () => work,
  );
  // The caches come to 3 + 1 = 4 bytes. Following the link would add the 5 bytes of `films`, and
  // the path `none`, which does not exist, adds nothing.
  expect((await usage.read()).kinds.map(({ bytes }) => bytes)).toEqual([5, 4]);
  await expect(usage.clear('projects')).rejects.toThrow("Storage doesn't clear this.");
  await expect(usage.clear('caches')).rejects.toThrow('Clear after the export finishes');
  work = undefined;
  // The films still count 5 bytes after clearing, so the link inside the cache did not lead the
  // deletion into them.
  expect((await usage.clear('caches')).kinds.map(({ bytes }) => bytes)).toEqual([5, 0]);
});
