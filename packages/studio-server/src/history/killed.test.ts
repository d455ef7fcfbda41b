/*
 * Kills a child process partway through replacing three pages, then checks from this process what
 * is left on disk and whether it can be repaired. The child gets its code as a string, with
 * `rename` patched so that it dies just before a chosen page is replaced. The order matters: the
 * half-done state is read first, then the cut-short write is taken back, and only then is the
 * history opened and restored to its start.
 */
import { runFile } from '@vantora/system/process/runFile.ts';
import { mkdir, mkdtemp, readFile, rm, writeFile } from 'node:fs/promises';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { expect, onTestFinished, test } from 'vitest';
import { takeBackCutShortWrite } from '../files/cutShortWrites.ts';
import { openFileHistory } from './fileHistory.ts';
import { historyStart, PERSON } from './steps.ts';

const pages = ['a.html', 'b.html', 'c.html'];
/**
 * A quoted absolute URL, ready to stand in an `import()`: code passed with `-e` has no location
 * beside this file to resolve from.
 */
const moduleAt = (path: string) => JSON.stringify(new URL(path, import.meta.url).href);

/** Writes three pages and undoes that; it is killed when a page is to take its place for the `nth` time. */
const scriptFor = (place: { project: string; root: string }, nth: number) => `
  import files from 'node:fs/promises';
  import { syncBuiltinESMExports } from 'node:module';
  const { rename } = files;
  let count = 0;
  files.rename = (from, to) => {
    if (/\\/[a-c]\\.html$/.test(to) && ++count === ${nth}) process.kill(process.pid, 'SIGKILL');
    return rename(from, to);
  };
  syncBuiltinESMExports();
  const { openFileHistory } = await import(${moduleAt('fileHistory.ts')});
  const { createProjectWrites } = await import(${moduleAt('../files/projectWrites.ts')});
  const place = ${JSON.stringify(place)};
  const history = await openFileHistory({ ...place, onError() {} });
  const edits = ${JSON.stringify(pages)}.map((path) => ({ path, before: 'old', after: 'new' }));
  await createProjectWrites({ historyOf: async () => history }).write(place.project, { label: 'Edit' }, edits);
  await history.step('undo', { kind: 'person' });`;

test.each([
  { during: 'a write', nth: 2, left: ['new', 'old', 'old'], opened: 'old' },
  { during: 'an undo', nth: 5, left: ['old', 'new', 'new'], opened: 'new' },
])(
  'killed during $during: every file is whole, the film is as before once it is opened, and the history leads back',
  async ({ nth, left, opened }) => {
    const base = await mkdtemp(join(tmpdir(), 'killed-'));
    onTestFinished(() => rm(base, { recursive: true }));
    const place = { project: join(base, 'film'), root: join(base, 'histories') };
    await mkdir(place.project);
    for (const page of pages) await writeFile(join(place.project, page), 'old');
    const read = () => Promise.all(pages.map((page) => readFile(join(place.project, page), 'utf8')));

    const run = runFile(process.execPath, ['--import', 'tsx', '--input-type=module', '-e', scriptFor(place, nth)]);
    await expect(run).rejects.toThrow();
    expect(await read()).toEqual(left);
    await takeBackCutShortWrite(place.project);
    expect(await read()).toEqual([opened, opened, opened]);

    // No wait for an owner: the process that had the history open is already dead.
    const history = await openFileHistory({ ...place, ownerWaitMs: 0, onError() {} });
    await history.restore(historyStart, PERSON, 'Back');
    await history.close();
    expect(await read()).toEqual(['old', 'old', 'old']);
  },
  120_000,
);
