/*
 * Runs the style library on real temporary folders. The helper builds a small package anew for
 * each save, as a run would hand it over, and the tests then look at both the library's answers
 * and what is left on disk. A second library on the same folder stands for a restarted app, since
 * mending is done once per library.
 */
import { mkdir, mkdtemp, readdir, rename, writeFile } from 'node:fs/promises';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { expect, test } from 'vitest';
import { createStyleLibrary, StyleNameTaken } from './styleLibrary.ts';

async function openLibrary() {
  const root = await mkdtemp(join(tmpdir(), 'styles-'));
  const folder = join(root, 'styles');
  async function save(name: string, text: string, replaceId?: string) {
    const packageDir = await mkdtemp(join(root, 'made-'));
    await mkdir(join(packageDir, 'parts'));
    await writeFile(join(packageDir, 'template.md'), text);
    await writeFile(join(packageDir, 'parts/title.html'), '<h1>');
    return library.save({ name, projectPath: '/films/ferry', packageDir, replaceId });
  }
  const library = createStyleLibrary(folder);
  return { folder, library, save };
}

test('a style is kept, replaced under its id, named anew and removed', async () => {
  const { folder, library, save } = await openLibrary();
  const { id } = await save(' Ferry\n look ', 'old');
  // The first name was kept as "Ferry look"; case does not set two names apart.
  await expect(save('ferry look', 'other')).rejects.toThrow(StyleNameTaken);
  expect(await save('Ferry look', 'new', id)).toMatchObject({ id, name: 'Ferry look' });
  expect([await library.files(id), await library.readFile(id, 'template.md')]).toEqual([
    ['parts/title.html', 'template.md'],
    'new',
  ]);
  // The record lies beside the package folder, so this path would leave the package.
  await expect(library.readFile(id, '../style.json')).rejects.toThrow('not a path inside');
  await library.rename(id, 'Boats');
  await library.follow('/films/ferry', '/films/boats');
  expect(await createStyleLibrary(folder).ofProject('/films/boats')).toMatchObject([{ id, name: 'Boats' }]);
  await library.remove(id);
  // This is no style id, so it is refused before a path is made of it.
  await expect(library.find('../..')).rejects.toThrow('no longer saved');
  expect(await readdir(folder)).toEqual([]);
});

test('a style that waited for its new one when the app was killed is there again', async () => {
  const { folder, save } = await openLibrary();
  const { id } = await save('Ferry', 'old');
  // The state between the two renames of a replacement: the old style is set aside and nothing has
  // its place yet.
  await rename(join(folder, id), join(folder, `.replacing-${id}`));
  await mkdir(join(folder, '.saving-half'));
  const later = createStyleLibrary(folder);
  expect([await later.readFile(id, 'template.md'), await readdir(folder)]).toEqual(['old', [id]]);
});
