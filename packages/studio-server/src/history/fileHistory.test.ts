import type { HistoryStep } from '@vantora/studio-contracts/history/historyStep.ts';
import { cpSync, existsSync, mkdirSync, mkdtempSync, readdirSync, readFileSync, rmSync, writeFileSync } from 'node:fs';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { afterEach, beforeEach, expect, onTestFinished, test, vi } from 'vitest';
import { noteRenderOutput } from '../files/renderOutputs.ts';
import { openContentStore } from './contentStore.ts';
import { openFileHistory, type FileHistory } from './fileHistory.ts';
import { createGoingBack } from './goingBack.ts';
import { historyRows } from './historyRows.ts';
import { createProjectSteps } from './projectSteps.ts';
import { readFileHistory } from './readHistory.ts';
import { createRecorder } from './recorder.ts';
import { createLogFile } from './stepLog.ts';
import { historyStart, PERSON, standingOf } from './steps.ts';
import { tellStep } from './tellHistory.ts';
import { isUnusedVideoStatePath } from './videoState.ts';

let base: string;
let project: string;
let history: FileHistory;
let failures: unknown[];

const open = async (more: { budgetBytes?: number } = {}) => {
  history = await openFileHistory({
    ...more,
    project,
    root: join(base, 'histories'),
    ownerWaitMs: 0,
    onError: (failure) => failures.push(failure),
  });
};
const put = (path: string, content: string | Uint8Array) => writeFileSync(join(project, path), content);
const read = (path: string) => (existsSync(join(project, path)) ? readFileSync(join(project, path), 'utf8') : null);
/** As a page saves. */
const save = (path: string, content: string, info: object = {}) =>
  history.record(PERSON, { label: `Save ${path}`, ...info }, [path], async () => ({ result: put(path, content) }));
const steps = () => history.list().map(({ who, label, undone }) => `${who.kind} ${label}${undone ? ' (undone)' : ''}`);
const undo = (direction: 'undo' | 'redo' = 'undo') => history.step(direction, PERSON);

beforeEach(async () => {
  base = mkdtempSync(join(tmpdir(), 'history-'));
  project = join(base, 'film');
  failures = [];
  mkdirSync(join(project, 'assets'), { recursive: true });
  put('index.html', 'one');
  put('assets/boat.png', Uint8Array.of(137, 80, 0, 255, 13, 10));
  await open();
});
afterEach(async () => {
  await history.close();
  rmSync(base, { recursive: true });
  expect(failures).toEqual([]);
});

test('person, agent and another program each have their steps; all of it is undone and redone, also after a restart', async () => {
  await save('index.html', 'two');
  const turn = await history.beginTurn();
  put('scene.html', 'made by the agent');
  put('assets/boat.png', Uint8Array.of(1, 0, 2));
  await turn.end({ who: { kind: 'agent', name: 'Ada' }, label: 'Add a scene' });
  put('index.html', 'three');
  await history.close();
  put('notes.txt', 'written while nobody looked');
  await open();
  expect(steps()).toEqual([
    'person Save index.html',
    'agent Add a scene',
    'outside Changed by another program',
    'outside Changed by another program',
  ]);

  for (let count = 0; count < 4; count++) expect(await undo()).toMatchObject({ ok: true });
  expect(await undo()).toBeNull();
  expect([read('index.html'), read('scene.html'), read('notes.txt')]).toEqual(['one', null, null]);
  expect([...readFileSync(join(project, 'assets/boat.png'))]).toEqual([137, 80, 0, 255, 13, 10]);

  await history.close();
  await open();
  for (let count = 0; count < 4; count++) expect(await undo('redo')).toMatchObject({ ok: true });
  expect(await undo('redo')).toBeNull();
  expect([read('index.html'), read('notes.txt')]).toEqual(['three', 'written while nobody looked']);
  expect([...readFileSync(join(project, 'assets/boat.png'))]).toEqual([1, 0, 2]);
  expect(steps().filter((step) => step.endsWith('(undone)'))).toHaveLength(4); // the undos
});

test('a step whose file was edited since is not undone; the answer names the file and the later step', async () => {
  const { step } = await save('index.html', 'two');
  await save('scene.html', 'new');
  put('index.html', 'three');
  const answer = await history.undo([step!.id], PERSON);
  expect(answer).toEqual({
    ok: false,
    conflict: {
      files: ['index.html'],
      newer: history
        .list()
        .slice(1)
        .map(({ id }) => id),
    },
  });
  expect([read('index.html'), read('scene.html')]).toEqual(['three', 'new']);
  await history.undo([step!.id], PERSON, { mode: 'just-this' });
  expect(read('index.html')).toBe('one');
});

test('what an agent took back over later edits is itself the next to be undone: no undo ends there', async () => {
  const { step } = await save('index.html', 'two');
  await save('index.html', 'three');
  await history.undo([step!.id], { kind: 'agent', name: 'Ada' }, { mode: 'just-this' });
  const seen = [];
  while ((await undo())?.ok) seen.push(read('index.html'));
  while ((await undo('redo'))?.ok) seen.push(read('index.html'));
  expect(seen).toEqual(['three', 'two', 'one', 'two', 'three', 'one']);
});

test('a run whose file the person edits meanwhile keeps both apart, and is undone as a whole where nobody interfered', async () => {
  const turn = await history.beginTurn();
  put('a.html', 'agent');
  put('index.html', 'agent 1');
  await save('index.html', 'person');
  put('index.html', 'agent 2');
  const step = await turn.end({ who: { kind: 'agent', name: 'Ada' }, label: 'Tidy up' });
  expect(steps()).toEqual(['agent Tidy up', 'person Save index.html', 'agent Tidy up']);
  expect(step!.files.map(({ path }) => path).toSorted()).toEqual(['a.html', 'index.html']);
  const run = history
    .list()
    .filter(({ turn: id }) => id === step!.turn)
    .map(({ id }) => id);
  expect(await history.undo(run, PERSON)).toMatchObject({ ok: false, conflict: { files: ['index.html'] } });
  await undo();
  await undo();
  expect(read('index.html')).toBe('agent 1');
  expect(await history.undo(run.slice(0, 1), PERSON)).toMatchObject({ ok: true });
  expect([read('index.html'), read('a.html')]).toEqual(['one', null]);
});

test('quick writes with one key are one step; what ends where it began is none', async () => {
  const drag = { coalesceKey: 'move boat', coalesceMs: null };
  const about = (id: string, name: string) => [{ file: 'index.html', id, name }];
  await save('index.html', 'a', drag);
  await save('index.html', 'b', { ...drag, targets: about('boat', 'Boat') });
  await save('index.html', 'c', { ...drag, targets: about('boat', 'Boats') });
  expect(history.list().map(({ targets }) => targets)).toEqual([about('boat', 'Boat')]);
  await undo();
  expect(read('index.html')).toBe('one');
  await save('index.html', 'd', drag);
  await save('index.html', 'one', drag);
  expect(steps()).toEqual(['person Save index.html (undone)', 'person Undo: Save index.html']);
});

test('going back to the start removes what came later, but no picture that a page still shows', async () => {
  put('index.html', '<img src="assets/Tom%27s%20&amp;%20boat.png">');
  await history.checkpoint();
  await history.record(PERSON, { label: 'Import' }, [], async () => {
    put("assets/Tom's & boat.png", 'picture');
    return { result: null, paths: ["assets/Tom's & boat.png"] };
  });
  const imported = history.list().at(-1)!;
  const kept = await history.undo([imported.id], PERSON);
  expect(kept).toMatchObject({
    ok: true,
    step: { files: [], keptInPlace: { "assets/Tom's & boat.png": expect.any(String) } },
  });
  expect(read("assets/Tom's & boat.png")).toBe('picture');
  await history.restore(historyStart, PERSON, 'Back to the start');
  expect([read('index.html'), read("assets/Tom's & boat.png")]).toEqual(['one', null]);
});

test.each(['<img srcset="assets/sea.png, assets/boat.png 2x">', '<script>sea.src = `${folder}sea.png`</script>'])(
  'undo leaves a picture that a page names so: %s',
  async (page) => {
    const { step } = await save('assets/sea.png', 'picture');
    await save('index.html', page);
    expect(await history.undo([step!.id], PERSON)).toMatchObject({ ok: true, step: { files: [] } });
    expect(await undo('redo')).toMatchObject({ ok: true }); // or no earlier step could be redone any more
  },
);

test('a file that another program empties before it writes it anew is never kept empty, however often it is looked at', async () => {
  vi.useFakeTimers({ toFake: ['Date'] }); // on a busy machine these looks take longer than the file is waited for
  onTestFinished(() => void vi.useRealTimers());
  put('index.html', '');
  await history.noteChanged(['index.html']);
  await history.checkpoint();
  put('index.html', 'two');
  await history.checkpoint();
  expect(history.list()).toHaveLength(1);
});

test('after a return to an earlier point, undo goes on from there and redo comes back step by step', async () => {
  for (const content of ['two', 'three', 'four', 'five']) await save('index.html', content);
  const ids = history.list().map(({ id }) => id);
  await history.restore(ids[1]!, PERSON, 'Back to three');
  const after = async (direction: 'undo' | 'redo') => ((await undo(direction)) ? read('index.html') : 'nothing');
  expect([
    await after('undo'),
    await after('redo'),
    await after('redo'),
    await after('redo'),
    await after('redo'),
  ]).toEqual(
    ['two', 'three', 'four', 'five', 'nothing'], //
  );
  await history.restore(ids[1]!, PERSON, 'Back to three');
  await save('index.html', 'other');
  expect([await after('redo'), await after('undo'), await after('undo')]).toEqual(['nothing', 'three', 'two']);
});

const step = (id: string, more: object = {}) =>
  ({ id, who: PERSON, label: id, startedAt: 0, endedAt: 0, files: [], ...more }) satisfies HistoryStep;

test.each([
  { why: 'a part of the way forward', then: [step('forth', { restoredTo: 'a' })], at: 'b' },
  { why: 'all the way forward', then: [step('forth', { restoredTo: 'b' })], at: undefined },
  { why: 'a redo', then: [step('redo', { undoes: 'back', redoes: ['a'] })], at: 'b' },
  { why: 'nothing', then: [], at: 'a' },
])('after $why the list shows where the project stands', ({ at, then }) => {
  // The first change was taken back and brought back before.
  const undone = [step('undo', { undoes: 'a' }), step('again', { undoes: 'undo', redoes: ['a'] })];
  const rows = historyRows([step('a'), step('b'), ...undone, step('back', { restoredTo: historyStart }), ...then]);
  expect(rows.find(({ wentBackBefore }) => wentBackBefore)?.id).toBe(at);
});

test('a long day of going back is read at once', () => {
  const day = Array.from({ length: 60 }, (_, at) => [
    step(`kept ${at}`),
    step(`tried ${at}`),
    step(`back ${at}`, { restoredTo: `kept ${at}` }),
  ]);
  expect([...standingOf(day.flat()).stands]).toEqual(day.map(([kept]) => kept!.id));
});

test('going back removes no file of which nothing is kept, without keeping it first', async () => {
  await save('take.mov', 'footage');
  const [{ after }] = history.list()[0]!.files as [HistoryStep['files'][number]];
  const kept = history.blobPath(after!)!;
  // As for large footage on another disk: its content is known, but there is no copy.
  const store = await openContentStore(history.home);
  await store.retain(new Set());
  const none = { baseline: new Map(), steps: [] };
  const recorder = createRecorder({
    project,
    home: history.home,
    log: none,
    logFile: createLogFile(join(base, 'log.jsonl'), none, () => {}),
    contents: store,
    onStep() {},
  });
  recorder.know('take.mov', { hash: after!, key: 0 });
  const log = { baseline: new Map(), steps: history.list() };
  const back = createGoingBack({ project, log, contents: store, recorder, adoption: { isUnderWay: () => false } });
  expect(existsSync(kept)).toBe(false);
  await back.undo([log.steps[0]!.id], PERSON);
  expect([read('take.mov'), String(await store.read(after!))]).toEqual([null, 'footage']);
});

test('new edit ids make no step and stand in the way of none', async () => {
  await save('index.html', 'two');
  await history.amend(['index.html'], async () => put('index.html', 'two with ids'));
  await save('index.html', 'three');
  await undo();
  expect([read('index.html'), steps().length]).toEqual(['two with ids', 3]);
  await undo();
  expect(read('index.html')).toBe('one');
});

test('others read the steps and the state of a project without taking its history', async () => {
  const state = '.vantora/video-state.json';
  mkdirSync(join(project, '.vantora'), { recursive: true });
  const none = { latest: null, revisions: {}, unversioned: [] };
  put(
    state,
    JSON.stringify({ version: 1, currentRevision: null, revisions: {}, checks: none, snapshots: none, lesson: 3 }),
  );
  expect(await isUnusedVideoStatePath(project, state)).toBe(true);
  const { step } = await save('index.html', 'two', {
    targets: [{ file: 'index.html', id: 'a' }, { file: 'gone.html' }],
  });
  const reader = await readFileHistory(join(base, 'histories'), project);
  expect(reader.list()).toEqual([step]);
  expect(await tellStep(reader, step!.id.slice(0, 8), { diff: true })).toMatch(
    /index\.html, from line 1\n-one\n\+two$/,
  );
  expect((await reader.readBlob(reader.peek(historyStart)!.get('index.html')!)).toString()).toBe('one');
  await expect(reader.readBlob('../project.json')).rejects.toThrow('not a history blob');

  await history.close();
  const { lesson, currentRevision, revisions } = JSON.parse(read(state)!) as Record<string, Record<string, object>>;
  expect([lesson, currentRevision]).toEqual([3, step!.id]);
  expect(revisions![step!.id]).toMatchObject({ actor: PERSON, targets: [{ file: 'index.html', id: 'a' }] });
  expect(await isUnusedVideoStatePath(project, state)).toBe(false);
});

test.each([
  { damage: '', why: 'is empty', left: [] },
  { damage: '\0'.repeat(400), why: 'is zeros', left: [] },
  { damage: (log: string) => log.replace('{"type":"entry"', '{"ty'), why: 'lacks a step', left: ['Save index.html'] },
  {
    damage: (log: string) => log.slice(log.indexOf('\n')),
    why: 'lacks its start',
    left: Array(2).fill('Save index.html'),
  },
])('a log that $why costs steps, but no undo takes away what has always been there', async ({ damage, left }) => {
  await save('index.html', 'two');
  await save('index.html', 'three');
  await history.close();
  const file = join(history.home, 'log.jsonl');
  writeFileSync(file, typeof damage === 'string' ? damage : damage(readFileSync(file, 'utf8')));
  await open();
  expect(history.list().map(({ label }) => label)).toEqual(left);
  for (let count = 0; count < 3; count++) await undo();
  expect([existsSync(join(project, 'assets/boat.png')), read('index.html')]).toEqual([true, expect.any(String)]);
  expect(readdirSync(history.home).filter((name) => name.includes('damaged'))).toHaveLength(1);
  failures = [];
});

test('a copied folder has a history of its own; the original is left alone; a second opener is told who holds it', async () => {
  await save('index.html', 'two');
  await expect(
    openFileHistory({ project, root: join(base, 'histories'), ownerWaitMs: 0, onError() {} }),
  ).rejects.toMatchObject({
    name: 'OwnedElsewhereError',
    owner: { pid: process.pid },
  });
  const copy = join(base, 'copy');
  cpSync(project, copy, { recursive: true });
  const other = await openFileHistory({ project: copy, root: join(base, 'histories'), onError() {} });
  expect([other.list().length, history.list().length, other.id === history.id]).toEqual([0, 1, false]);
  await other.close();
});

test('what the project holds now costs no steps; what it held before does, the oldest first', async () => {
  await history.close();
  put('assets/long.mp4', 'a'.repeat(5000));
  await open({ budgetBytes: 4000 });
  await save('index.html', 'two');
  await save('scene.html', 'b'.repeat(3000));
  await save('scene.html', 'c');
  expect(steps().slice(-3)).toEqual(['person Save index.html', 'person Save scene.html', 'person Save scene.html']);
  const { id } = history.list().at(-1)!;
  await history.pin(id, true);
  await save('assets/long.mp4', 'd');
  expect(steps(), 'up to a pinned one').toEqual(['person Save scene.html', 'person Save assets/long.mp4']);
  await history.pin(id, false);
  await save('index.html', 'three');
  expect(steps()).toEqual(['person Save index.html']);
});

test('a pinned step keeps its state, and holds up the forgetting of no other', async () => {
  await history.close();
  await open({ budgetBytes: 4000 });
  const { step } = await save('scene.html', 'pinned'.padEnd(1000));
  await history.pin(step!.id, true);
  for (let count = 0; count < 12; count++) await save('index.html', `${count}`.repeat(1000));
  expect(history.list().length).toBeLessThan(6);
  await history.restore(step!.id, PERSON, 'Back');
  expect([read('scene.html'), read('index.html')]).toEqual(['pinned'.padEnd(1000), 'one']);
});

const openSteps = () =>
  createProjectSteps({
    histories: { historyFor: async () => history, keepsHistory: async () => true, personWritesSettled: async () => {} },
    renames: { step: async () => undefined, can: async () => ({ undo: false, redo: false }) },
    isBusy: () => false,
    findJob: () => undefined,
    onJobChanged() {},
  });

test('whoever is about to undo or redo is told what', async () => {
  await save('index.html', 'two', { label: 'Move', targets: [{ file: 'index.html', id: 'title', name: 'Title' }] });
  const can = () => openSteps().canStep(project);
  expect(await can()).toMatchObject({ undoLabel: 'Move Title', redoLabel: undefined });
  await undo();
  expect(await can()).toMatchObject({ undoLabel: undefined, redoLabel: 'Move Title' });
});

test('a refused undo names the later edit, not an undo that was itself taken back', async () => {
  const { step } = await save('index.html', 'two');
  await undo();
  await undo('redo');
  put('index.html', 'theirs');
  expect(await openSteps().undoOne(project, step!.id)).toMatchObject({
    reason:
      'index.html was changed later by “Changed by another program”, so nothing was undone. Undo the later changes first.',
  });
});

test('a damaged list of what was exported costs a project neither its steps nor its undo', async () => {
  put('.vantora/render-outputs.json', '{');
  await save('index.html', 'two');
  expect(await undo()).toMatchObject({ ok: true });
  expect(read('index.html')).toBe('one');
  await noteRenderOutput(project, 'film.mp4');
  expect(JSON.parse(read('.vantora/render-outputs.json')!)).toMatchObject({ paths: ['film.mp4'] });
});
