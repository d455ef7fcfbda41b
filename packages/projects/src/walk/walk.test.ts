/*
 * Checks which projects a walk of the home folder offers, and how little it reads again on later
 * walks. `setUp` builds a home, a plan and replaced watches; each test then fills the home and
 * compares the found paths, relative to it, with the walk's stats. What is known carries over in
 * two ways: through the cache file on disk, or through a walk memory that the test keeps and
 * passes in again.
 */
import { appendFile, mkdir, readFile, readdir, rename, rm, symlink, utimes } from 'node:fs/promises';
import { join } from 'node:path';
import { expect, test } from 'vitest';

import { makeHome } from '../list/list.testkit.ts';
import { walkRequest } from '../search/searchPlaces.ts';
import { createWalkMemory } from './walkMemory.ts';
import { planWalk } from './walkPlan.ts';
import { type WatchTree, watchHomeFolders } from './walkWatches.ts';

async function setUp(platform: string, mounts = (_home: string) => '') {
  const made = await makeHome();
  const { home, root, data } = made;
  const places = { platform, home, ownFolders: [root], dataFolder: data };
  const request = walkRequest(places, { Documents: true, Desktop: false }, { budgetMs: 600_000, remotion: true });
  const plan = await planWalk({ ...request, cpu: 0 }, async () => mounts(home));
  const hearers = new Map<string, Parameters<WatchTree>[1]>();
  // Stands in for the system's watches: a test calls the stored hearer to report a change, and a
  // stopped watch drops out of the map.
  const start: WatchTree = (folder, hear) => (hearers.set(folder, hear), () => hearers.delete(folder));
  // Without an argument every walk gets a new memory, so it can know of earlier ones only through
  // the cache file.
  async function walk(memory = createWalkMemory(start)) {
    const found: string[] = [];
    const stats = await memory(plan, ({ projects, remotion }) => {
      found.push(...[...projects, ...remotion].map(({ sourcePath }) => sourcePath.slice(home.length + 1)));
    });
    return { found: found.sort(), ...stats };
  }
  /** What changed a moment ago is never taken from the cache. */
  async function age() {
    for (const name of ['', ...(await readdir(home, { recursive: true }))]) await utimes(join(home, name), 1000, 1000);
  }
  return { ...made, plan, walk, age, hearers, start };
}

test.each([
  { system: 'linux', table: (home: string) => `/dev/sdb1 ${home}/far\\040on\\040disk ext4 rw 0 0\n` },
  {
    system: 'darwin',
    table: (home: string) => `//me@nas/films on ${home}/far on disk (smbfs, nodev, mounted by me)\n`,
  },
])('the walk on $system keeps out of what is not the person’s to be offered', async ({ system, table }) => {
  const { at, project, walk, write } = await setUp(system, table);
  // Each is kept out on its own account, such as a dot name, a pruned name, Desktop answered with
  // false, another program's package, or the app's own projects folder.
  const hidden = ['.hidden/a', 'work/node_modules/a', 'Library/a', 'Desktop/a', 'Old.fcpbundle/a', 'Videos/Vantora/a'];
  for (const path of [
    '.',
    'Documents',
    'Documents/a',
    'work/b',
    'work/b/inner',
    'ships/a',
    'far on disk/a',
    ...hidden,
  ]) {
    await project(path);
  }
  await write({ 'ships/films.json': '', 'code/package.json': '', 'code/src/index.ts': '' });
  // Were links followed, `work/b` would be found a second time as `link/b`.
  await symlink(at('work'), at('link'));
  // The home and Documents are not offered though they look like projects, nor is `inner`, which
  // lies within one. `code` is found as a Remotion project.
  expect(await walk()).toMatchObject({ found: ['Documents/a', 'code', 'work/b'], truncated: false });
});

test('a later walk reads only what has changed, also from a cache whose last line is torn', async () => {
  const { age, at, plan, project, walk } = await setUp('linux');
  for (const path of ['one/a', 'two/deep/b', 'three/x/y/c']) await project(path);
  await age();
  await walk();
  // Imitates a walker killed in the middle of writing. The torn line must not cost the whole lines
  // before it.
  await appendFile(plan.cache, '["/half a li');
  expect(await walk()).toMatchObject({ listed: 0, how: 'listed', found: ['one/a', 'three/x/y/c', 'two/deep/b'] });

  await project('two/deep/new');
  await rm(at('three'), { recursive: true });
  // The three are the home, which lost `three`, `two/deep`, which gained a folder, and that new
  // folder. `two` itself did not change and comes from the cache.
  expect(await walk()).toMatchObject({ listed: 3, found: ['one/a', 'two/deep/b', 'two/deep/new'] });
  expect(await readFile(plan.cache, 'utf8')).not.toMatch(/three\/x|half a li/);
});

test('with watches a walk looks only where they heard something, and everywhere once they may have missed any', async () => {
  const { age, at, hearers, project, start, walk } = await setUp('darwin');
  for (const path of ['one/x/y/a', 'two/b', '.spare/y/other']) await project(path);
  await age();
  const memory = createWalkMemory(start);
  await walk(memory);

  // No watch reports this one, so it must stay unfound until the watches are doubted.
  await project('two/unheard');
  await rm(at('one/x'), { recursive: true });
  // The moved folders keep their old dates, the same as those they replace. Dates alone would
  // therefore bring back `one/x/y/a` from what was remembered; the reported name has to make the
  // walk read below it again.
  await rename(at('.spare'), at('one/x'));
  hearers.get(at('one'))!('rename', 'x');
  expect(await walk(memory)).toMatchObject({ how: 'remembered', found: ['one/x/y/other', 'two/b'] });
  // A change without a name could be anywhere, so the walk returns to listing and now meets
  // `two/unheard`.
  hearers.get(at('two'))!('rename', null);
  expect(await walk(memory)).toMatchObject({ how: 'listed', found: ['one/x/y/other', 'two/b', 'two/unheard'] });
});

test('a storm of changes ends the watches, and a spent budget the walk', async () => {
  const { at, hearers, plan, start } = await setUp('darwin');
  await mkdir(at('work'));
  // The clock stands still, so all the changes count as coming at the same moment.
  const watches = watchHomeFolders(plan, [at('work')], () => true, { start, now: () => 0 });
  const hear = hearers.get(at('work'))!;
  // Changes in a pruned folder make nothing dirty, yet they count towards the storm: 10,000 are
  // still borne, and the next one ends the watches.
  for (let count = 0; count < 10_000; count++) hear('change', 'node_modules/a');
  expect([watches.trusted, watches.take().dirty.size]).toEqual([true, 0]);
  hear('change', 'a');
  expect([watches.trusted, hearers.size]).toEqual([false, 0]);
  // With no budget at all the walk must still return, and say that it is incomplete.
  expect(await createWalkMemory(start)({ ...plan, budgetMs: 0 }, () => {})).toMatchObject({ truncated: true });
});
