import { makeHome } from '@vantora/projects/list/list.testkit.ts';
import { createFolderReads } from '@vantora/projects/list/folderReads.ts';
import { createProjectMaker } from '@vantora/projects/createProject.ts';
import type { CallEvent } from '@vantora/studio-contracts/bridge/entry.ts';
import type { RecentProject } from '@vantora/studio-contracts/projects/recentProject.ts';
import { request } from '@vantora/system/http/request.ts';
import { openPackStore } from '@vantora/system/packs/packStore.testkit.ts';
import { readFile, readdir } from 'node:fs/promises';
import { expect, test, vi } from 'vitest';
import { createJoints } from '../joints.ts';
import { buildCaptionHandlers } from '../words/captionHandlers.ts';
import { buildFilmHandlers } from './filmHandlers.ts';
import { buildMomentHandlers } from '../tools/momentHandlers.ts';

/**
 * Stands in for the page's event; it is empty, so it serves only handlers that do not read it.
 */
const call = {} as CallEvent;

test('a film is downloaded, checked and installed once; one that is stopped or wrong leaves no project', async () => {
  const [{ at, data, recents, root, write }, store] = [await makeHome(), await openPackStore()];
  const archive = await store.offerArchive('ferry-1/film.tar.gz', { 'index.html': '<p>Ferry</p>' });
  // The archive can be downloaded, but the checksum listed for it is not its own, so the install
  // has to fail at the check.
  const wrong = { ...(await store.offerArchive('wrong-1/film.tar.gz', { a: '' })), sha256: '0'.repeat(64) };
  await write({
    'app/films/README': '',
    'app/packs.json': JSON.stringify({ baseUrl: store.baseUrl }),
    'app/shared/filmArchives.json': JSON.stringify([
      { slug: 'ferry', name: 'Ferry', archive },
      { slug: 'wrong', name: 'Wrong', archive: wrong },
    ]),
  });
  // Takes the place of the app's events, so that the progress sent to the page can be looked at.
  const emit = vi.fn();
  const films = buildFilmHandlers({
    paths: { data, resources: at('app') },
    emit,
    projects: {
      recents,
      reads: createFolderReads(),
      maker: createProjectMaker({ recents, placeForNew: async () => ({ folder: root }), filmsFolder: at('app/films') }),
      posters: { refresh: () => {} },
      present: async (path) => ({ path }) as RecentProject,
    },
  });
  // Queued with the store before the install begins, so that the cancel comes while the film is on
  // its way. Being stopped answers null, whereas a wrong archive rejects.
  store.next.push(() => void films['films:cancel'](call, 'ferry'));
  expect(await films['films:install'](call, 'ferry')).toBeNull();
  await expect(films['films:install'](call, 'wrong')).rejects.toThrow('Wrong');
  // Used as a path, this slug would lead out of the folder; it has to be refused as a film that is
  // not in the list.
  await expect(films['films:install'](call, '..')).rejects.toThrow('There is no example video called "..".');
  // Looked at before the install that succeeds, since the folder is no longer empty after it.
  expect(await readdir(root)).toEqual([]);

  const installed = await films['films:install'](call, 'ferry');
  // The last progress must be complete, with as many bytes received as there are in total.
  expect(emit).toHaveBeenLastCalledWith('films:progress', {
    slug: 'ferry',
    received: archive.bytes,
    total: archive.bytes,
  });
  // The second install answers with the project of the first, and the listing below shows a single
  // Ferry folder.
  expect(await films['films:install'](call, 'ferry')).toEqual(installed);
  expect(await films['films:list'](call)).toMatchObject([{ state: 'there' }, { state: 'offered' }]);
  expect(await readdir(root, { recursive: true })).toEqual(['Ferry', 'Ferry/index.html', 'Ferry/project.json']);
  expect(await readFile(`${root}/Ferry/project.json`, 'utf8')).toContain(archive.sha256);
});

test('the notes of a moment are fetched once for all who ask, and again after a failure', async () => {
  const [{ at, data, write }, store] = [await makeHome(), await openPackStore()];
  const { bytes, sha256 } = await store.offerArchive('packed', { 'code/REMIX.md': 'Open wide.' });
  // The packed bytes are fetched back, so that they can be offered later at the address where the
  // moment is looked for.
  const packed = Buffer.from(await (await request(`${store.baseUrl}packed`)).arrayBuffer());
  const moment = { id: 'opening', bundle: { bytes, sha256 } };
  // The second entry has no id, and the list has to leave it out.
  await write({ 'app/moments.json': JSON.stringify({ moments: [moment, { name: 'No id' }] }) });
  const joints = createJoints();
  const library = { snipfoldApi: store.baseUrl.replace(/\/$/, ''), token: 'a', owner: 'ada' };
  joints.provide('account', { readAccess: async () => library } as never);
  // The environment names another place for moments, which a packaged app must pass over: the list
  // still comes from app/moments.json.
  const moments = buildMomentHandlers({
    paths: { data, resources: at('app'), packaged: true },
    env: { VNA_DESKTOP_MOMENTS: at('not heard in a release') },
    joints,
  });
  const remix = async (asked: string | typeof moment) => moments['moments:remix'](call, asked);
  expect(await moments['moments:list'](call)).toEqual([moment]);
  // Nothing is offered for the moment yet, so its notes are null. An id that climbs out of its
  // folder gives null as well.
  expect([await remix('opening'), await remix({ ...moment, id: '../out' })]).toEqual([null, null]);

  store.offer(`library/moments/opening/${sha256}.tar.gz`, packed);
  // Emptied, so that only the requests of the next two calls are counted.
  store.ranges.length = 0;
  // Two separate objects for one moment, asked at once: sharing the request cannot rest on their
  // being the same object. The null from before must not have been kept either, or both would get
  // it again.
  expect(await Promise.all([remix(moment), remix({ ...moment })])).toEqual(['Open wide.', 'Open wide.']);
  expect(store.ranges).toHaveLength(1);
});

test('captions are made only for a recording of a project that is free', async () => {
  const { project } = await makeHome();
  const [free, busy] = [await project('Free'), await project('Busy')];
  const captions = buildCaptionHandlers({
    checkProject: async (path) => path,
    isBusy: (path) => path === busy,
    assertProjectWritable: () => {},
    looks: async () => [],
    readWebsite: () => Promise.reject(new Error('no website')),

    apply: async (_project, title) => ({ applied: { title, layers: 1, lines: 9 }, historyEntryId: 'step' }),
    follow: async (_project, html) => ({ html, files: {}, told: [] }),
  });
  // The cast lets values of the wrong type through, such as the number 1 for a style.
  const apply = async (...args: unknown[]) => captions['captions:apply'](call, ...(args as [string, string, string[]]));
  expect(await apply(free, 'bold', ['a.mp4'])).toMatchObject({ applied: { title: 'bold' } });
  await expect(apply(free, 1, ['a.mp4'])).rejects.toThrow('needs a style name');
  await expect(apply(free, 'bold', [])).rejects.toThrow('needs a recording');
  // One recording outside the project turns down the whole call, though the first in the list is
  // fine.
  await expect(apply(free, 'bold', ['a.mp4', '../Busy/a.mp4'])).rejects.toThrow('inside the project');
  await expect(apply(busy, 'bold', ['a.mp4'])).rejects.toThrow('An agent is working');
});
