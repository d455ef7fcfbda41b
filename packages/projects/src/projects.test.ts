/*
 * Checks how projects are made, copied, named, found, moved and cleaned up, mostly with real files
 * in a temporary folder. `root` is that folder, made anew before each test and deleted after it.
 * `maker` builds a project maker and its recents list inside `root`, and `write` lays out files
 * there. Tests then compare what lies on disk, what the list holds or what an error says.
 */
import { compositionFactsOf } from '@vantora/core/facts/compositionFacts.ts';
import { liftTimeLimits } from '@vantora/system/lifecycle/timeLimits.testkit.ts';
import {
  chmod,
  copyFile,
  cp,
  mkdir,
  mkdtemp,
  readFile,
  readdir,
  rename,
  rm,
  symlink,
  writeFile,
} from 'node:fs/promises';
import { tmpdir } from 'node:os';
import { dirname, join, relative } from 'node:path';
import sharp from 'sharp';
import { afterEach, beforeEach, expect, test } from 'vitest';

import { createRecents } from './list/recents.ts';
import { type ProjectMakerParts, createProjectMaker } from './createProject.ts';
import { sweepHalfWritten } from './halfWritten.ts';
import { readFolderManifest } from './manifest.ts';
import { moveNestedFilesUp } from './moving/moveNestedFilesUp.ts';
import { recordMove } from './moving/projectMover.ts';
import { createOpenProjects } from './openProjects.ts';
import { repairPackageScripts } from './packageScripts.ts';
import { projectIdOf } from './projectId.ts';
import { folderNameFrom, freeName, takenBy } from './projectNames.ts';
import { scanProjectSource } from './importing/scanSource.ts';
import { withRecordingFiles } from './recordingFiles.ts';
import { sweepStaleStaging } from './staging.ts';
import { createWarmProjects } from './warmProjects.ts';

const shipped = join(import.meta.dirname, '../../../app/resources/films');
/**
 * Empty until the first hook has run. The tables given to `test.each` are built earlier, while the
 * module loads, so they hold paths relative to `root` and the test bodies do the joining.
 */
let root = '';
beforeEach(() => liftTimeLimits());
beforeEach(async () => void (root = await mkdtemp(join(tmpdir(), 'projects-'))));
afterEach(() => rm(root, { recursive: true, force: true }));

/**
 * The maker and the returned `recents` share one list, so a test can read what `create` has
 * entered. The list's file lies beside `films`, not in it, which lets tests treat the entries of
 * `films` as the projects made. `more` is spread last and can replace any default part.
 */
function maker(more: Partial<ProjectMakerParts> = {}) {
  const films = join(root, 'films');
  const recents = createRecents({ file: () => join(root, 'recents.json'), projectsRoot: () => films });
  return {
    films,
    recents,
    ...createProjectMaker({ recents, placeForNew: async () => ({ folder: films }), filmsFolder: shipped, ...more }),
  };
}

async function write(files: Record<string, string>) {
  for (const [path, text] of Object.entries(files)) {
    // Makes the parent folders of each file, so a path such as `p/in/a/b.txt` needs no
    // preparation.
    await mkdir(join(root, path, '..'), { recursive: true });
    await writeFile(join(root, path), text);
  }
}

test('ten projects made at once are ten, whole, and in the list', async () => {
  const { create, films, recents } = maker();
  // All ten ask for the same name without waiting for each other, so a name looked up as free may
  // be wanted by another creation at that moment. The three checks catch a shared name, a lost or
  // additional folder, and a list entry overwritten by a parallel write. Both sides are sorted
  // because the order of finishing is not fixed.
  const made = await Promise.all(Array.from({ length: 10 }, () => create({ name: 'Film', source: 'test' })));
  expect(new Set(made.map(({ name }) => name)).size).toBe(10);
  expect((await readdir(films)).sort()).toEqual(made.map(({ name }) => name).sort());
  expect((await recents.read()).map(({ path }) => path).sort()).toEqual(made.map(({ path }) => path).sort());
});

test('a blank project is taken from those made ahead, and built when that one is gone', async () => {
  const folder = join(root, 'warm');
  const lines: string[] = [];
  // Writes a `guide` file and reports its version as `by`. The manifest's `skillVersions` thus
  // shows which way a project was made: `ahead` by the warm store, `now` by the maker itself.
  const guide = (by: string) => (project: string) => writeFile(join(project, 'guide'), by).then(() => ({ guide: by }));
  await write({ 'warm/of an earlier launch': '' });
  const warm = createWarmProjects({ folder, prepare: guide('ahead'), log: (line) => lines.push(line) });
  const { create } = maker({ takeWarm: warm.take, copySkills: guide('now') });
  await warm.arm();
  // At this point `root` holds nothing but `warm`: making a project ahead must not create the
  // films folder.
  expect([(await readdir(folder)).length, await readdir(root)]).toEqual([2, ['warm']]);
  const { path, manifest } = await create({ name: 'Film', source: 'test' });
  expect(manifest.skillVersions).toEqual({ guide: 'ahead' });
  expect(await readdir(path)).toEqual(['guide', 'index.html', 'meta.json', 'project.json']);
  // Arms the store again and then deletes its folder from under it. The next `create` must notice
  // that the prepared project is gone, build one with `now`, and leave exactly one line in the
  // log.
  await warm.discard().then(warm.arm);
  await rm(folder, { recursive: true });
  expect((await create({ name: 'Film', source: 'test' })).manifest.skillVersions).toEqual({ guide: 'now' });
  expect(lines).toEqual([expect.stringContaining('a ready project was unusable')]);
  await warm.discard();
});

test('a project begins with media as pages can show them, also from bytes', async () => {
  // A TIFF made in memory stands for media that arrives as bytes. Its name also carries `../`, yet
  // the file has to land in `assets`, converted to JPEG or PNG, and be named in the page by its
  // encoded address.
  const bytes = await sharp({ create: { width: 8, height: 8, channels: 3, background: 'red' } })
    .tiff()
    .toBuffer();
  const make = (media: string[]) => maker().create({ name: 'Film', media, source: 'test' });
  const { path } = await withRecordingFiles([{ name: '../Scan.TIFF', bytes }], make);
  const [name] = await readdir(join(path, 'assets'));
  expect(name).toMatch(/Scan\.(jpg|png)$/);
  expect(await readFile(join(path, 'index.html'), 'utf8')).toContain(`src="assets/${encodeURIComponent(name!)}"`);
});

test.each([
  { script: 'node \\"/An app/vantora.mjs\\" check && echo ok', after: 'npx --yes tool@1 check && echo ok' },
  { script: 'node --no-warnings /App/vantora.mjs; ls', after: 'npx --yes tool@1; ls' },
  { script: 'node tools/vantora.mjs check', after: 'node tools/vantora.mjs check' },
])('scripts that name the tool inside an app run the published one: $script', async ({ script, after }) => {
  // The expected file is built by the same function as the input, with tabs and a closing line
  // break, so the comparison also fails if the repair reformats the JSON. The last row has a
  // relative path to a script of the project's own and must stay as it is.
  const text = (check: string) => `{\n\t"scripts": {\n\t\t"check": "${check}"\n\t}\n}\n`;
  await write({ 'package.json': text(script) });
  await repairPackageScripts(root, 'tool@1');
  expect(await readFile(join(root, 'package.json'), 'utf8')).toBe(text(after));
});

test('of a write that was cut short nothing stays, once nobody can be at it', async () => {
  // The two swept names share a dot, a UUID and `.tmp`, one being a file and the other a folder
  // with content. `.own.tmp` has no UUID and must outlast both sweeps.
  const half = '.b75c627c-0271-426c-9940-7b97bf061b99.tmp.html';
  const render = half.replace('html', 'render-1');
  await write({ [`scenes/${half}`]: '', [`scenes/${render}/film.mp4`]: '', 'scenes/.own.tmp': '' });
  await sweepHalfWritten(root);
  expect(await readdir(join(root, 'scenes'))).toEqual([half, render, '.own.tmp']);
  // The second argument moves the sweep's clock on by 86,400,000 ms, which is one day. The same
  // entries that were too fresh for the first sweep are now old enough to go.
  await sweepHalfWritten(root, Date.now() + 86_400_000);
  expect(await readdir(join(root, 'scenes'))).toEqual(['.own.tmp']);
});

test('a failed creation leaves nothing behind', async () => {
  // Three failures at different points: a file that is no video, a path with nothing at it, and a
  // film name that leads out of the films folder. `broken.mp4` lies in `root` itself, so it
  // doesn't disturb the final check that `films` is empty.
  const { create, films } = maker();
  await write({ 'broken.mp4': 'no video' });
  const media = [join(root, 'broken.mp4')];
  await expect(create({ name: 'Film', media, source: 'test' })).rejects.toThrow(
    "“broken.mp4” can't be read as a video",
  );
  await expect(create({ name: 'Film', media: [join(root, 'gone.mp4')], source: 'test' })).rejects.toThrow(
    'Could not create the project: Nothing is at',
  );
  await expect(create({ name: 'Film', film: '../films', source: 'test' })).rejects.toThrow('does not come with');
  expect(await readdir(films)).toEqual([]);
});

test('a project is found by the id that it had before its folder moved, until another one lies there', async () => {
  const { create, recents } = maker();
  const open = createOpenProjects(recents);
  const { path: from } = await create({ name: 'Ferry', source: 'test' });
  const { id } = open.register(from);
  const to = join(dirname(from), 'Harbour');
  await rename(from, to);
  // The move is made known in two places after the rename: the recents list and the open projects.
  // The old id then answers with the new folder and that folder's own id.
  await recordMove(recents, { from, to });
  open.moved(from, to);
  expect(await open.byId(id)).toEqual({ id: projectIdOf(to), dir: to });
  // `Ferry` is free again after the rename, so the new project takes the old path and with it the
  // old id. The id must now lead there and no longer to `Harbour`.
  await create({ name: 'Ferry', source: 'test' });
  expect(await open.byId(id)).toEqual({ id, dir: from });
});

test('what a killed copy of the app was building goes, what is not ours stays', async () => {
  // A staging folder's name holds the id of the process that made it. 2 ** 22 + 1 is above the
  // highest id that Linux hands out, so that process can't be running, whereas the parent of this
  // test process is.
  const [dead, living] = [`.vantora-staging-${2 ** 22 + 1}-a`, `.vantora-staging-${process.ppid}-b`];
  const marker = 'vantora-staging-v2\n';
  const placed = join(root, 'Film');
  // Three folders of the dead process must go: one half built, one that had begun placing `Film`,
  // and one with a marker still empty. The living process's folder stays, and so does the `person`
  // one, which has a similar name but no marker. `Film` stays too, and its path is the only one
  // handed to the callback.
  await write({
    [`${dead}/.vantora-staging`]: marker,
    [`${dead}placed/.vantora-staging`]: marker,
    [`${dead}placed/.vantora-placing`]: placed,
    'Film/index.html': '',
    [`${dead}/project/index.html`]: 'half',
    [`${dead}early/.vantora-staging`]: '',
    [`${living}/.vantora-staging`]: marker,
    '.vantora-staging-person/mine.txt': 'text',
  });
  const found: string[] = [];
  await sweepStaleStaging(root, async (path) => void found.push(path));
  expect((await readdir(root)).sort()).toEqual([living, '.vantora-staging-person', 'Film']);
  expect(found).toEqual([placed]);
});

test('a film of media plays its videos one after the other, everything else from the start', async () => {
  const { create } = maker();
  const talk = join(import.meta.dirname, '../../../dev/films/frames/assets/numbered.mp4');
  const music = join(shipped, 'first-boat-to-holm/assets/morning.m4a');
  await copyFile(talk, join(root, 'Take "1".mp4'));
  // The same video is given twice with music between them, once under a name with quotation marks
  // that would end an HTML attribute early if left unescaped.
  const { path } = await create({ name: 'Film', media: [join(root, 'Take "1".mp4'), music, talk], source: 'test' });
  const html = await readFile(join(path, 'index.html'), 'utf8');
  const clips = [
    ...html.matchAll(/src="(assets[^"]+)".*data-start="([\d.]+)" data-duration="([\d.]+)" data-track-index="(\d)"/g),
  ];
  // Each clip becomes start, seconds and track. Both videos are on track 0 and the music is on
  // track 1 from 0. If the video ran 5 seconds, the second would start at 5 and the videos would
  // end at 10, so the film lasts 10 seconds or as long as the music, whichever is more.
  const [first, sound, second] = clips.map(([, , start, seconds, track]) => [start, seconds, track].map(Number));
  expect([first![0], first![2], sound![0], sound![2], second![2]]).toEqual([0, 0, 0, 1, 0]);
  expect(second![0]).toBe(first![1]);
  for (const [, source] of clips) await readFile(join(path, decodeURIComponent(source!)));
  expect(compositionFactsOf(html)?.duration).toBeCloseTo(Math.max(first![1]! * 2, sound![1]!), 2);
});

test('a copy has the same files, its comments and words too, and a name of its own', async () => {
  const { create, duplicate } = maker();
  const film = await create({ name: 'Holm', film: 'first-boat-to-holm', source: 'test' });
  const records = ['comments/events.jsonl', 'comments/pictures/a.jpg', 'transcripts/ab.json', 'transcription.json'];
  // `write` takes paths from `root`, hence the detour through `relative` to reach the project's
  // `.vantora` folder.
  for (const file of [...records, 'brand-kit.json', 'render-outputs.json', 'recipes/parts/ab'])
    await write({ [relative(root, join(film.path, '.vantora', file))]: '{}' });
  const copy = await duplicate(film.path);
  expect(copy.manifest).toMatchObject({ name: 'Holm 2', createdBy: 'Vantora' });
  expect(copy.manifest.film).toBeUndefined();
  // Walks the source and reads each file's counterpart, so a file missing from the copy fails the
  // read and a changed one fails the comparison. `project.json` is skipped because the copy has
  // its own name there and no `film`.
  for (const file of await readdir(film.path, { recursive: true, withFileTypes: true })) {
    if (!file.isFile() || file.name === 'project.json') continue;
    const path = relative(film.path, join(file.parentPath, file.name));
    expect((await readFile(join(copy.path, path))).equals(await readFile(join(film.path, path)))).toBe(true);
  }
});

test('the manifest of a copy is its own, also where the source’s is a link to a file elsewhere', async () => {
  const { create, duplicate } = maker();
  const { path } = await create({ name: 'Holm', source: 'test' });
  await write({ 'settings.json': '{}' });
  await rm(join(path, 'project.json'));
  // The source's manifest is now a link to a file outside the project. Were the link copied and
  // then written through, `settings.json` would change, so its text is compared at the end.
  await symlink(join(root, 'settings.json'), join(path, 'project.json'));
  expect((await readFolderManifest((await duplicate(path)).path)).name).toBe('Holm 2');
  expect(await readFile(join(root, 'settings.json'), 'utf8')).toBe('{}');
});

test('a project that the list cannot take is not left in the folder', async () => {
  const { films, recents } = maker();
  // Only `touch` is replaced, so the creation gets as far as entering the project in the list and
  // fails there. The `ENOSPC` code has to come out as words for a person, and the project folder
  // has to be gone again.
  const { create } = createProjectMaker({
    recents: { ...recents, touch: () => Promise.reject(Object.assign(new Error('full'), { code: 'ENOSPC' })) },
    placeForNew: async () => ({ folder: films }),
    filmsFolder: shipped,
  });
  await expect(create({ name: 'Film', source: 'test' })).rejects.toThrow('the disk is full');
  expect(await readdir(films)).toEqual([]);
});

// `folderNameFrom` cleans what was typed, and an empty answer means that nothing usable was left.
// `con.mp4` gets an addition because Windows reserves `con` whatever extension follows. The 150
// letters are cut to 100 whole ones.
test.each([
  ['a plain name', 'First boat', 'First boat'],
  ['a sentence with signs that no folder may hold', ' What if: "a/b"? ', 'What if - a-b'],
  ['a way out of the folder', '../../etc', 'etc'],
  ['a hidden or closing dot', '.film.', 'film'],
  ['a device on Windows', 'con.mp4', 'con.mp4 film'],
  ['nothing but signs', '???', ''],
  ['a name that is too long, cut between letters', 'ä'.repeat(150), 'ä'.repeat(100)],
])('names: %s', (_why, typed, name) => expect(folderNameFrom(typed)).toBe(name));

// With `fromBase`, a closing number is counted on if the name without it is taken too: `Film 2`
// leads to `Film 3` in the first row, where `film` matches despite its case, but to `Film 2 2` in
// the third, where it is missing. The last row shortens the name to 254 characters, so that with `
// 2` it is 256 again.
test.each([
  [true, ['film', 'Film 2'], 'Film 2', 'Film 3'],
  [false, ['film', 'Film 2'], 'Film 2', 'Film 2 2'],
  [true, ['Film 2'], 'Film 2', 'Film 2 2'],
  [true, ['x'.repeat(256)], 'x'.repeat(256), `${'x'.repeat(254)} 2`],
])('free names (from the base: %s)', (fromBase, taken, wanted, free) => {
  expect(freeName(wanted, takenBy(taken), fromBase)).toBe(free);
});

// `told` is a part of the expected message. The last two rows differ in kind: `[]` is valid JSON
// of the wrong shape, while the other text breaks off in the middle.
test.each<{ why: string; files: Record<string, string>; told: string }>([
  { why: 'one folder down', files: { 'p/in/index.html': '', 'p/in/meta.json': '{}' }, told: 'one folder down, in in' },
  {
    why: 'two inside',
    files: { 'p/a/index.html': '', 'p/a/meta.json': '{}', 'p/b/index.html': '', 'p/b/meta.json': '{}' },
    told: 'a, b',
  },
  { why: 'no page', files: { 'p/notes.txt': '' }, told: 'no index.html' },
  { why: 'a list as manifest', files: { 'p/index.html': '', 'p/project.json': '[]' }, told: "can't be read" },
  { why: 'half a manifest', files: { 'p/index.html': '', 'p/project.json': '{"na' }, told: "can't be read" },
])('no project: $why', async ({ files, told }) => {
  await write(files);
  await expect(readFolderManifest(join(root, 'p'))).rejects.toThrow(told);
});

test.each<{ why: string; files?: Record<string, string>; link?: string; moves: boolean }>([
  { why: 'moves', files: {}, moves: true },
  { why: 'stays beside files of the person', files: { 'p/own.txt': '' }, moves: false },
  { why: 'stays when a link would break', link: '../../other', moves: false },
])('files one folder down: $why', async ({ files = {}, link, moves }) => {
  await write({ 'p/in/index.html': 'film', 'p/in/a/b.txt': '', other: '', ...files });
  // From `p/in`, `../../other` leads to `other` in `root`. One folder higher, the same link would
  // point outside `root`, so the files have to stay where they are.
  if (link) await symlink(link, join(root, 'p/in/link'));
  expect(await moveNestedFilesUp(join(root, 'p'), join(root, 'p/in'), async () => true)).toBe(moves);
  expect(await readFile(join(root, moves ? 'p/index.html' : 'p/in/index.html'), 'utf8')).toBe('film');
});

test('a search finds projects behind links once, and not the whole disk', async () => {
  await cp(join(shipped, 'first-boat-to-holm'), join(root, 'shelf/Holm'), { recursive: true });
  await symlink(join(root, 'shelf/Holm'), join(root, 'shelf/Again'));
  // Following this link would lead the search through the whole disk. `truncated: false` shows
  // that it ended by itself, and the count of 1 that `Again` and `Holm` were taken as one project.
  // The folder without permissions must not make the search fail.
  await symlink('/', join(root, 'shelf/disk'));
  await mkdir(join(root, 'shelf/closed'));
  await chmod(join(root, 'shelf/closed'), 0);
  const { projects, truncated } = await scanProjectSource(join(root, 'shelf'));
  expect({ count: projects.length, truncated }).toEqual({ count: 1, truncated: false });
});
