/*
 * Runs exports through `createRenders` on real temporary folders, with a small Node script in
 * place of the render program, so that processes, saved films and records are tested together. A
 * test sets `how`, and for cameras `flattenCameras`, starts orders, and waits for their ends,
 * which `onEnd` collects in `ends`. These variables are shared by all tests, so `beforeEach`
 * builds them anew and `afterEach` stops what still runs before the folders go. The last test
 * needs no render and works on `createWorkFolders` alone.
 */
import type { RenderFormat } from '@vantora/studio-contracts/exports/exportChoices.ts';
import { liftTimeLimits } from '@vantora/system/lifecycle/timeLimits.testkit.ts';
import { chmod, link, mkdir, mkdtemp, readdir, readFile, rename, rm, cp, utimes, writeFile } from 'node:fs/promises';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { afterEach, beforeEach, expect, test, vi } from 'vitest';
import { diskFacts } from './exportFacts.ts';
import { dismissExport, latestExport, latestFilmExportNow, listMeta } from './exportMeta.ts';
import { createKeptClouds } from './keptClouds.ts';
import type { FlattenCameras } from './renderJob.ts';
import type { RenderOrder } from './renderOrder.ts';
import { createRenders, type RenderEnd } from './renders.ts';
import { createWorkFolders } from './workFolders.ts';

/** Speaks like `vantora render`, and does what the film's name says. */
const scriptedTool = `
const { writeFileSync, existsSync } = require('node:fs');
const args = process.argv.slice(2);
const output = args[args.indexOf('-o') + 1];
const say = (event) => console.log(JSON.stringify(event));
const fail = (line) => { console.error(line); process.exitCode = 1; };
writeFileSync(output + '.part', 'half');
say({ code: 'open_project' });
say({ code: 'mix_sound', done: 1, total: 1, loweredDb: 4.5 });
say({ code: 'capture', done: 30, total: 60 });
say({ code: 'capture', done: 10, total: 60 });
const how = process.env.HOW;
if (how === 'hangs') setInterval(() => {}, 1000);
else if (how === 'broken') fail('[source_missing] The video clips/sea.mp4 is missing.');
else if (how === 'killed') process.kill(process.pid, 'SIGKILL');
else if (how === 'tight' && args[args.indexOf('--workers') + 1] !== '1')
  fail('[disk_full] Not enough disk space to export. This render needs about 0.6 GB of temporary space; 0.1 GB is free. Free up space and try again.');
else if (how === 'leaks') fail(process.env.VANTORA_CLOUD_TOKEN + ' in ' + process.cwd() + ' ' + args.at(-1));
else if (how === 'lost') fail('[cloud_lost] No answer to ' + args[args.indexOf('--idempotency-key') + 1] + '.');
else if (how === 'declined') fail('[cloud_failed] Declined ' + args[args.indexOf('--idempotency-key') + 1] + '.');
else if (how === 'pulled') require('node:fs').rmSync(require('node:path').dirname(output), { recursive: true }), fail('[media_failed] Input/output error');
else writeFileSync(output, args.find((arg) => arg.startsWith('--composition')) ?? 'film');
`;

let root: string;
let project: string;
let folder: string;
/**
 * Picks the script's branch through the HOW variable of its environment.
 */
let how: string;
let flattenCameras: FlattenCameras | undefined;
/**
 * In the order in which the exports ended, which is not always that in which they were started.
 */
let ends: RenderEnd[];
/** Where films were about to be saved. */
let told: string[];
let renders: ReturnType<typeof createRenders>;

beforeEach(async () => {
  liftTimeLimits();
  root = await mkdtemp(join(tmpdir(), 'vantora-renders-'));
  [project, folder] = [join(root, 'film'), join(root, 'exports')];
  await Promise.all([mkdir(project), mkdir(folder), writeFile(join(root, 'tool.cjs'), scriptedTool)]);
  [how, ends, told, flattenCameras] = ['works', [], [], undefined];
  const keptClouds = createKeptClouds(join(root, 'clouds.json'));
  renders = createRenders({
    // `how` is read when the tool is asked for, not when the order is made. A test can therefore
    // change it while an export waits, and a process that already runs keeps the value it got.
    tool: (args) => ({
      program: process.execPath,
      args: [join(root, 'tool.cjs'), ...args],
      env: { ...process.env, HOW: how },
    }),
    exportFolder: () => Promise.resolve(folder),
    workFolders: createWorkFolders(join(root, 'under-way.json')),
    // A hard link fails when the target name is taken, so a film that lies there is never
    // overwritten. It also needs both paths on one file system, which holds here as all lies under
    // `root`.
    placeFile: async (operation, from, to) => (operation === 'probe' ? undefined : link(from, to)),
    signatureOf: () => Promise.resolve('state 1'),
    preparePages: () => Promise.resolve(),
    checkScenes: () => Promise.resolve(),
    browserReady: () => Promise.resolve(),
    beforeSave: async (_project, file) => void told.push(file),
    flattenCameras: () => flattenCameras,
    keptClouds,
    // As the service's gateway does it before an order leaves.
    async cloudAccess(key) {
      await keptClouds.update(key, { sends: [{ key, by: { payer: 'plan', owner: 'ada' }, at: Date.now() }] });
      // The log test expects `{secret}` where the script has printed this token.
      return { address: 'http://cloud.test', token: 'the-token', release: () => undefined };
    },
    fetchCloudFilm: () => Promise.resolve(false),
    isReceived: () => Promise.resolve(true),
    runsBetween: () => [],
    mayTellWords: () => false,
    version: '1',
    diagnosticsFolder: join(root, 'logs'),
    publish: () => undefined,
    onEnd: (end) => void ends.push(end),
  });
});

afterEach(async () => {
  // Comes first because a script that hangs would otherwise outlive its folder. `cancelAll` waits
  // until the running exports have settled.
  await renders.cancelAll('test');
  // Some tests remove the export folder themselves, hence the ignored failure.
  await chmod(folder, 0o755).catch(() => undefined);
  await rm(root, { recursive: true, force: true });
});

/**
 * The name holds a colon and a slash on purpose: it must come out as "Harbour - part 1-2" on disk.
 * Two seconds at 30 frames a second make 60 frames, the total that the script reports.
 */
const order = (format: RenderFormat = 'mp4'): RenderOrder => ({
  options: {
    project: { dir: project, id: 'film' },
    format,
    fps: { num: 30, den: 1 },
    quality: 'standard',
    workers: 'auto',
    encoder: {},
    entry: 'test',
  },
  settings: { preset: 'standard', format, fps: 30, prores: 'default', crf: null },
  label: 'MP4, 1080p',
  name: 'Harbour: part 1/2',
  film: { width: 1920, height: 1080, seconds: 2 },
  size: { width: 1920, height: 1080 },
});

/**
 * `onEnd` is the last step of an export's end, so once this resolves the job has left the line and
 * `endOf` and `saveLog` can find it.
 */
const ended = (id: string) => vi.waitUntil(() => ends.find(({ job }) => job.id === id), { timeout: 50_000 });
/** What a render must never leave. */
const leftovers = () => readdir(join(project, '.vantora/exports'));

test('a film takes the first free name, and the project knows it wherever it is moved, but a copy does not', async () => {
  // Takes the plain name beforehand, so the film has to be saved with " 2" behind it.
  await writeFile(join(folder, 'Harbour - part 1-2.mp4'), 'of the person');
  const end = await ended(renders.start(order()));
  expect(end).toMatchObject({ status: 'complete', path: join(folder, 'Harbour - part 1-2 2.mp4') });
  expect(await leftovers()).toEqual([]);

  const [moved, copy] = [join(root, 'moved'), join(root, 'copy')];
  // Copied before the rename, so both folders hold the same record files. Only the moved one may
  // still count them as its own.
  await cp(project, copy, { recursive: true });
  await rename(project, moved);
  expect((await listMeta(moved)).map(({ id }) => id)).toEqual([end.job.id]);
  expect(await listMeta(copy)).toEqual([]);

  // Who sends a project can guess where it will lie, and name any video of this computer.
  const sent = `renders/${end.job.id}.meta.json`;
  // Rewritten to claim the copy as its folder, the record is believed and listed, though its film
  // lies elsewhere.
  await writeFile(join(copy, sent), JSON.stringify({ status: 'complete', folder: copy, exportedTo: end.path }));
  expect(await listMeta(copy)).toHaveLength(1);
  // Once `received.json` names the record it no longer counts, although its `folder` still fits.
  await writeFile(join(copy, '.vantora/received.json'), JSON.stringify({ files: [sent] }));
  expect(await listMeta(copy)).toEqual([]);
});

// The first script leaves a coded line on stderr, which loses its code and gains advice. The
// second dies without a word, so its sentence is made from the signal.
test.each([
  { how: 'broken', error: 'The video clips/sea.mp4 is missing. Put it back or replace it, then export again.' },
  {
    how: 'killed',
    error: 'The render was stopped (SIGKILL). Try again; if it keeps happening, the export logs say more.',
  },
])('a tool that is $how ends in a sentence, keeps its log, and leaves no half film', async ({ how: way, error }) => {
  how = way;
  // The script reports 30 of 60 frames and then 10 of 60. A progress that followed the last report
  // would end below the 50 expected here.
  const { job, failed } = await ended(renders.start(order()));
  expect(failed?.error).toBe(error);
  // Progress never falls back.
  expect(Math.round(job.state.progress)).toBe(50);
  // The script writes a `.part` file before it does anything else, so an empty result shows that
  // it was cleared away.
  expect([await leftovers(), await readdir(folder)]).toEqual([[], []]);
  // Works only for a failed export; for any other end `saveLog` throws a refusal.
  expect(await renders.saveLog(job.id, root)).toContain('Harbour');
});

test('with little temporary room it is tried once more with one worker', async () => {
  // This script fails with `disk_full` unless `--workers` is 1. The order asks for `auto`, so a
  // complete end proves a second run with one worker.
  how = 'tight';
  const { job, status } = await ended(renders.start(order()));
  expect([status, job.state.note]).toEqual([
    'complete',
    'This disk fits one render worker, so this export takes longer.',
  ]);
});

test('exports wait in one line, change places, and each can be called off', async () => {
  how = 'hangs';
  const [first, second, third] = [renders.start(order()), renders.start(order('webm')), renders.start(order('mov'))];
  // Waits for the script's own report, so that the first export is surely running when the line is
  // changed.
  await vi.waitUntil(() => renders.stateOf(first)?.lastFrame === 30, { timeout: 50_000 });
  expect(renders.stateOf(first)?.audioLoweredDb).toBe(4.5);
  // Behind the running first one wait second and third. Third is taken out and put before second,
  // which gives first, third, second. The first is refused because it no longer waits.
  expect([renders.move(third, 0), renders.move(first, 0)]).toEqual([true, false]);
  expect(renders.entries().map(({ jobId, place }) => [jobId, place])).toEqual([
    [first, undefined],
    [third, 1],
    [second, 2],
  ]);
  const facts = { volume_kind: expect.any(String), disk_own_dgb: 0 };
  // A waiting export has no process to stop, so it ends within this call and is the first in
  // `ends`.
  renders.cancel(third);
  // Must come before the first is cancelled: its end lets the second begin, which would otherwise
  // hang too.
  how = 'works';
  renders.cancel(first);
  expect((await ended(second)).status).toBe('complete');
  expect(ends.map(({ job, status }) => [job.id, status])).toEqual([
    [third, 'cancelled'],
    [first, 'cancelled'],
    [second, 'complete'],
  ]);
  expect([await leftovers(), await readdir(folder)]).toEqual([[], ['Harbour - part 1-2.webm']]);
  // `ends[1]` is the export that was stopped while it ran. Its disk facts may arrive after its
  // end, hence the wait.
  await vi.waitFor(() => expect(diskFacts(ends[1]!.job)).toMatchObject(facts), { timeout: 50_000 });
});

test('a film that its folder does not take stays in the project', async () => {
  await rm(folder, { recursive: true });
  const { failed } = await ended(renders.start(order()));
  // `told` has a single path: the place in the project was announced, and the missing folder was
  // not.
  expect([failed, told]).toMatchObject([
    { kept: 'renders/Harbour - part 1-2.mp4' },
    [join(project, 'renders/Harbour - part 1-2.mp4')],
  ]);
  expect(failed?.error).toBe(
    `${folder} isn't there anymore. Plug its drive back in or choose another folder in Export. Your video is in renders/Harbour - part 1-2.mp4.`,
  );
});

test('a drive that is pulled in the middle is blamed, not the film', async () => {
  // The script removes the folder of its output and then reports an input/output error. The
  // sentence must name the missing folder instead of that error, and promises no kept video, as
  // none was made.
  how = 'pulled';
  const { failed } = await ended(renders.start(order()));
  expect(failed?.error).toBe(
    `${folder} isn't there anymore. Plug its drive back in or choose another folder in Export.`,
  );
});

test.each([
  {
    // The script writes its `--composition` argument into the film, so the film's text shows which
    // composition was rendered.
    flatten: () => Promise.resolve({ composition: 'flat.html', missing: ['Host'], done: () => Promise.resolve() }),
    film: '--composition=flat.html',
    note: "Host's base grade is missing, so its controls alone are applied.",
  },
  {
    // Without that argument the script writes "film". Only the first line of the error may reach
    // the note.
    flatten: () => Promise.reject(new Error('ffmpeg exited 1\nand more')),
    film: 'film',
    note: 'The cameras could not be flattened (ffmpeg exited 1), so they render as they are.',
  },
])('cameras: $note', async ({ flatten, film, note }) => {
  flattenCameras = flatten;
  const { job, path, copies } = await ended(renders.start({ ...order(), files: 2 }));
  expect([await readFile(path!, 'utf8'), job.state.note, copies]).toEqual([
    film,
    note,
    [join(folder, 'Harbour - part 1-2 2.mp4')],
  ]);
  // Both files are announced before they are saved, the film first and its copy after it.
  expect(told).toEqual([path, ...copies!]);
  // The copy's record points to the export's id, the film's own has no `copyOf`. An id begins with
  // a digit or a letter up to f, so it sorts before "own".
  expect((await listMeta(project)).map(({ record }) => record.copyOf ?? 'own').toSorted()).toEqual([job.id, 'own']);
});

test('an export in the cloud waits for none, and its log holds neither the token nor the folder', async () => {
  how = 'hangs';
  const local = renders.start(order());
  await vi.waitUntil(() => renders.stateOf(local)?.lastFrame === 30, { timeout: 50_000 });
  // The local export has its environment already and goes on hanging; only the cloud export gets
  // this value.
  how = 'leaks';
  const { job } = await ended(renders.start({ ...order(), cloud: true }));
  // The script prints the token, its working folder and its last argument, and the first two must
  // be replaced in the log.
  expect(await readFile(await renders.saveLog(job.id, root), 'utf8')).toContain('{secret} in {project} --received');
  expect(renders.stateOf(local)?.status).toBe('rendering');
});

test('a cloud render whose answer was lost is asked for under the same key, until there is an end to it', async () => {
  const render = async (way: string, format?: RenderFormat, more?: Partial<RenderOrder>) => {
    how = way;
    // An export that does not fail has no error, so `said` is then its status.
    const { failed, job, status } = await ended(renders.start({ ...order(format), cloud: true, ...more }));
    return { id: job.id, said: failed?.error ?? status, isOffered: failed?.cloudPending };
  };
  const first = await render('lost');
  // The second order is a new export with its own id, yet it goes out under the key of the first,
  // whose outcome is still unknown.
  expect((await render('lost')).said).toBe(`No answer to ${first.id}.`);
  // Another format is not the render that is pending, so it is refused with the settings that
  // would fetch the pending one.
  const refused = await render('works', 'webm');
  expect(refused.said).toContain('Render it again at 1080p, MP4, standard quality, 30 frames');
  // With `replacesPending` the other film goes through. The lost one is still remembered, as the
  // MP4 after it is sent under `first.id` again.
  expect([refused.isOffered, (await render('works', 'webm', { replacesPending: true })).said]).toEqual([
    true,
    'complete',
  ]);
  // Being declined is an end too. The key is then given up, and the next lost render goes by its
  // own id.
  expect((await render('declined')).said).toBe(`Declined ${first.id}.`);
  const next = await render('lost', 'webm');
  expect(next.said).toBe(`No answer to ${next.id}.`);
  // Completing settles the pending WebM, so the MP4 after it starts with a fresh key.
  expect((await render('works', 'webm')).said).toBe('complete');
  const last = await render('lost');
  expect(last.said).toBe(`No answer to ${last.id}.`);
});

test('the latest export stays the latest when an older one is dismissed, and no older one is handed on for it', async () => {
  const older = await ended(renders.start(order()));
  const newer = await ended(renders.start(order()));
  // File times of 1 and 2 seconds after the epoch fix the order even if both ended at once. They
  // lie so far back that any write to the older record would make it the newest by file time.
  for (const [at, { job }] of [older, newer].entries())
    await utimes(join(project, `renders/${job.id}.meta.json`), at + 1, at + 1);
  await dismissExport(project, older.job.id);
  expect((await latestFilmExportNow(project))?.path).toBe(newer.path);
  await rm(newer.path!);
  // With the newest film gone, the first call gives nothing instead of passing off the older film
  // as the latest, while the strict one does go back to it.
  expect([await latestFilmExportNow(project), (await latestExport(project, { strict: true }))?.path]).toEqual([
    null,
    older.path,
  ]);
});

test('what a crash left on a drive that is away is swept when the drive is back', async () => {
  const [list, away] = [join(root, 'left.json'), join(root, 'away')];
  await mkdir(join(away, '.vantora-export-1'), { recursive: true });
  // The list names the work folder by its path on the drive, while the folder itself lies under
  // `away` for now.
  await writeFile(list, JSON.stringify([join(folder, '.vantora-export-1')]));
  await rm(folder, { recursive: true });
  // Nothing is found at the listed path, and the entry must outlast this sweep or the next could
  // not know of the folder. Each sweep has a new `createWorkFolders`, so only the file carries the
  // list over.
  await createWorkFolders(list).sweep();
  await rename(away, folder);
  await createWorkFolders(list).sweep();
  expect([await readdir(folder), JSON.parse(await readFile(list, 'utf8'))]).toEqual([[], []]);
});
