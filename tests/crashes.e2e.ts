import { storageState } from '@vantora/projects/storageState.ts';
import type { MoveStatus } from '@vantora/studio-contracts/projects/projectRecords.ts';
import { runFile } from '@vantora/system/process/runFile.ts';
import { mkdir, mkdtemp, readFile, readdir, rm, writeFile } from 'node:fs/promises';
import { tmpdir } from 'node:os';
import { basename, join } from 'node:path';
import { setTimeout } from 'node:timers/promises';
import { afterEach, expect, test } from 'vitest';
import { createWorkbench } from '../bench/workbench.ts';
import { openKilledApp, until } from './killedApp.testkit.ts';

let bench = createWorkbench();
afterEach(async () => {
  await bench.close();
  bench = createWorkbench();
});

const start = (env?: NodeJS.ProcessEnv) => openKilledApp(bench, env);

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
      const { phase } = await call<MoveStatus>('projects.moveStatus');
      if (phase !== 'checking' && phase !== 'moving') await call('projects.moveStart', [old]);
      await setTimeout(100);
    }
  }
  await app.killAt(root, /^B$/, moveAll);
  app = await start(env);
  expect(await allWhole()).toBe(3);
  await moveAll();
  await until(async () => expect(await readdir(root)).toEqual(names));

  const createTen = (name: string) => Promise.all(Array.from({ length: 10 }, () => app.call('projects.create', name)));
  await createTen('Film');
  expect(await allWhole()).toBe(13);

  await app.call('projects.search', {});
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
