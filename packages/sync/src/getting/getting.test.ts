/*
 * Runs the engines of two computers against one development service and follows a project from the
 * first to the second. The tests share the service, both computers and the composition sent in
 * `beforeAll`, and they build on each other: the first brings Boat to the second computer, the
 * next ones move, trash and restore it there, and the last removes it from the cloud. They
 * therefore have to run in this order. The test with the gift opens two computers of its own,
 * because it needs other host functions.
 */
import { filesBelow } from '@vantora/projects/list/list.testkit.ts';
import { mkdir, readdir, rename, rm } from 'node:fs/promises';
import { dirname, join } from 'node:path';
import { afterAll, beforeAll, expect, test } from 'vitest';
import { openHouse } from '../../../../dev/service/house.ts';
import { lookInCloud, openComputer } from '../engine/engine.testkit.ts';

let house: Awaited<ReturnType<typeof openHouse>>;
let here: Awaited<ReturnType<typeof openComputer>>;
let there: Awaited<ReturnType<typeof openComputer>>;
let compositionId: string;
/**
 * Two paths hold equal contents on purpose: one blob has to end up as two files.
 */
const files = { 'index.html': '<!doctype html><p>Boat</p>', 'media/a.txt': 'same', 'media/b.txt': 'same' };

beforeAll(async () => {
  house = await openHouse();
  [here, there] = [await openComputer(house), await openComputer(house)];
  const project = await here.write('Boat', files);
  await here.engine.start(project);
  await here.engine.sendProject(project);
  compositionId = (await here.engine.binding(project))!.compositionId;
});
afterAll(async () => {
  await Promise.all([here.engine.close(), there.engine.close()]);
  await house.close();
});

test('a project of the cloud comes to another computer once, whole, and goes on from there', async () => {
  const { cloud } = there.engine;
  // Arrays have to match in length, so the empty object stands for a second workspace about which
  // nothing more is claimed.
  expect(await cloud.cloudProjects()).toMatchObject({
    ...{ at: 'listed', here: [] },
    workspaces: [{ projects: [{ title: 'Boat', projectPath: null, latest: { createdBy: 'ada' } }] }, {}],
  });
  // Both calls begin before either has made a folder, and still have to agree on one path.
  const [path, again] = await Promise.all([cloud.open(compositionId), cloud.open(compositionId)]);
  // `there.listed` is read after the third call has ended, so it shows that three openings list
  // the project once.
  expect([again, await cloud.open(compositionId), there.listed]).toEqual([path, path, [path]]);
  expect(await filesBelow(path)).toEqual({ ...files, media: 'folder' });
  expect(await there.engine.status(path)).toMatchObject({ at: 'up-to-date' });
  await there.write('Boat', { 'media/a.txt': 'new' });
  // Sending from the second computer shows that the opened folder has a working base and is no
  // mere copy.
  expect(await there.engine.sendProject(path)).toMatchObject({ at: 'up-to-date' });
});

test('a project that is moved still syncs, also when it was moved by hand', async () => {
  const { engine } = there;
  const at = (name: string) => join(there.data, 'projects', name);
  // The first move is announced: `leave` before the rename, and the function it returns afterwards
  // with the new place.
  const arrived = await engine.leave(at('Boat'));
  await rename(at('Boat'), at('Ship'));
  await arrived(at('Ship'));
  expect(await engine.status(at('Ship'))).toMatchObject({ at: 'up-to-date' });
  await rename(at('Ship'), at('Boat'));
  // The second move happens without a word to the engine, which has to find the folder by itself.
  await engine.followMovedFolders();
  const [now, before] = [await engine.status(at('Boat')), await engine.binding(at('Ship'))];
  // The old path must have lost its binding, or two folders would stand for one project.
  expect([now.at, before]).toEqual(['up-to-date', null]);
});

test('another project in the place of a thrown away one has no copy in the cloud; the same, put back, has', async () => {
  const { engine } = there;
  const [boat, trashed] = ['projects/Boat', 'trash/files/Boat'].map((name) => join(there.data, name)) as [
    string,
    string,
  ];
  await mkdir(dirname(trashed), { recursive: true });
  for (const byHand of [false, true]) {
    // Either way `gone` is called after the rename with undefined. By hand that means a search
    // with nothing known beforehand; otherwise it tells `leave` that the folder was thrown away.
    const gone = byHand ? engine.followMovedFolders : await engine.leave(boat);
    await rename(boat, trashed);
    await gone(undefined);
    // A new project at the same path must not inherit the binding of the one in the trash.
    await there.write('Boat', { 'index.html': 'another film' });
    expect([await engine.status(boat), await engine.binding(boat)]).toEqual([{ at: 'not-synced' }, null]);

    // The other film makes way and the first folder returns, which has to bring its binding back.
    await rm(boat, { recursive: true });
    await rename(trashed, boat);
    expect(await engine.status(boat)).toMatchObject({ at: 'up-to-date' });
  }

  // As on a drive that is not connected.
  await rename(boat, trashed);
  // While the first folder is away, opening makes a second one for the same composition. It is
  // then moved aside, so that the first can return to its path.
  const second = await engine.cloud.open(compositionId);
  await rename(second, `${second} 2`);
  await rename(trashed, boat);
  // The returned folder keeps its binding although a second folder of the composition exists.
  expect(await engine.binding(boat)).toMatchObject({ compositionId });
  await rm(`${second} 2`, { recursive: true });
});

test('a copy from the cloud does not sync; one whose download breaks off leaves nothing', async () => {
  const { cloud } = there.engine;
  const copy = await cloud.copy(compositionId, 'Second boat');
  expect([copy.endsWith('/Second boat'), await there.engine.status(copy)]).toEqual([true, { at: 'not-synced' }]);

  // Read after the first copy, so the comparison at the end shows just what the failed one would
  // leave behind.
  const before = await readdir(join(there.data, 'projects'));
  const path = `/v3/vantora/workspaces/space-ada/compositions/${compositionId}/download-urls`;
  // Makes the service refuse the request for download addresses, so the copy breaks off before any
  // contents arrive.
  const order = { path, how: 'refuse', status: 400, body: {}, times: 1 };
  await fetch(`${house.address}/dev/orders`, { method: 'POST', body: JSON.stringify(order) });
  await expect(cloud.copy(compositionId, 'Third')).rejects.toThrow('Nothing was kept on this computer.');
  expect(await readdir(join(there.data, 'projects'))).toEqual(before);
});

test('what somebody else has made stays theirs on the person’s next computer', async () => {
  const noted: string[][] = [];
  const listed: object[] = [];
  // Names one file and a whole folder; `own.txt` is left out, as the person's own.
  const stranger = { files: ['index.html', 'media'], isStranger: true };
  const [one, two] = [
    await openComputer(house, { receivedIn: async () => stranger }),
    await openComputer(house, {
      noteReceived: async (_project, paths) => void noted.push(paths),
      recents: { touch: async (record) => void listed.push(record) },
    }),
  ];
  const sent = await one.write('Gift', { ...files, 'own.txt': 'own' });
  await one.engine.start(sent);
  await one.engine.sendProject(sent);
  const opened = await two.engine.cloud.open((await one.engine.binding(sent))!.compositionId);
  // Changes one file of the stranger's and one of the person's, to see that the second get tells
  // them apart.
  await one.write('Gift', { 'media/b.txt': 'new', 'own.txt': 'new' });
  await one.engine.sendProject(sent);
  expect(await two.engine.getProject(opened)).toMatchObject({ at: 'up-to-date' });
  // On opening, the folder `media` covers both files in it and `own.txt` is not noted. The later
  // get notes only the stranger's file that changed. The paths are sorted because their order is
  // not part of the claim.
  expect(noted.map((paths) => paths.toSorted())).toEqual([
    ['index.html', 'media/a.txt', 'media/b.txt'],
    ['media/b.txt'],
  ]);
  // The list has one entry, so the later get has not added the project to the recent ones again.
  expect(listed).toMatchObject([{ received: true }]);
  await Promise.all([one.engine.close(), two.engine.close()]);
});

test('what is removed from the cloud stays on this computer, and syncs no more', async () => {
  const { cloud, status } = here.engine;
  await cloud.remove(compositionId);
  // The service still holds one record of the composition after the removal.
  expect((await lookInCloud(house)).compositions.filter(({ id }) => id === compositionId)).toMatchObject([{}]);
  expect(await status(join(here.data, 'projects/Boat'))).toEqual({ at: 'not-synced' });
  // The other computer was not told of the removal, and learns of it when it asks for a copy.
  await expect(there.engine.cloud.copy(compositionId, 'Late')).rejects.toThrow('no longer in Zentrik');
});
