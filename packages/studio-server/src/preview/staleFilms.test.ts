/*
 * Writes four small pages into a temporary folder and checks which compositions `staleFilms`
 * answers for a list of changed paths. The pages name one another, so one changed picture has to
 * lead up to the film's own page. A `null` stands for the whole film.
 */
import { mkdtemp, rm, writeFile } from 'node:fs/promises';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { expect, onTestFinished, test } from 'vitest';
import { staleFilms } from './staleFilms.ts';

const scene = (file: string) => `<div data-composition-src="${file}"></div>`;
/**
 * `a.html` and `inner.html` mount each other, so both the reading of pages and the walk up to
 * their hosts must end on a circle.
 */
const pages = {
  'index.html': `<script src="all.js"></script>${scene('a.html')}${scene('b.html')}`,
  'a.html': scene('inner.html'),
  'inner.html': `<img src="boat.png">${scene('a.html')}`,
  'b.html': `<script>fetch('words.txt')</script>`,
};

// Order counts in `stale`: `boat.png` gives `inner.html`, which names it, then its host `a.html`,
// then `index.html`.
test.each([
  { why: 'notes, exports and the project’s name', files: ['notes.md', 'renders/a.mp4', 'project.json'], stale: [] },
  { why: 'a logo of the brand that no page shows', files: ['assets/brand-kit/k/logo.png'], stale: [] },
  { why: 'a scene', files: ['b.html'], stale: ['b.html', 'index.html'] },
  { why: 'a picture deep in a scene', files: ['boat.png'], stale: ['inner.html', 'a.html', 'index.html'] },
  { why: 'a script of the whole film', files: ['all.js'], stale: null },
  { why: 'a text that a script reads', files: ['words.txt'], stale: null },
  { why: 'one file that no page names', files: ['b.html', 'data.json'], stale: null },
])('films after a change of $why', async ({ files, stale }) => {
  const project = await mkdtemp(join(tmpdir(), 'stale-'));
  onTestFinished(() => rm(project, { recursive: true }));
  for (const [name, html] of Object.entries(pages)) await writeFile(join(project, name), html);
  expect(await staleFilms(project, files)).toEqual(stale);
});
