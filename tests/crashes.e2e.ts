import { storageState } from '@vantora/agent-runtime/projects/storageState.ts';
import type { MoveStatus } from '@vantora/studio-contracts/projects/projectRecords.ts';
import type { RecentProject } from '@vantora/studio-contracts/projects/recentProject.ts';
import { runFile } from '@vantora/system/process/runFile.ts';
import { watch } from 'node:fs';
import { mkdir, mkdtemp, readFile, readdir, rm, writeFile } from 'node:fs/promises';
import { tmpdir } from 'node:os';
import { basename, join } from 'node:path';
import { afterEach, expect, test, vi } from 'vitest';
import { createStudio } from '../bench/studio.ts';

let studio = createStudio();
afterEach(async () => {
  await studio.close();
  studio = createStudio();
});

const until = (check: () => Promise<unknown>) => vi.waitFor(check, { timeout: 60_000, interval: 100 });

/** The real app in a tab; it is killed as by a power cut, but for what the disk has already been told. */
async function start(env: NodeJS.ProcessEnv = {}) {
  const { page, pid } = await studio.openApp({ env });
  const call = <Answer>(method: string, ...args: unknown[]) =>
    page.evaluate<Answer>(`desktop.projects.${method}(...${JSON.stringify(args)})`);
  return {
    page,
    call,
    paths: async () => (await call<RecentProject[]>('list')).map(({ path }) => path).sort(),
    /** Kills it the moment that something of such a name comes or goes in the folder. */
    async killAt(folder: string, name: RegExp, begin: () => Promise<unknown>) {
      const watcher = watch(folder);
      const killed = new Promise<void>((done) => {
        watcher.on('change', (_type, entry) => {
          if (!name.test(String(entry))) return;
          process.kill(pid, 'SIGKILL');
          watcher.close();
          done();
        });
      });
      begin().catch(() => {});
      await killed;
      await page.close();
    },
  };
}

async function expectWhole(projects: string[]) {
  for (const path of projects)
    expect(await readdir(path)).toEqual(expect.arrayContaining(['index.html', 'project.json']));
}

test('creations that run at once or are cut off, and a damaged list, cost no project and leave no half one', async () => {
  const [root, data] = [await studio.films([]), join(await studio.place(), 'data')];
  const inRoot = async () => (await readdir(root)).map((name) => join(root, name)).sort();
  let app = await start();
  const createTen = (name: string) => Promise.all(Array.from({ length: 10 }, () => app.call('create', name)));
  await createTen('Film');
  expect(await app.paths()).toHaveLength(10);
  expect(await app.paths()).toEqual(await inRoot());

  await app.killAt(root, /^Cut/, () => createTen('Cut'));
  const list = await readFile(join(data, 'recents.json'), 'utf8');
  await writeFile(join(data, 'recents.json'), list.slice(0, list.length / 2));
  app = await start();
  await until(async () => expect(await app.paths()).toEqual(await inRoot()));
  expect((await inRoot()).length).toBeGreaterThan(10);
  await expectWhole(await inRoot());
});

test('a move to another drive and a walk that are cut off lose nothing and leave nothing running', async () => {
  const names = ['A', 'B', 'C'];
  const [home, old] = [await studio.place(), await studio.films(names)];
  // Memory is another drive than the disk, where the system has enough of it as a folder.
  const isRoomy = (await storageState('/dev/shm/none')).state === 'ok';
  const root = await mkdtemp(join(isRoomy ? '/dev/shm' : tmpdir(), 'vantora-drive-'));
  studio.ends(() => rm(root, { recursive: true, force: true }));
  const env = { HOME: home, VANTORA_PROJECTS_ROOT: '' };
  const records = names.map((name) => ({ name, path: join(old, name), openedAt: new Date().toISOString() }));
  await mkdir(join(home, 'data'));
  await writeFile(join(home, 'data/recents.json'), JSON.stringify(records));
  await writeFile(join(home, 'data/projects-folder.json'), JSON.stringify({ folder: root, previous: [old] }));

  let app = await start(env);
  await app.killAt(root, /^B$/, () => app.call('moveStart', [old]));
  app = await start(env);
  await until(async () => {
    const there = await Promise.all([root, old].map(async (at) => (await readdir(at)).map((name) => join(at, name))));
    expect(await app.paths()).toEqual(there.flat().sort());
    expect(there.flat()).toHaveLength(names.length);
  });
  await app.call('moveStart', [old]);
  await until(async () => expect((await app.call<MoveStatus>('moveStatus')).phase).toBe('done'));
  expect([await readdir(old), await readdir(root)]).toEqual([[], names]);
  await expectWhole(await app.paths());

  // A second start with a folder hands it to the first, which imports it.
  const outside = join(await studio.films(['Outside']), 'Outside');
  const again = () =>
    runFile(process.execPath, [join(process.env.VANTORA_PROGRAMS!, 'main.mjs'), outside], {
      env: { ...env, VANTORA_DESKTOP_DATA: join(home, 'data') },
    });
  await app.call('search', {});
  await app.killAt(join(home, 'data'), /^recents/, () => app.call('organize', join(root, 'A'), 'pinned', true));
  app = await start(env);
  expect((await again()).stdout).toContain('Vantora is running');
  expect((await app.paths()).map((path) => basename(path)).sort()).toEqual([...names, 'Outside']);
  await until(async () => expect(await walkersOf(home)).toEqual([]));
});

async function walkersOf(home: string): Promise<string[]> {
  const found = (await readdir('/proc')).map(async (pid) => {
    const told = await Promise.all(['cmdline', 'environ'].map((name) => readFile(`/proc/${pid}/${name}`, 'utf8')));
    return told[0]!.includes('homeWalk.process') && told[1]!.includes(`HOME=${home}\0`) ? [pid] : [];
  });
  return (await Promise.all(found.map((one) => one.catch(() => [])))).flat();
}
