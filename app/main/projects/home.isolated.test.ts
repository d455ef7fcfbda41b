/*
 * Runs the app on a prepared home folder and checks it through its bridge calls, its page and the
 * files on disk. One app serves all the tests, and they build on each other in order: the search
 * leaves its result in `window.found` for the conversion test, and the plan makes the two projects
 * that the move test needs. Tests that make extra projects put them in the trash again where later
 * counts depend on it.
 */
import type { AgentJob } from '@vantora/studio-contracts/runs/agentJob.ts';
import type {
  FoundProjects,
  ImportProgress,
  MoveStatus,
  StorageUsage,
} from '@vantora/studio-contracts/projects/projectRecords.ts';
import type { RecentProject } from '@vantora/studio-contracts/projects/recentProject.ts';
import { runFfmpeg } from '@vantora/ffmpeg/runFfmpeg.ts';
import { writeWhole } from '@vantora/system/files/writeWhole.ts';
import { mkdir, readFile, readdir } from 'node:fs/promises';
import { dirname, join } from 'node:path';
import { afterAll, beforeAll, expect, test, vi } from 'vitest';
import { agentsOf } from '../agents/agentService.ts';
import { runsOf } from '../runs/runService.ts';
import { type AppInHome, startInHome } from './app.testkit.ts';

let app: AppInHome;
/**
 * Tries the check again every 100 ms until it no longer throws, for at most two minutes. That is
 * why the expectations stand inside the callback.
 */
const until = (check: () => Promise<unknown>) => vi.waitFor(check, { timeout: 120_000, interval: 100 });
const listed = () => app.call<RecentProject[]>('projects.list');
const project = (path: string) => ({ [`${path}/index.html`]: '<p>Film</p>', [`${path}/meta.json`]: '{}' });
const jobsOf = (path: string) => app.call<AgentJob[]>('agent.jobs', path);

beforeAll(async () => {
  // Each entry tests a different case: a project in the old folder, one with another project
  // nested inside it, a plain one, and a package that depends on Remotion.
  app = await startInHome({
    ...project('Vantora/Old'),
    ...project('work/One'),
    ...project('work/One/in'),
    ...project('Two'),
    'reel/package.json': '{"dependencies":{"remotion":"4"}}',
    'reel/src/index.ts': 'registerRoot(Root)',
  });
});
afterAll(() => app.close());

test('a project of the old folder has moved, and is in the list', async () => {
  const to = app.at('Videos/Vantora/Old');
  await until(async () => expect((await listed()).map(({ path }) => path)).toEqual([to]));
  expect(await app.call('projects.takeMoved')).toEqual([{ from: app.at('Vantora/Old'), to }]);
  // The news of a move is given out once; the second call finds nothing left to tell.
  expect(await app.call('projects.takeMoved')).toBeNull();
});

test('all that the app keeps takes room that the settings tell of, whatever it is called', async () => {
  const ownBytes = async () =>
    (await app.call<StorageUsage>('projects.storageUsage', true)).kinds.find(({ id }) => id === 'app')!.bytes;
  const before = await ownBytes();
  // The folder has a name the app does not know. Nine million bytes are written and more than
  // eight million expected, which leaves slack for other files that shrink meanwhile.
  await writeWhole(app.at('.data/of-a-later-version/file'), 'x'.repeat(9_000_000));
  expect((await ownBytes()) - before).toBeGreaterThan(8_000_000);
});

test('what the search finds is imported only after the person’s yes', async () => {
  // Listening starts before the search, or an early answer could be missed. Each event replaces
  // the last, so `window.found` holds the newest.
  await app.run('void desktop.projects.onFound((found) => (window.found = found))');
  await app.call('projects.search', {});
  await until(async () => expect(await app.run('window.found?.looking')).toBe(false));
  const found = (await app.run<FoundProjects>('window.found')).projects.map(({ sourcePath }) => sourcePath);
  // `work/One/in` is absent because it lies inside a project that was found, and `Old` because it
  // is already in the list.
  expect(found).toEqual([app.at('Two'), app.at('work/One')]);

  const importAll = () => app.call<ImportProgress[]>('projects.importFolders', found);
  // A refusal comes back from this call as its text, so it can be matched like a value.
  expect(await app.call('projects.confirmFound', ['/etc'])).toContain('no longer in the search results');
  // No answer has been set for the dialog yet, so this stands for a person who did not say yes.
  expect(await app.call('projects.confirmFound', found)).toEqual([]);
  // The same import is tried before and after the yes. Here the folders were not handed over, so
  // the result carries an error.
  expect((await importAll())[0]!.error).toContain('only opens what you hand to it');
  app.recording.answer = () => 'Import';
  expect(await app.call('projects.confirmFound', found)).toEqual(found);
  const ids = (await importAll()).map(({ result }) => result!.imported[0]!.importId);
  // Imported projects are in Home now, so even a quick search no longer offers them.
  expect(await app.call('projects.search', { quick: true })).toMatchObject({ projects: [] });
  expect(await app.call('projects.undoImport', ids)).toEqual({ removed: found, stayed: 0 });
  // Undoing takes the project off the list but leaves its folder with just the two files it began
  // with.
  expect(await readdir(app.at('Two'))).toEqual(['index.html', 'meta.json']);
});

test('a new film begins with the recordings that came with its first words; one that has begun stays', async () => {
  const { path } = await app.call<RecentProject>('projects.create', 'Boats');
  await mkdir(join(path, 'assets'));
  const files = ['assets/one.mp4', 'assets/two.mp4'];
  // Each clip lasts one second (`d=1`), which is why the second one is expected to start at 1
  // below.
  for (const file of files) await runFfmpeg(['-f', 'lavfi', '-i', 'testsrc2=s=320x180:r=10:d=1', join(path, file)]);
  // `meta.json` is no recording and is sent along on purpose: it must not turn into a clip.
  await app.call('projects.beginFilm', path, [...files, 'meta.json']);
  const page = await readFile(join(path, 'index.html'), 'utf8');
  const clips = [...page.matchAll(/<video [^>]*src="([^"]+)"[^>]* data-start="(\d+)"/g)].map((clip) => clip.slice(1));
  expect(clips).toEqual([
    [files[0], '0'],
    [files[1], '1'],
  ]);
  await app.call('projects.beginFilm', path, [files[1]]);
  // The page already has clips, so a second beginning must leave it exactly as it was.
  expect(await readFile(join(path, 'index.html'), 'utf8')).toBe(page);
  // Clears the project away, so that the move test still counts three projects in this folder.
  await app.call('projects.trash', [path]);
});

test('without services there are no moments, and caption looks that need no network', async () => {
  expect(await app.call('moments.list')).toEqual([]);
  expect([await app.call('moments.videos'), await app.call('moments.remix', 'none')]).toEqual([null, null]);
  const { entries } = await app.call<{ entries: unknown[] }>('captions.library');
  expect(entries.length).toBeGreaterThan(3);
});

test('an example film counts as changed once it is, not by being opened; a page hears which elements', async () => {
  const { path } = await app.call<RecentProject>('films.install', 'first-boat-to-holm');
  // Each check opens the project again, so the first expectation also proves that opening alone
  // does not mark it as changed.
  const isChanged = async () => (await app.call<RecentProject>('projects.open', path)).changed;
  expect(await isChanged()).toBe(false);
  await app.run('void desktop.watcher.onChange((change) => (window.change = change))');
  await app.call('watcher.start', path);
  const file = 'compositions/timetable.html';
  const html = await readFile(join(path, file), 'utf8');
  // Puts a new element right after the first tag with a composition id, writing to disk as an
  // outside editor would.
  await writeWhole(join(path, file), html.replace(/(<[^<>]*data-composition-id[^<>]*>)/, '$1<p id="late">Late</p>'));
  // The change must name the edited composition and `index.html` too, along with the one element
  // that is new.
  const change = { elements: [{ file, id: 'late' }], films: [file, 'index.html'] };
  await until(async () => expect(await app.run('window.change')).toMatchObject(change));
  await until(async () => expect(await isChanged()).toBe(true));
  await app.call('watcher.stop');
  expect(await app.call('projects.trash', [path])).toMatchObject({ trashed: [path] });
});

test('a plan makes its ticked projects, and sets an agent to work in each', async () => {
  const { path } = await app.call<RecentProject>('projects.create', 'Planner', { film: 'first-boat-to-holm' });
  const id = await app.call<string>('agent.run', path, 'red', 'claude', null, {});
  await until(async () => expect((await jobsOf(path))[0]!.status).toBe('done'));
  // Only `Planner` is ticked later. Its name is already taken by the project that holds the plan,
  // so the new one becomes `Planner 2`.
  const projects = ['Planner', 'Unticked'].map((name) => ({ name, brief: 'red' }));
  // An agent that the person has added can plan, too.
  const own = { id: 'own-echo', label: 'Echo', command: 'cat', args: [] };
  await agentsOf(app.host).choice.change((before) => ({ ...before, own: [own] }));
  const plan = { title: 'Two more', projects, copy: true };
  // The plan is put straight into the finished run's record, so the test does not depend on an
  // agent writing one.
  Object.assign(runsOf(app.host).table.find(id)!, { engine: own.id, plan });
  const copy = app.at('Videos/Vantora/Planner 2');
  // The array must match in length as well, which proves that nothing was made for `Unticked`.
  expect(await app.call('agent.startPlan', id, path, ['Planner'])).toMatchObject([{ projectPath: copy }]);
  await until(async () =>
    expect((await jobsOf(copy))[0]).toMatchObject({ status: 'done', ask: 'red', engine: own.id }),
  );
});

test('projects follow to a newly chosen folder, but for one at work; its name is new at once, its folder afterwards', async () => {
  const [before, after] = [app.at('Videos/Vantora'), app.at('Drive')];
  const [planner, busy] = [join(before, 'Planner'), join(before, 'Planner 2')];
  // This run has to stay at work until the cancel near the end, as it is what holds the project
  // back from moving.
  const id = await app.call<string>('agent.run', busy, 'stubborn', 'claude', null, {});
  await until(async () => expect((await jobsOf(busy))[0]!.status).toBe('running'));
  // While the agent works only the name changes; the path stays, so the run keeps its folder.
  expect(await app.call('projects.rename', busy, 'Ferry')).toMatchObject({ name: 'Ferry', path: busy });

  await mkdir(after);
  // A folder that did not come through the chooser is turned down; after the choice below, the
  // same call is accepted.
  expect(await app.call('projects.setSaveFolder', after)).toContain('once more');
  app.recording.answer = () => [after];
  await app.call('projects.setSaveFolder', await app.call('projects.chooseSaveFolder'));
  // The three are `Old`, `Planner` and `Planner 2`. Two of them move, and the busy one is skipped.
  expect(await app.call('projects.folder')).toMatchObject({ path: after, left: [{ path: before, count: 3 }] });
  const film = await readFile(join(planner, 'index.html'), 'utf8');
  await app.call('projects.moveStart', [before]);
  await until(async () => expect((await app.call<MoveStatus>('projects.moveStatus')).phase).toBe('done'));
  expect(await app.call('projects.moveStatus')).toMatchObject({ moved: 2, skipped: [{ path: busy }] });

  // By its old path a page finds it still, with its history.
  const { path } = await app.call<RecentProject>('projects.open', planner);
  expect([path, await app.call('agent.undo', (await jobsOf(path))[0]!.id)]).toMatchObject([join(after, 'Planner'), {}]);
  // The undo worked at the new place: the page differs from what it was before the move.
  expect(await readFile(join(path, 'index.html'), 'utf8')).not.toBe(film);

  await app.call('agent.cancel', id);
  // With the run over, the put-off rename reaches the folder, and it is the one thing left in the
  // old place.
  await until(async () => expect(await readdir(before)).toEqual(['Ferry']));
});

test('a project of another tool is copied into a new one, with the guide by which an agent ports it', async () => {
  // Reads what the search test left in the page, so this test cannot run alone.
  const { remotion } = await app.run<FoundProjects>('window.found');
  const folders = remotion.map(({ sourcePath }) => sourcePath);
  expect(folders).toEqual([app.at('reel')]);
  // Set again because the move test left an answer that gives a folder instead of a button.
  app.recording.answer = () => 'Import';
  await app.call('projects.confirmFound', folders);
  const { path } = await app.call<RecentProject>('projects.create', 'reel', { convertFrom: folders[0] });
  expect(await readFile(join(path, 'remotion-src/src/index.ts'), 'utf8')).toBe('registerRoot(Root)');
  expect(await readdir(join(path, '.claude/skills'))).toContain('remotion-to-vantora');
});

test('folders and order are kept for every page, and outlive a damaged file', async () => {
  const order = {
    sort: { by: 'custom', custom: ['/b', '/a'] },
    folders: [{ id: '1', name: 'Ferries', paths: ['/a'] }],
  };
  expect(await app.call('projects.order')).toBeNull();
  await app.run('void desktop.projects.onOrdered((heard) => (window.ordered = heard))');
  // The last argument comes back as `by`, so a page can tell its own change from another's.
  await app.call('projects.keepOrder', order, 'this page');
  await until(async () => expect(await app.run('window.ordered')).toEqual({ order, by: 'this page' }));
  // Cuts the file off in the middle of its JSON; the order must still be given in full.
  await writeWhole(app.at('.data/project-order.json'), '{"sort"');
  expect(await app.call('projects.order')).toEqual(order);
});

test('what the person wrote and put in order goes along with a folder of which no page hears', async () => {
  const { path } = await app.call<RecentProject>('projects.create', 'Tern');
  const draft = { text: 'Slower, please', at: 5 };
  await app.call('drafts.keep', 'draft', path, draft);
  // Builds the same order around a given path, so that before and after differ in nothing but that
  // path.
  const orderOf = (at: string) => ({
    sort: { by: 'custom', custom: [at, '/a'] },
    folders: [{ id: '1', name: 'Birds', paths: [at] }],
  });
  await app.call('projects.keepOrder', orderOf(path), 'this page');
  await app.call('projects.rename', path, 'Gull');
  const to = join(dirname(path), 'Gull');
  await until(async () => expect(await app.call('projects.order')).toEqual(orderOf(to)));
  await until(async () => expect(await app.call('drafts.read', 'draft', to)).toEqual(draft));
  // A page that has not heard of it yet.
  await app.call('projects.keepOrder', orderOf(path), 'this page');
  // The stale page sent the old path, yet the kept order names the new one: the old path was
  // translated and did not overwrite the rename.
  expect(await app.call('projects.order')).toEqual(orderOf(to));
});
