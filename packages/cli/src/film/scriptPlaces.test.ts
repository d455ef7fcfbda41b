/*
 * Checks how a failure reported by the browser leads back to a written file, without a browser.
 * The temporary project has a main page and one scene, while `played` and `textOf` stand for the
 * text the browser ran. Browser lines count from 0 and the places told count from 1, so the
 * numbers in each case differ by design.
 */
import { mkdtemp, mkdir, rm, writeFile } from 'node:fs/promises';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { afterAll, beforeAll, expect, test } from 'vitest';

import { createScriptPlaces } from './scriptPlaces.ts';

const address = 'http://127.0.0.1:4000/key/film/shown.html';
/** As it is played: other things stand before the film's own lines, and a scene is in it. */
const played = '<style></style>\n\n  missing.value = 1;\n  twice();\n  gone();';
const textOf = async () => '\nmissing.value = 1;\n';
let folder: string;
beforeAll(async () => {
  folder = await mkdtemp(join(tmpdir(), 'vna-places-'));
  await mkdir(join(folder, 'compositions'));
  const mount = '<div data-composition-id="a" data-composition-src="compositions/a.html" data-start="0"></div>';
  await writeFile(
    join(folder, 'index.html'),
    `<div data-composition-id="film" data-width="9" data-height="9">${mount}</div>\ntwice();\n`,
  );
  await writeFile(
    join(folder, 'compositions/a.html'),
    '<div data-composition-id="a">\n<script>\nmissing.value = 1;\ntwice();',
  );
});
afterAll(() => rm(folder, { recursive: true, force: true }));

test.each([
  { why: 'a line of a scene', url: address, lineNumber: 2, place: 'compositions/a.html, line 3' },
  { why: 'a line that stands twice', url: address, lineNumber: 3, place: undefined },
  { why: 'a line that no file has', url: address, lineNumber: 4, place: undefined },
  {
    why: "a script's own file",
    url: address.replace('shown.html', 'my%20code.js'),
    lineNumber: 6,
    place: 'my code.js, line 7',
  },
  { why: 'a script that waited for fonts', scriptId: '9', lineNumber: 1, place: 'compositions/a.html, line 3' },
  { why: 'a library from elsewhere', url: 'https://cdn.example/lib.js', lineNumber: 6, place: undefined },
])('a script that fails is found again: $why', async ({ place, ...thrown }) => {
  expect(await createScriptPlaces({ folder, played, address, textOf, composition: 'index.html' })(thrown)).toBe(place);
});
