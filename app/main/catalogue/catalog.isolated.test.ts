/*
 * Runs a real app in a temporary home against a made-up catalogue and a made-up still page, so
 * that the path from a call to a captured picture is the true one. Both tests share one app,
 * started once, and the key they leave behind stays as it is. The first follows stills from the
 * clearing of old ones to a new key, the second an added item through undo.
 */
import type { RecentProject } from '@vantora/studio-contracts/projects/recentProject.ts';
import { readdir, writeFile } from 'node:fs/promises';
import { join } from 'node:path';
import { afterAll, beforeAll, expect, test } from 'vitest';
import { type AppInHome, startInHome } from '../projects/app.testkit.ts';
import { type Catalog, installCatalog } from './installCatalog.ts';

/**
 * Each name but "wipe" fails for a reason of its own: "broken" says something other than ready,
 * "halved" asks for a picture that is not there, and "blank" says ready while showing nothing.
 */
const stillPage = `const name = new URLSearchParams(location.search).get('name');
if (name !== 'blank') document.body.innerHTML = '<h1>' + name.repeat(20) + '</h1>';
const tell = () => (document.documentElement.dataset.still = name === 'broken' ? 'error' : 'ready');
if (name === 'halved') fetch('/catalog/halved/gone.png').then(tell);
else tell();`;

let app: AppInHome;
let key = 'one';
/**
 * Grows by one at each capture, so a second try at a failed item would show as a duplicate.
 */
const installed: string[] = [];
const catalog = {
  list: async () => [{ name: 'wipe' }],
  contentKey: async () => key,
  install: async (name: string) => void installed.push(name),
  installed: async () => undefined,
  setPlaying: () => {},
  add: (project: string) => writeFile(join(project, 'wipe.html'), '').then(() => ({ written: ['wipe.html'] })),
} as unknown as Catalog;

beforeAll(async () => {
  const files = {
    '.pages/catalog-still.html': '<!doctype html><body><script src="/still.js"></script>',
    '.pages/still.js': stillPage,
    '.data/catalog-stills/unlisted/still.json': '{"key":"one"}',
  };
  app = await startInHome(files, [{ name: 'catalog', install: (host) => installCatalog(host, catalog) }]);
});
afterAll(() => app.close());

test('an item’s still is made once for each state of it; one that fails is not tried again at once', async () => {
  // The sweep runs unawaited once the main window has opened, hence the poll. It must come before
  // any still is asked for, since those fill the same folder.
  await expect.poll(() => readdir(app.at('.data/catalog-stills'))).toEqual([]);
  const names = ['wipe', 'broken', 'halved', 'blank'];
  const stills = () => Promise.all([...names, '../x'].map((name) => app.call('catalog.still', name)));
  for (let turn = 0; turn < 2; turn++) expect(await stills()).toEqual(['one', null, null, null, null]);
  expect(installed.toSorted()).toEqual(names.toSorted());
  expect(await app.call('catalog.list')).toEqual([{ name: 'wipe', still: 'one' }]);
  expect(await app.run(`fetch('/catalog/wipe/still.png?k=one').then(({ status }) => status)`)).toBe(200);
  key = 'two';
  expect(await app.call('catalog.still', 'wipe')).toBe('two');
});

test('an item that is added is one step, which an undo takes back', async () => {
  const { path } = await app.call<RecentProject>('films.install', 'first-boat-to-holm');
  expect(await app.call('films.list')).toMatchObject([{ name: 'First boat to Holm', state: 'there' }]);
  expect(await app.call('captions.layer', path, 'compositions/timetable.html')).toBeNull();
  expect(await app.call('catalog.add', path, 'wipe')).toEqual({ written: ['wipe.html'] });
  expect(await app.call('agent.stepHistory', path, 'undo')).toMatchObject({ ok: true });
  expect(await readdir(path)).not.toContain('wipe.html');
});
