/*
 * Kills the app in the middle of moving and downloading projects, then starts it again on the same
 * data to see that sync still knows them. A second computer, which is just a sync engine without
 * the app, first puts a large project in the cloud. What has to end is handed to a workbench with
 * `ends`, so it is cleaned up even when a test fails. The second test has a quieter case: a
 * project that changes its folder during a start.
 */
import { filesBelow } from '@vantora/projects/list/list.testkit.ts';
import { storageState } from '@vantora/projects/storageState.ts';
import type { MoveStatus } from '@vantora/studio-contracts/projects/projectRecords.ts';
import { openComputer } from '@vantora/sync/engine/engine.testkit.ts';
import { mkdir, mkdtemp, readdir, rename, rm, writeFile } from 'node:fs/promises';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { setTimeout } from 'node:timers/promises';
import { afterAll, expect, test } from 'vitest';
import { createWorkbench } from '../bench/workbench.ts';
import { openHouse } from '../dev/service/house.ts';
import { openKilledApp, until } from './killedApp.testkit.ts';

const bench = createWorkbench();
afterAll(() => bench.close());

/**
 * Starts the app on the data below `home`. A second start with the same home therefore finds what
 * the killed one left behind, and `on` decides which workbench the app belongs to.
 */
const openFor = (house: { address: string }, home: string, on = bench) =>
  openKilledApp(on, {
    HOME: home,
    VANTORA_PROJECTS_ROOT: '',
    VANTORA_SIGNIN_SITE: house.address,
    VANTORA_TEST_ACCOUNT: 'ada',
    VANTORA_TEST_KEYCHAIN: '1',
  });

// One story, since each start of the app takes seconds.
test(
  'a synced project that was on its way to another drive still syncs; one that was on its way from the cloud is whole or not there',
  { timeout: 600_000 },
  async () => {
    const house = await openHouse();
    bench.ends(() => house.close());
    // All projects lie in the folder that the person has chosen for them.
    const key = 'vantora-desktop-workspace-folders';
    const body = { flags: { [key]: { key, enabled: false } } };
    // The order answers requests for the flags with status 200 and this body, so the flag counts
    // as off through all the starts of this story.
    const order = { path: '/flags', how: 'refuse', status: 200, body, times: 1000 };
    await fetch(`${house.address}/dev/orders`, { method: 'POST', body: JSON.stringify(order) });

    const other = await openComputer(house);
    bench.ends(() => other.engine.close());
    // The 200 files hold their own number a thousand times, so file 7 has 1000 characters and file
    // 150 has 3000. A mixed-up or cut file would show, and so many files give the kill time to
    // land halfway.
    const media = Array.from({ length: 200 }, (_, at) => [`media/${at}.txt`, `${at}`.repeat(1000)]);
    const files = { 'index.html': '<!doctype html><p>Boat</p>', ...Object.fromEntries(media) };
    const boat = await other.write('Boat', files);
    await other.engine.start(boat);
    expect(await other.engine.sendProject(boat)).toMatchObject({ at: 'up-to-date' });
    const { compositionId } = (await other.engine.binding(boat))!;

    const [home, old] = [await bench.place(), await bench.films(['Ferry'], 'launch', false)];
    const data = join(home, 'data');
    // Memory is another drive than the disk, where the system has enough of it as a folder.
    const isRoomy = (await storageState('/dev/shm/none')).state === 'ok';
    // Between drives a folder can't just be renamed, it has to be copied, and that leaves a
    // half-done state to be killed in. Without a roomy `/dev/shm` the story still runs in the
    // temporary folder.
    const root = await mkdtemp(join(isRoomy ? '/dev/shm' : tmpdir(), 'vantora-drive-'));
    bench.ends(() => rm(root, { recursive: true, force: true, maxRetries: 5 }));
    const record = { name: 'Ferry', path: join(old, 'Ferry'), openedAt: new Date().toISOString() };
    await mkdir(data);
    await writeFile(join(data, 'recents.json'), JSON.stringify([record]));
    // Written before the first start: `root` is the folder chosen now and `old` an earlier one,
    // where Ferry still lies.
    await writeFile(join(data, 'projects-folder.json'), JSON.stringify({ folder: root, previous: [old] }));
    const start = () => openFor(house, home);

    let app = await start();
    await app.call('sync.start', record.path);
    expect(await app.call('sync.send', record.path)).toMatchObject({ at: 'up-to-date' });
    await app.killAt(root, /^Ferry$/, async () => {
      // The loop has no end of its own. It asks for the move again whenever none is being checked
      // or made, so a move is under way when Ferry turns up in `root`.
      for (;;) {
        const { phase } = await app.call<MoveStatus>('projects.moveStatus');
        if (phase !== 'checking' && phase !== 'moving') await app.call('projects.moveStart', [old]);
        await setTimeout(100);
      }
    });
    app = await start();
    const ferry = join(root, 'Ferry');
    // After the restart the project must be listed once, at its new place, and not in the old
    // folder as well.
    await until(async () => expect(await app.paths()).toEqual([ferry]));
    expect(await app.call('sync.check', ferry)).toMatchObject({ at: 'up-to-date' });

    const open = () => app.call<{ projectPath: string }>('sync.openFromCloud', compositionId);
    await app.killAt(root, /^\.vantora-staging/, open);
    app = await start();
    // The app's list has to match the folder entry by entry. `readdir` also gives hidden names, so
    // a staging folder that was left behind and not listed would fail here.
    await until(async () => expect(await app.paths()).toEqual((await readdir(root)).map((name) => join(root, name))));
    // If the download survived, it must hold all 201 files; if nothing but Ferry is there, the
    // loop has nothing to check. Both outcomes are allowed.
    for (const path of await app.paths()) if (path !== ferry) expect(await filesBelow(path)).toMatchObject(files);
    // Opening it once more has to give the whole project, whichever of the two outcomes came
    // before.
    expect(await filesBelow((await open()).projectPath)).toMatchObject(files);
  },
);

test('a synced project that goes to the folder of its workspace as the app starts still syncs', async () => {
  // The copy of the app above still runs on its own data.
  const own = createWorkbench();
  bench.ends(own.close);
  const house = await openHouse();
  own.ends(() => house.close());
  const [home, old] = [await own.place(), await own.films(['Ferry'], 'launch', false)];
  const root = join(home, 'Videos/Vantora');
  await mkdir(root, { recursive: true });
  // Puts Ferry straight into `Videos/Vantora` below the home that the app is given, before its
  // first start.
  await rename(join(old, 'Ferry'), join(root, 'Ferry'));

  let app = await openFor(house, home, own);
  const [ferry] = await app.paths();
  await app.call('sync.start', ferry);
  expect(await app.call('sync.send', ferry)).toMatchObject({ at: 'up-to-date' });
  await app.kill();

  app = await openFor(house, home, own);
  // The emptied folder shows that the project has moved on. Only then is its new path read from
  // the app, as the old one no longer holds.
  await until(async () => expect(await readdir(root)).toEqual([]));
  const [moved] = await app.paths();
  expect(await app.call('sync.check', moved)).toMatchObject({ at: 'up-to-date' });
});
