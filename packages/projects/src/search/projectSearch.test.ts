/*
 * Checks the search on real folders in a made-up home: what a walk offers, what the next launch
 * still knows, and when personal folders are entered. Two further tests take the system's index,
 * with its program replaced by a function, and the posters of found projects, with links laid in
 * their way.
 */
import type { FoundProjects } from '@vantora/studio-contracts/projects/projectRecords.ts';
import { readdir, rm, symlink } from 'node:fs/promises';
import { expect, onTestFinished, test } from 'vitest';

import { makeHome } from '../list/list.testkit.ts';
import { createHomeWalker } from '../walk/homeWalker.ts';
import { createFoundPosters } from './foundPosters.ts';
import { createProjectSearch } from './projectSearch.ts';
import { spotlightProjects } from './spotlight.ts';

/**
 * The index answers null here, so whatever is found comes from the walk. A second call with the
 * same home acts as a new launch: it shares the data folder but no memory.
 */
function searchIn({ home, root, data, imports }: Awaited<ReturnType<typeof makeHome>>, platform: string) {
  const told: FoundProjects[] = [];
  const search = createProjectSearch({
    places: async () => ({ platform, home, ownFolders: [root], dataFolder: data }),
    walker: createHomeWalker(),
    index: async () => null,
    plan: imports.plan,
    onFound: (answer) => told.push(answer),
    mountLister: '',
  });
  onTestFinished(search.stop);
  // An answer that was still on its way may tell of the same end once more.
  const endsWith = (answer: object) => expect.poll(() => told.at(-1)).toMatchObject({ ...answer, looking: false });
  return { ...search, endsWith };
}

const shown = ({ projects }: FoundProjects) => projects.map((project) => project.shown);

test('the search offers what Home has not, and knows it at the next launch without walking', async () => {
  const home = await makeHome();
  for (const path of ['work/Film', 'work/Film/inner', 'Documents/Film', 'Gone']) await home.project(path);
  await home.project('Listed', { listed: true });
  await home.write({
    'code/package.json': '{"dependencies":{"remotion":"4"}}',
    'code/src/index.ts': 'registerRoot(Root)',
    'site/package.json': '{}',
    'site/src/index.ts': '',
  });
  const first = searchIn(home, 'linux');
  // A quick search does not walk, and nothing has been kept yet, so it ends with nothing found.
  expect(await first.search({ quick: true })).toMatchObject({ projects: [], looking: false });
  expect(await first.search()).toMatchObject({ looking: true, partial: true });
  // The projects come sorted by path. `work/Film/inner` is left out because it lies inside another
  // project, and `site` because it is no Remotion project.
  await first.endsWith({
    projects: [{ name: 'Film', place: 'Documents' }, { name: 'Gone' }, { name: 'Film 2', shown: '~/work/Film' }],
    remotion: [{ name: 'code' }],
    truncated: false,
    unsearched: [],
  });

  // An answer already on its way can tell of the end before the file is written, so the test waits
  // for the file itself.
  await expect.poll(() => readdir(home.data)).toContain('found-projects.json');
  await rm(home.at('Gone'), { recursive: true });
  await home.imports.importFolder(home.at('work'));
  // The kept walk is under an hour old, so no new one starts. Of its three projects one is deleted
  // and one imported, which leaves `Documents/Film`.
  const later = await searchIn(home, 'linux').search();
  expect([shown(later), later.looking]).toEqual([['~/Documents/Film'], false]);
});

test('on macOS the personal folders are searched only once the person has been asked', async () => {
  const home = await makeHome();
  await home.project('Documents/Film');
  const search = searchIn(home, 'darwin');
  await search.search();
  // No answers are kept yet, so the three folders count as not asked for, which is not the same as
  // refused.
  await search.endsWith({ projects: [], unsearched: ['Documents', 'Downloads', 'Desktop'] });
  await search.searchPersonal();
  await search.endsWith({ projects: [{ name: 'Film' }], unsearched: [], refused: [] });
});

test('of the system’s index only projects count that a walk would offer, and those in iCloud Drive', async () => {
  const cloud = 'Library/Mobile Documents/com~apple~CloudDocs/c';
  const folders = ['a', cloud, 'Library/Caches/d', '.Trash/e', 'x/node_modules/f', 'Vantora.app/g', 'ships/h'];
  // `ships/h` is left out because `ships` holds a films manifest, and `b` because a page alone
  // makes no project.
  const hits = [
    ...folders.flatMap((at) => [`${at}/index.html`, `${at}/meta.json`]),
    'ships/films.json',
    'b/index.html',
  ];
  const run = async () => ({ stdout: hits.map((hit) => `/Users/me/${hit}\n`).join(''), stderr: '' });
  const found = await spotlightProjects('/Users/me', 'mdfind', run);
  expect(found!.map(({ sourcePath }) => sourcePath)).toEqual(['/Users/me/a', `/Users/me/${cloud}`]);
  expect(await spotlightProjects('/Users/me', '/no/such/program')).toBeNull();
});

test('a found project shows its own poster, but none that a link leads to', async () => {
  const { at, home, write } = await makeHome();
  await write({ 'Film/.vantora/stills/poster.jpg': '', 'Other/.vantora/stills/hover-1.jpg': '' });
  await symlink(at('Film'), at('Link'));
  await symlink(at('Film/.vantora/stills/poster.jpg'), at('Other/.vantora/stills/poster.jpg'));
  const posters = createFoundPosters();
  const { posterPath } = await posters.posterOf(at('Film'), home);
  expect(await posters.fileOf(posterPath!.split('/').at(-1)!, 'poster.jpg')).toBe(
    at('Film/.vantora/stills/poster.jpg'),
  );
  // `Link` is itself a link, the poster in `Other` is one, and `/etc` lies outside the home
  // folder.
  for (const folder of [at('Link'), at('Other'), '/etc']) expect(await posters.posterOf(folder, home)).toEqual({});
});
