import { mkdir, mkdtemp, readFile, rm, writeFile } from 'node:fs/promises';
import { tmpdir } from 'node:os';
import { dirname, join } from 'node:path';
import { expect, onTestFinished, test, vi } from 'vitest';
import { createSignatures } from '../files/signature.ts';
import { compileFilm } from './buildPreview.ts';
import { createIdStamps } from './stampIds.ts';

// Rights would not keep out an administrator who runs the tests.
vi.mock('node:fs/promises', async (importReal) => {
  const real = await importReal<typeof import('node:fs/promises')>();
  const guarded =
    (read: (...given: never[]) => unknown) =>
    (...given: never[]) =>
      String(given[0]).includes('foreign')
        ? Promise.reject(Object.assign(new Error('EACCES'), { code: 'EACCES' }))
        : read(...given);
  return { ...real, readdir: guarded(real.readdir), readFile: guarded(real.readFile), open: guarded(real.open) };
});

test.each(['foreign.json', 'foreign.html', 'foreign/a.png'])(
  'a film is shown and can be edited beside %s, which may not be read',
  async (path) => {
    const project = await mkdtemp(join(tmpdir(), 'unreadable-'));
    onTestFinished(() => rm(project, { recursive: true }));
    await mkdir(dirname(join(project, path)), { recursive: true });
    await writeFile(join(project, path), '');
    await writeFile(join(project, 'index.html'), '<div data-composition-id="film"><h1>Dawn</h1></div>');
    await createSignatures()(project);
    const parts = { secondsOf: async () => 0, libraryBase: '' };
    expect(await compileFilm(parts, project, { path: 'index.html', capture: false })).toContain('Dawn');
    await createIdStamps()(project, (_paths, write) => write());
    expect(await readFile(join(project, 'index.html'), 'utf8')).toContain('data-vna-id');
  },
);
