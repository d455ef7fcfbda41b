import { mkdtemp, readFile, rm, writeFile } from 'node:fs/promises';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { expect, onTestFinished, test, vi } from 'vitest';
import { placeFree } from './placeFree.ts';

vi.mock('node:fs/promises', async (real) => ({
  ...(await real<typeof import('node:fs/promises')>()),
  link: () => Promise.reject(Object.assign(new Error('EPERM'), { code: 'EPERM' })),
}));

test('on a disk without hard links files of one name that come at once are all kept', async () => {
  const project = await mkdtemp(join(tmpdir(), 'place-'));
  onTestFinished(() => rm(project, { recursive: true }));
  const names = ['a.txt', 'a.txt', 'a (2).txt', 'a.txt', 'a.txt'];
  const files = names.map((_, at) => join(project, `came-${at}`));
  await Promise.all(files.map((file) => writeFile(file, file)));
  const paths = await Promise.all(names.map((name, at) => placeFree(project, `assets/${name}`, files[at]!)));
  expect(await Promise.all(paths.map((path) => readFile(join(project, path!), 'utf8')))).toEqual(files);
});
