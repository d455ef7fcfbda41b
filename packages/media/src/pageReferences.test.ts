/*
 * Checks on a real page in a temporary folder that a kept answer is reused while size and time
 * stay the same, and that a page that does not exist gives an empty list.
 */
import { mkdtemp, rm, utimes, writeFile } from 'node:fs/promises';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { expect, onTestFinished, test } from 'vitest';
import { pageReferences } from './pageReferences.ts';

test('a page is read again when its time has changed, and not before', async () => {
  const project = await mkdtemp(join(tmpdir(), 'vantora-references-'));
  onTestFinished(() => rm(project, { recursive: true }));
  const referencesWith = async (picture: string, second: number) => {
    // Both picture names are equally long, so the size never changes and the time alone decides.
    // The picture inside the HTML comment must not be listed.
    await writeFile(join(project, 'index.html'), `<img src="${picture}"><!-- <img src="old.png"> -->`);
    await utimes(join(project, 'index.html'), second, second);
    return pageReferences(project, 'index.html');
  };
  expect(await referencesWith('a.png', 100)).toEqual(['a.png']);
  expect(await referencesWith('b.png', 100)).toEqual(['a.png']);
  expect(await referencesWith('b.png', 200)).toEqual(['b.png']);
  expect(await pageReferences(project, 'gone.html')).toEqual([]);
});
