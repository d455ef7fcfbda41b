/*
 * Takes the HTML that the guides show to agents, lints it and renders two stills of it, to prove
 * that each example works as a film. The pages are gathered while the module loads, because
 * `test.each` needs them before any hook runs. The tests share one project folder with the media
 * of all examples and overwrite its index.html, so they have to run one after another.
 */
import { takeStills } from '@vantora/cli/render/takeStills.ts';
import { blankPage } from '@vantora/core/source/blankPage.ts';
import { lintProjectFolder } from '@vantora/studio-server/lint/lintProjectFolder.ts';
import { createMediaFacts } from '@vantora/studio-server/media/mediaFacts.ts';
import { cp, mkdtemp, readFile, readdir, rm, writeFile } from 'node:fs/promises';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { fileURLToPath } from 'node:url';
import sharp from 'sharp';
import { afterAll, beforeAll, expect, test } from 'vitest';
import { useRecordingBrowser } from './recordingBrowser.testkit.ts';

const root = fileURLToPath(new URL('..', import.meta.url));
/** Pieces leave the look to the film that they stand in. */
const light = '<style>#film { color: #fff; font-size: 90px; }</style>';
const guides = join(root, 'app/resources/skills');
const paths = (await readdir(guides, { recursive: true })).toSorted();
const recording = useRecordingBrowser();
let project: string;

/** The pages that agents are shown: whole films, and the pieces of films that stand in the texts. */
async function pagesOf(path: string): Promise<{ why: string; html: string }[]> {
  const text = await readFile(join(guides, path), 'utf8');
  if (path.endsWith('.html')) return [{ why: path, html: text }];
  // The lazy match ends a piece at the next fence. Whole documents stay as they are, while
  // fragments are set into a blank page with the light style. Counting starts at 1, so the second
  // piece of `a.md` is called `a.md, 2`.
  return [...text.matchAll(/```html\n([^]*?)```/g)].map(([, html = ''], index) => ({
    why: `${path}, ${index + 1}`,
    html: html.startsWith('<!doctype') ? html : blankPage({ name: 'A piece', elements: [light, html] }),
  }));
}

const pages = (await Promise.all(paths.filter((path) => /\.(?:html|md)$/.test(path)).map(pagesOf))).flat();

beforeAll(async () => {
  project = await mkdtemp(join(tmpdir(), 'vna-guides-'));
  await cp(join(root, 'dev/films/launch'), project, { recursive: true });
  await cp(join(root, 'dev/films/talk/assets'), join(project, 'assets'), { recursive: true });
  // The same footage is laid down under further names, so that examples find the files they refer
  // to.
  await cp(join(project, 'assets/talk.mp4'), join(project, 'assets/take.mp4'));
  await cp(join(root, 'dev/films/frames/assets/numbered.mp4'), join(project, 'assets/screen.mp4'));
});
afterAll(() => rm(project, { recursive: true, force: true }));

test.each(pages)('$why: has no mistakes, plays and moves', async ({ html }) => {
  await writeFile(join(project, 'index.html'), html);
  const { findings } = await lintProjectFolder(project, createMediaFacts(), 'index.html');
  const unused = 'audio_file_without_element'; // of the project, which holds the files of all examples
  expect(findings.filter(({ code }) => code !== unused)).toEqual([]);

  const warn = () => {}; // without a network other fonts take the place of those that are named
  // The signal gives up after four minutes.
  const request = { folder: project, signal: AbortSignal.timeout(240_000), warn, early: recording };
  const stills = await takeStills(request, [0.5, 2.5]);
  // Raw bytes of equal size can be compared directly, without the encoding of an image file in
  // between.
  const [early, late] = await Promise.all(stills.map((picture) => sharp(picture).resize(320).raw().toBuffer()));
  // The set holds byte values of the channels, not whole colours. An evenly filled picture has
  // four at most, one for each channel, and fails.
  expect(new Set(late).size, 'colours of a picture that shows something').toBeGreaterThan(8);
  expect(late!.equals(early!), 'stands still').toBe(false);
});
