/*
 * Opens one new project twice at the same time and checks that its page is given ids by only one
 * of the two.
 */
import { mkdtemp, rm, writeFile } from 'node:fs/promises';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { expect, onTestFinished, test } from 'vitest';
import { createIdStamps } from '../preview/stampIds.ts';
import { createProjectHistories } from './projectHistories.ts';

test('a new film that is opened twice at once gets its ids once: those that the first page shows', async () => {
  const base = await mkdtemp(join(tmpdir(), 'amended-'));
  onTestFinished(() => rm(base, { recursive: true }));
  await writeFile(join(base, 'index.html'), '<div data-composition-id="main"><p>Holm</p></div>');
  const histories = createProjectHistories({
    root: () => join(base, 'histories'),
    ownerUrl: () => '',
    onStep() {},
  });
  // Each call makes its own stamper, so the two share only `histories`, whose `amend` has to run
  // their writes one after the other.
  const open = () => createIdStamps()(base, (paths, write) => histories.amend(base, paths, write));
  const stamped = await Promise.all([open(), open()]);
  // The later one finds the ids in place and adds no file to the list.
  expect(stamped.flatMap((one) => one?.written)).toEqual(['index.html']);
});
