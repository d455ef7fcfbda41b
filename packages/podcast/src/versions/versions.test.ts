/*
 * Checks versions on real folders: how they are made, found again after moves and renames,
 * removed, and told which pieces they owe. Every test starts from makeTalk, which joins the
 * versions to a project mover and a recents list and answers several other parts with fixed
 * values. Ids follow the order of making, so Main is v1 and its first copy v2. Steps within a test
 * build on each other: a switch can also write down new folder names, and later lines count on
 * that.
 */
import { createProjectMaker } from '@vantora/projects/createProject.ts';
import { makeHome } from '@vantora/projects/list/list.testkit.ts';
import { recordMove } from '@vantora/projects/moving/projectMover.ts';
import { treeOfPieces, versionPath } from '@vantora/studio-contracts/podcast/versionTree.ts';
import type { PodcastVersions } from '@vantora/studio-contracts/podcast/versions.ts';
import { writeInside } from '@vantora/system/files/insideProject.ts';
import { access, cp, mkdir, readFile, rename, rm, stat, writeFile } from 'node:fs/promises';
import { basename, dirname, join } from 'node:path';
import { expect, test } from 'vitest';
import { records } from '../projectPaths.ts';
import { createProjectVersions } from './projectVersions.ts';
import { readVersions, writeVersionMark, writeVersions } from './versionsFile.ts';

/**
 * The order matters: in a seeded tree these become n1, n2 and n3, and the last test names them by
 * id.
 */
const seed = ['cap', 'cut', 'grade'].map((piece) => ({ piece, settings: {}, label: piece }));

/** A talk with an episode in a home of the test's own. */
async function makeTalk() {
  const busy = new Set<string>();
  const told: PodcastVersions[] = [];
  // The participants come from a function because versions is declared further down; reading it at
  // once would throw.
  const home = await makeHome({ participants: () => [versions.leave] });
  const { recents, root, moves } = home;
  const maker = createProjectMaker({ recents, placeForNew: async () => ({ folder: root }), filmsFolder: '' });
  // Serves as both trash and discard. Reporting undefined says that the folder lies nowhere now,
  // which makes versions.leave take the version off the list.
  const throwAway = (project: string) =>
    moves.whileFree(project, async (lies) => {
      await rm(project, { recursive: true });
      lies(undefined);
      await recents.remove(project);
    });
  const versions = createProjectVersions({
    places: () => [root],
    copyProject: async (project, name, shares) =>
      (await maker.duplicate(project, { name, pickFreeName: true, shares })).path,
    nameOf: async (project) => (await recents.find(project))?.name ?? '',
    rename: (project, name) => recents.changeRecord(project, (record) => ({ ...record, name })),
    trash: throwAway,
    discard: throwAway,
    isBusy: (project) => busy.has(project),
    // Pieces recorded under the second step are not in effect, and any other step id is refused.
    stepsOf: async () => [{ id: 'made' }, { id: 'taken back', undone: true }],
    besideHistory: (_project, _paths, write) => write(),
    // The rebuild estimate in the last test is worked out from this length.
    episodeSeconds: async () => 600,
    onChanged: (_project, view) => told.push(view),
    trashName: 'the Trash',
    formats: async () => ['teaser', 'notice'],
  });
  const talk = await home.project('Videos/Vantora/Talk', { listed: true });
  await mkdir(join(talk, 'podcast/proxies'), { recursive: true });
  await writeFile(join(talk, 'podcast/proxies/a.mp4'), 'picture');
  await writeInside(talk, records.levels, '{}');
  const move = (from: string, to: string) => moves.move(from, to, () => recordMove(recents, { from, to }));
  return { ...home, busy, move, talk, told, versions };
}

test('versions follow a renamed project, and the others still switch when one is removed', async () => {
  const { busy, move, root, talk, told, versions } = await makeTalk();
  const second = await versions.make(talk, seed, { name: 'Short' });
  // Made from v2 and without a name, yet called after Main: the folder name starts from the root's
  // name, so it is not Talk (Short) (Version 3).
  const third = await versions.make(second.path, [], {});
  expect([basename(second.path), basename(third.path), third.name]).toEqual([
    'Talk (Short)',
    'Talk (Version 3)',
    'Version 3',
  ]);
  // Three links to one file: Talk and its two copies share the picture instead of each holding its
  // own bytes.
  expect(await Promise.all([talk, second.path].map((each) => stat(join(each, 'podcast/proxies/a.mp4'))))).toMatchObject(
    [{ nlink: 3 }, { nlink: 3 }],
  );

  expect(await readFile(join(third.path, records.levels), 'utf8')).toBe('{}');

  const [speech, short] = [join(root, 'Speech'), join(root, 'In short')];
  // Both moves go through the mover, so versions.leave writes the new folder names into the list.
  await move(talk, speech);
  await move(second.path, short);
  // The mark in the third folder still names Talk, so Main is found by the family of its list, and
  // the mark is then rewritten.
  expect(await versions.switchTo(third.path, 'v1')).toBe(speech);
  expect(await versions.switchTo(speech, 'v2')).toBe(short);
  expect(await versions.switchTo(short, 'v2')).toBeNull();
  // The last switch was asked from Main, yet v2 shows as active, because switchTo tells the page
  // about the version it goes to.
  expect(told.at(-1)).toMatchObject({ root: speech, tree: { active: 'v2' }, folders: { v1: speech, v2: short } });

  // All are asked from v2, and each id gets one check further in remove: unknown, Main, the open
  // version, a busy one.
  const refused = (from: string, id: string) => expect(versions.remove(from, id)).rejects;
  await refused(short, 'v9').toThrow('That version is gone.');
  await refused(short, 'v1').toThrow("Main can't be removed.");
  await refused(short, 'v2').toThrow('Switch to another version, then remove this one.');
  busy.add(third.path);
  await refused(short, 'v3').toThrow("Finish or stop what's running in that version, then remove it.");
  busy.clear();
  await versions.remove(short, 'v3');
  await expect(access(third.path)).rejects.toThrow('ENOENT');
  expect(await versions.switchTo(short, 'v1')).toBe(speech);
  expect((await versions.view(speech))?.tree.versions.map(({ name }) => name)).toEqual(['Main', 'Short']);
});

test('a version whose drive is away stays in the list, and one that is thrown away on Home leaves it', async () => {
  const { moves, root, talk, versions } = await makeTalk();
  const { path } = await versions.make(talk, seed, {});
  // A plain rename to outside the places, so neither the mover nor the list hears of it.
  await rename(path, join(dirname(root), 'away'));
  expect(await versions.view(talk)).toMatchObject({ lines: { v2: 'Its folder is not here' }, folders: { v1: talk } });
  await expect(versions.switchTo(talk, 'v2')).rejects.toThrow('Plug in its drive');
  await rename(join(dirname(root), 'away'), path);
  expect(await versions.switchTo(talk, 'v2')).toBe(path);
  // Nothing is deleted here: reporting the folder as gone is enough to take v2 off the list.
  await moves.whileFree(path, async (lies) => lies(undefined));
  expect((await versions.view(talk))?.tree.versions).toHaveLength(1);
});

test('versions find each other again when their folders got other names without the app', async () => {
  const { moves, recents, root, talk, versions } = await makeTalk();
  const second = await versions.make(talk, seed, { name: 'Short' });
  const third = await versions.make(talk, [], { name: 'Long' });
  const [speech, short] = [join(root, 'Speech'), join(root, 'In short')];
  await rename(talk, speech);
  await rename(second.path, short);
  expect(await versions.switchTo(third.path, 'v1')).toBe(speech);
  expect(await versions.switchTo(speech, 'v2')).toBe(short);
  // Asking from v2 also writes its new folder name into the list. The copy below makes that
  // necessary: under the old name two folders would carry the mark of v2, and the search answers
  // nothing unless exactly one fits.
  expect(await versions.switchTo(short, 'v3')).toBe(third.path);
  // What another program has copied is no version.
  await cp(short, join(root, 'In short copy'), { recursive: true });
  // The copy carries the same mark, but the list leads to In short, so the copy is no version;
  // without recorded pieces either, its view is null.
  expect(await versions.view(join(root, 'In short copy'))).toBeNull();
  expect(await versions.switchTo(speech, 'v2')).toBe(short);

  // With Main gone no folder holds the family's list, so the old mark in In short leads nowhere.
  await moves.whileFree(speech, async (lies) => {
    await rm(speech, { recursive: true });
    lies(undefined);
  });
  // The plain rename left recents with the old path, and nameOf looks the project up there.
  await recordMove(recents, { from: second.path, to: short });
  // This starts a new family with the folder as its Main, so the ids begin at v1 again.
  const own = await versions.make(short, seed, {});
  expect(await versions.switchTo(own.path, 'v1')).toBe(short);
  expect(await versions.switchTo(short, 'v2')).toBe(own.path);
});

test('a list that came with a folder leads to no project that does not name it in turn', async () => {
  const { at, project, talk, versions } = await makeTalk();
  const tree = treeOfPieces([]);
  const versionsOf = (folder: string) => ({
    family: 'a',
    tree: { ...tree, versions: [...tree.versions, { ...tree.versions[0]!, id: 'v2' }] },
    folders: { v1: 'Talk', v2: folder },
    pending: {},
  });
  await project('Videos/Vantora/Diary');
  // Diary lies in the right place but has no mark, so the entry for v2 leads nowhere.
  await writeVersions(talk, versionsOf('Diary'));
  await expect(versions.switchTo(talk, 'v2')).rejects.toThrow('not here');
  await project('outside');
  // This mark agrees with the list in family and version, so it is the folder name in the list
  // that has to stop the switch.
  await writeVersionMark(at('outside'), { root: 'Talk', family: 'a', version: 'v2' });
  await writeVersions(talk, versionsOf('../../outside'));
  // A list that gives a path as a folder name is not read at all, so Talk counts as having no
  // versions.
  expect(await readVersions(talk)).toBeUndefined();
  await expect(versions.switchTo(talk, 'v2')).rejects.toThrow('has no versions');
});

test('a change of a piece is owed to each version that has not made it', async () => {
  const { talk, versions } = await makeTalk();
  expect(await versions.view(talk)).toBeNull();
  await versions.recordPieces(talk, seed.slice(0, 2), 'made');
  // Grade belongs to an undone step, so the view below has cap and cut alone.
  await versions.recordPieces(talk, seed.slice(2), 'taken back');
  await expect(versions.recordPieces(talk, seed, 'other')).rejects.toThrow("not in this project's history");
  expect(await versions.view(talk)).toMatchObject({
    implicit: true,
    tree: { nodes: [{ piece: 'cap' }, { piece: 'cut' }] },
  });

  // The seed goes before the recorded pieces, so grade is in this tree as n3.
  const { path } = await versions.make(talk, seed, { prepare: 'teaser' });
  const change = { nodeId: 'n2', settings: { style: 'calm' }, label: 'Calm' };
  // n2 is the cut. The new version gets its own n2' and, as grade comes after the cut, its own n3'
  // too.
  const newest = (await versions.changePiece(path, { ...change, scope: 'new' }))!;
  const view = (await versions.view(newest))!;
  expect(versionPath(view.tree, 'v3').map(({ id, label }) => [id, label])).toEqual([
    ['n1', 'cap'],
    ["n2'", 'Calm'],
    ["n3'", 'grade'],
  ]);
  expect(view).toMatchObject({
    pending: { v3: ["n2'", "n3'"] },
    rebuild: { v2: { ready: true }, v3: { ready: false } },
  });
  // Cut takes 10 + 0.03 * 600 = 28 s and grade 25 s, together 53. The other versions owe nothing
  // and so have no line.
  expect(view.lines).toEqual({ v3: '2 pieces to make, about 53 s' });

  // Recording the cut with the same settings settles n2', and carried settles n3'; a version that
  // owes nothing has no entry in pending.
  await versions.recordPieces(newest, [{ piece: 'cut', ...change }], 'made');
  await versions.carried(newest, "n3'");
  expect((await versions.view(newest))!.pending).toEqual({});
  // Asked from v1, which makes the piece itself. v2 runs through n2, so it owes that and n3 after
  // it; v3 has n2' in its place and owes nothing.
  await versions.changePiece(talk, { ...change, scope: 'all' });
  expect((await versions.view(talk))!.pending).toEqual({ v2: ['n2', 'n3'] });
  expect(JSON.parse(await readFile(join(path, '.vantora/version-of.json'), 'utf8'))).toMatchObject({
    root: 'Talk',
    format: 'teaser',
  });
});
