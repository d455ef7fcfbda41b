/*
 * Exercises the lessons package against the lesson content the app ships: each loaded lesson is
 * solved and checked, and then starting, downloading, progress, logos, check videos and notes are
 * tried on real files. The library is read at module level because `test.each` needs the list of
 * lessons while tests are still being collected. Everything a test writes goes under `root`, a
 * temporary folder that hooks make before it and remove after it. Media come from a local HTTP
 * server, and films from a function that writes a line of text, so counters can show how often
 * work was really done.
 */
import { createFolderReads } from '@vantora/projects/list/folderReads.ts';
import { withoutLessonProjects } from '@vantora/projects/list/lessonProjects.ts';
import type { HistoryStep } from '@vantora/studio-contracts/history/historyStep.ts';
import type { RecentProject } from '@vantora/studio-contracts/projects/recentProject.ts';
import { lessonCheckProblems } from '@vantora/studio-contracts/lessons/lessonCheckProblems.ts';
import { createHash } from 'node:crypto';
import { cp, mkdir, mkdtemp, readdir, readFile, rm, writeFile } from 'node:fs/promises';
import { createServer } from 'node:http';
import type { AddressInfo } from 'node:net';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { afterEach, beforeEach, expect, test } from 'vitest';
import { solveLesson } from '../../../dev/lessons/solveLesson.ts';
import type { WatchedVideo } from './checks/check.ts';
import { isLessonPassed, runLessonChecks } from './checks/runChecks.ts';
import { createCheckVideos } from './checkVideos.ts';
import { createLessonDownloads } from './lessonDownloads.ts';
import { createLessonLibrary } from './lessonLibrary.ts';
import { createLessonProgress } from './lessonProgress.ts';
import { changeSession, newNote, readNote, writeNote } from './lessonNote.ts';
import { importLessonFile } from './placeLogo.ts';
import { startLesson } from './startLesson.ts';

/**
 * Assigned anew before every test, so a helper has to read it when it is called; a path joined
 * from it at module level would be built before it has a value.
 */
let root: string;
beforeEach(async () => void (root = await mkdtemp(join(tmpdir(), 'lessons-'))));
afterEach(() => rm(root, { recursive: true, force: true }));

const content = join(import.meta.dirname, '../../../app/resources/lessons');
/**
 * Filled while the library loads. The first test expects it to stay empty, so a lesson that loads
 * with a complaint fails there.
 */
const warnings: string[] = [];
const library = createLessonLibrary(content, (line) => void warnings.push(line));
const lessons = await library.load();
/**
 * `join` resolves the trailing `..` to the folder that holds the file, so a nested path such as
 * `.vantora/lesson.json` needs no folder made beforehand.
 */
const write = async (path: string, text: string) => {
  await mkdir(join(root, path, '..'), { recursive: true });
  await writeFile(join(root, path), text);
};

test('every lesson can be read, asks for what its checks look for, and shows what is there', async () => {
  const files = await readdir(join(content, 'lessons'));
  // Both facts stand in one array so that a failure prints the warnings beside the count. A file
  // in the folder that does not become a lesson makes the numbers differ.
  expect([warnings, lessons.length]).toEqual([[], files.length]);
  expect(lessons.flatMap(lessonCheckProblems)).toEqual([]);
  const ids = new Set(lessons.map(({ id }) => id));
  const { certification, stages } = await library.readPath();
  const entries = stages.flatMap((stage) => stage.lessons).filter(({ live }) => live);
  // Equality works in both directions: a lesson that no live entry leads to fails, and so does a
  // live entry whose part does not exist. The certification stands outside the stages and is added
  // by hand.
  expect(new Set([...entries.flatMap(({ parts }) => parts), certification!.id])).toEqual(ids);
  // The lookbehind keeps only the file name after `/lessons/media/`, wherever it stands in the
  // lessons' JSON. Comparing sets then catches a picture that is missing as well as one that no
  // lesson shows.
  const shown = new Set(JSON.stringify(lessons).match(/(?<=\/lessons\/media\/)[\w.-]+/g));
  expect(new Set(await readdir(join(content, 'media')))).toEqual(shown);
});

/** What one lesson has the person drag away. */
const dragged = (page: string) => page.replace('id="scene-2"', '$& style="translate: 0px -420px"');
/**
 * Ten seconds with no black and a picture at rest from second 1 to 10. `dark` is its opposite:
 * black from start to end and never still, which is what the run before the work is shown.
 */
const calm: WatchedVideo = { facts: { seconds: 10, video: null }, black: [], still: [{ start: 1, end: 10 }] };
const dark: WatchedVideo = { ...calm, black: [{ start: 0, end: 10 }], still: [] };

test.each(lessons)('$id passes when it is done, and not before', async (lesson) => {
  // `starterFolder` may give nothing, in which case `startLesson` writes a blank project. Here
  // every lesson needs a starter, since there would otherwise be nothing to copy.
  const starter = library.starterFolder(lesson)!;
  await cp(starter, root, { recursive: true });
  // The step lies at 2000, after the run's `startedAt` of 1000, so it falls within the time of the
  // lesson. The agent's job below carries the same time.
  const edit: HistoryStep = {
    ...{ id: 'one', who: { kind: 'person' }, label: 'Move', startedAt: 2000, endedAt: 2000 },
    files: [{ path: 'index.html', before: 'a', after: 'b' }],
  };
  // `run.steps` hands out this very array. Pushing `edit` later therefore changes what the second
  // run sees, while `run` itself stays the same.
  const steps: HistoryStep[] = [];
  const run = { project: root, starter, startedAt: 1000, steps: async () => steps };
  const before = await runLessonChecks(lesson, { ...run, watch: async () => dark });
  // The untouched starter has to fail, or a lesson could be passed without doing anything.
  expect(isLessonPassed(before)).toBe(false);

  let page = await readFile(join(root, 'index.html'), 'utf8');
  // Each round solves the page the last one left, so a lesson with three layers is solved three
  // times. One without layers goes through `[0]` once.
  for (const _layer of lesson.makeIt.layers ?? [0]) page = solveLesson(lesson.id, page);
  await write('index.html', lesson.checks.some(({ type }) => type === 'moved') ? dragged(page) : page);
  // `||` rather than `??`, so that an empty prompt also falls back to the fixed instruction.
  const ask = lesson.makeIt.prompt || '"Open from six": a 10-second film for our website';
  const job = { id: 'a', kind: 'run', projectPath: root, status: 'done', startedAt: 2000, instruction: ask };
  await write('.vantora/agent-runs.jsonl', JSON.stringify({ ...job, target: { kind: 'element' } }));
  steps.push(edit);
  const exported = { status: 'complete', exportedTo: join(root, 'film.mp4'), folder: root };
  await write('renders/one.meta.json', JSON.stringify(exported));

  const after = await runLessonChecks(lesson, { ...run, watch: async () => calm });
  // Comparing the checks that did not pass with an empty list, rather than asking
  // `isLessonPassed`, makes a failure show which ones they were.
  expect(after.filter(({ state }) => state !== 'pass')).toEqual([]);
});

test('a lesson is taken up where it was left, and begun anew when it was asked for so, or is gone', async () => {
  // Numbers the folders, giving `project 1`, `project 2` and so on. `mkdir` is called without
  // `recursive`, so a folder used twice would throw.
  let made = 0;
  const create = async (_name: string, fill: (folder: string) => Promise<unknown>) => {
    const folder = join(root, `project ${++made}`);
    await mkdir(folder);
    await fill(folder);
    return folder;
  };
  const parts = { library, create, downloads: createLessonDownloads(join(root, 'cache')) };
  const id = 'path-0.1-the-brief';
  const first = await startLesson(id, undefined, parts);
  // Step 2 is taken and lifts `maxStep` with it. A layer of -1 and the rung `poster` cannot be
  // used, so the note still shows 0 and null for them.
  expect(await changeSession(first.project, { step: 2, layer: -1, rung: 'poster', built: true })).toMatchObject({
    ...{ step: 2, maxStep: 2, layer: 0, rung: null, built: true },
  });
  expect(await startLesson(id, first.project, parts)).toMatchObject({ project: first.project, isResumed: true });
  expect((await readNote(first.project))?.session).toMatchObject({ step: 2, built: true });
  // The folder is the one recorded for the first lesson, but its note names that lesson, so
  // another id must not be resumed in it.
  expect((await startLesson('path-0.2-review-and-correct', first.project, parts)).isResumed).toBe(false);
  // An id shaped like a path gets the same refusal as any id the library does not know, before a
  // project is made.
  await expect(startLesson('../../secret', undefined, parts)).rejects.toThrow("That lesson isn't available yet.");

  const list = [first.project, root, join(tmpdir(), 'elsewhere')].map((path) => ({ path }) as RecentProject);
  // Only the project begun as a lesson is dropped. The folder above it and a path outside it stay,
  // in their order.
  expect(await withoutLessonProjects(list, root, createFolderReads())).toEqual(list.slice(1));
});

test('media are fetched once for all who want them, and what the person has put there stays', async () => {
  // Counts the requests that reach the server, which is how the test tells one shared fetch from
  // two.
  let asked = 0;
  const server = createServer((request, answer) => {
    asked++;
    answer.end(request.url === '/clip' ? 'clip' : 'something else');
  }).listen(0);
  const url = `http://127.0.0.1:${(server.address() as AddressInfo).port}`;
  const sha256 = createHash('sha256').update('clip').digest('hex');
  // The hash and the 4 bytes both describe the text `clip`, which the server gives at `/clip` and
  // nowhere else.
  const clip = { file: 'assets/clip.mp4', url: `${url}/clip`, sha256, bytes: 4 };
  const downloads = createLessonDownloads(join(root, 'cache'));
  await mkdir(join(root, 'one'));
  await mkdir(join(root, 'two'));
  // Both folders ask at the same moment, before anything is in the cache. Each empty list means
  // that nothing was missing for that folder.
  expect(await Promise.all(['one', 'two'].map((name) => downloads.placeAll(join(root, name), [clip])))).toEqual([
    [],
    [],
  ]);
  expect([asked, await readFile(join(root, 'two/assets/clip.mp4'), 'utf8')]).toEqual([1, 'clip']);
  // The new text no longer fits the hash, yet `placeAll` has to leave it alone: a file already in
  // its place counts as the person's.
  await write('two/assets/clip.mp4', 'my own');
  await downloads.placeAll(join(root, 'two'), [clip]);
  expect(await readFile(join(root, 'two/assets/clip.mp4'), 'utf8')).toBe('my own');

  const damaged = { ...clip, file: 'b.mp4', url: `${url}/other`, sha256: sha256.replace(/^./, '0') };
  // The server answers this address with 14 bytes of other text, which fit neither the size nor
  // the hash. The file is reported by name as missing, and the call does not throw.
  expect(await downloads.placeAll(join(root, 'one'), [damaged])).toEqual(['b.mp4']);
  // The one entry is the good clip; the download that was turned down leaves nothing in the cache.
  expect(await readdir(join(root, 'cache'))).toHaveLength(1);
  server.close();
});

test('progress outlives a damaged file, and follows its project', async () => {
  const progress = createLessonProgress(join(root, 'lessons.json'));
  // Two starts at once write to one file. Both must be there at the end, so neither may overwrite
  // the other with a state it read earlier.
  await Promise.all([progress.started('a', '/films/a'), progress.started('b', '/films/b')]);
  await progress.checked('a', { counted: true, isPassed: true });
  // Cuts the JSON off in the middle while `progress` is in use. The `moved` call that follows must
  // still know both lessons and not take the broken text for an empty record.
  await write('lessons.json', '{"lessons": {"a"');
  await progress.moved('/films/a', '/films/new');
  expect(await progress.read()).toMatchObject({
    progress: { a: { attempts: 1, doneAt: expect.any(String), projectPath: '/films/new' }, b: { attempts: 0 } },
    celebrated: [],
  });
  // Attempts of 2.5 are no whole count and become 0, and `b` has no start and is dropped. A record
  // that lacks `celebrated` reads as null, which is kept apart from the empty list above.
  await write('old.json', '{"lessons": {"a": {"startedAt": "x", "attempts": 2.5, "doneAt": "y"}, "b": {}}}');
  expect(await createLessonProgress(join(root, 'old.json')).read()).toEqual({
    progress: { a: { startedAt: 'x', attempts: 0, doneAt: 'y' } },
    celebrated: null,
  });
});

test('a logo of another kind takes the place of the old one in the pages too', async () => {
  // The same path stands once as a reference and once as plain text. Only the `src` may change;
  // the `alt` has to keep its words.
  await write('index.html', '<img src="assets/logo.svg" alt="assets/logo.svg">');
  await write('assets/logo.svg', '<svg/>');
  // The capital ending tests that the type is read without regard to case. The new file is named
  // after the base `assets/logo`, not after this name.
  await write('My Logo.PNG', 'png');
  const files = {
    pages: async () => ['index.html'],
    change: (_project: string, _paths: string[], work: () => Promise<unknown>) => work(),
  };
  expect(await importLessonFile(root, join(root, 'My Logo.PNG'), 'assets/logo', files)).toBe('assets/logo.png');
  expect(await readFile(join(root, 'index.html'), 'utf8')).toBe('<img src="assets/logo.png" alt="assets/logo.svg">');
  expect(await readdir(join(root, 'assets'))).toEqual(['logo.png']);
  // An `.html` ending is refused by its type, before the project is touched.
  await expect(importLessonFile(root, join(root, 'index.html'), 'assets/logo', files)).rejects.toThrow('A logo is');
});

test('a video shows the film as it is, and is made once', async () => {
  // `state` is what the film's signature is said to be, and `made` counts the films really
  // written. Changing `state` is how the test says that the film has changed.
  let [state, made] = ['one', 0];
  const videoOf = createCheckVideos({
    folder: join(root, 'drafts'),
    signatureOf: async () => state,
    film: async (_project, file) => writeFile(file, `film ${++made}`),
    signal: new AbortController().signal,
  });
  // The second call arrives while the first is still at work, and must share its film instead of
  // making another.
  const [first, same] = await Promise.all([videoOf(root), videoOf(root)]);
  expect([first, await videoOf(root), made]).toEqual([same, first, 1]);
  state = 'two';
  const second = await videoOf(root);
  expect(await readFile(second!, 'utf8')).toBe('film 2');
  // The draft of the earlier state is gone once the new one is made, so the folder does not grow
  // with each change.
  expect(await readdir(join(root, 'drafts'))).toHaveLength(1);
});

test('a note that somebody has damaged is no lesson’s', async () => {
  await writeNote(root, newNote('path-0.1-the-brief'));
  expect((await readNote(root))?.lessonId).toBe('path-0.1-the-brief');
  // JSON that breaks off reads as no note at all and does not throw, so `startLesson` would begin
  // such a project's lesson anew.
  await write('.vantora/lesson.json', '{');
  expect(await readNote(root)).toBeUndefined();
});
