import { storageState } from '@vantora/projects/storageState.ts';
import type { MoveStatus } from '@vantora/studio-contracts/projects/projectRecords.ts';
import type { RecentProject } from '@vantora/studio-contracts/projects/recentProject.ts';
import { runFile } from '@vantora/system/process/runFile.ts';
import { watch } from 'node:fs';
import { mkdir, mkdtemp, readFile, readdir, rm, writeFile } from 'node:fs/promises';
import { tmpdir } from 'node:os';
import { basename, join } from 'node:path';
import { setTimeout } from 'node:timers/promises';
import { afterEach, expect, test, vi } from 'vitest';
import { createWorkbench } from '../bench/workbench.ts';

let bench = createWorkbench();
afterEach(async () => {
  await bench.close();
  bench = createWorkbench();
});

const until = <Answer>(check: () => Promise<Answer>) => vi.waitFor(check, { timeout: 90_000, interval: 100 });

/** The real app in a tab; it is killed as by a power cut, but for what the disk has already been told. */
async function start(env: NodeJS.ProcessEnv = {}) {
  const { page, pid } = await bench.openApp({ env });
  const call = <Answer>(method: string, ...args: unknown[]) =>
    page.evaluate<Answer>(`desktop.projects.${method}(...${JSON.stringify(args)})`);
  return {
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
      // Until it is gone, the next start would take it for a running copy.
      await until(async () => expect(() => process.kill(pid, 0)).toThrow());
      await page.close();
    },
  };
}

// One story, since each start of the app takes seconds: every start finds what the kill before it has left.
test('a move to another drive, creations and a walk that are cut off, and a damaged list, lose nothing', async () => {
  const names = ['A', 'B', 'C'];
  const [home, old] = [await bench.place(), await bench.films(names)];
  const data = join(home, 'data');
  // Memory is another drive than the disk, where the system has enough of it as a folder.
  const isRoomy = (await storageState('/dev/shm/none')).state === 'ok';
  const root = await mkdtemp(join(isRoomy ? '/dev/shm' : tmpdir(), 'vantora-drive-'));
  bench.ends(() => rm(root, { recursive: true, force: true, maxRetries: 5 }));
  const env = { HOME: home, VANTORA_PROJECTS_ROOT: '' };
  const records = names.map((name) => ({ name, path: join(old, name), openedAt: new Date().toISOString() }));
  await mkdir(data);
  await writeFile(join(data, 'recents.json'), JSON.stringify(records));
  await writeFile(join(data, 'projects-folder.json'), JSON.stringify({ folder: root, previous: [old] }));

  /** The list and the folders agree, with nothing hidden or half beside them. Answers how many projects there are. */
  const allWhole = () =>
    until(async () => {
      const there = await Promise.all([root, old].map(async (at) => (await readdir(at)).map((name) => join(at, name))));
      expect(await app.paths()).toEqual(there.flat().sort());
      for (const path of there.flat())
        expect(await readdir(path)).toEqual(expect.arrayContaining(['index.html', 'project.json']));
      return there.flat().length;
    });

  let app = await start(env);
  /** A project that is in use at that moment stays, as it would for a person, who then asks again. */
  async function moveAll({ call } = app) {
    while ((await readdir(old)).length) {
      const { phase } = await call<MoveStatus>('moveStatus');
      if (phase !== 'checking' && phase !== 'moving') await call('moveStart', [old]);
      await setTimeout(100);
    }
  }
  await app.killAt(root, /^B$/, moveAll);
  app = await start(env);
  expect(await allWhole()).toBe(3);
  await moveAll();
  await until(async () => expect(await readdir(root)).toEqual(names));

  const createTen = (name: string) => Promise.all(Array.from({ length: 10 }, () => app.call('create', name)));
  await createTen('Film');
  expect(await allWhole()).toBe(13);

  await app.call('search', {});
  await app.killAt(root, /^Cut/, () => createTen('Cut'));
  await until(async () => expect(await walkersOf(home)).toEqual([]));
  const list = await readFile(join(data, 'recents.json'), 'utf8');
  await writeFile(join(data, 'recents.json'), list.slice(0, list.length / 2));
  app = await start(env);
  expect(await allWhole()).toBeGreaterThan(13);

  // A second start with a folder hands it to the first, which imports it.
  const outside = join(await bench.films(['Outside']), 'Outside');
  const { stdout } = await runFile(process.execPath, [join(process.env.VANTORA_PROGRAMS!, 'main.mjs'), outside], {
    env: { ...env, VANTORA_DESKTOP_DATA: data },
  });
  expect(stdout).toContain('Vantora is running');
  await until(async () => expect((await app.paths()).map((path) => basename(path))).toContain('Outside'));
});

async function walkersOf(home: string): Promise<string[]> {
  const found = (await readdir('/proc')).map(async (pid) => {
    const told = await Promise.all(['cmdline', 'environ'].map((name) => readFile(`/proc/${pid}/${name}`, 'utf8')));
    return told[0]!.includes('homeWalk.process') && told[1]!.includes(`HOME=${home}\0`) ? [pid] : [];
  });
  return (await Promise.all(found.map((one) => one.catch(() => [])))).flat();
}
