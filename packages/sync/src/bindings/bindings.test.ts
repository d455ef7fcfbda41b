/*
 * Tests the binding store against real files in a fresh temporary folder, and the lanes in memory.
 * The store tests damage or copy files behind the store's back and then look at what it returns,
 * reports and leaves on the disk. The lane test queues all its calls at once, so its answers
 * depend on their order.
 */
import { damagedRecord } from '@vantora/system/files/keptRecord.ts';
import { hearReports } from '@vantora/system/reports/record.ts';
import { mkdtempSync, readdirSync, readFileSync, rmSync, writeFileSync } from 'node:fs';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { afterEach, beforeEach, expect, onTestFinished, test } from 'vitest';
import type { SyncBinding } from '../records.ts';
import { bindingId, createSyncBindingStore } from './bindingStore.ts';
import { bindingLanes } from './lanes.ts';

let folder: string;
beforeEach(() => void (folder = mkdtempSync(join(tmpdir(), 'bindings-'))));
afterEach(() => rmSync(folder, { recursive: true }));

/**
 * Has no `folderMark`: `write` adds one where it can identify the project's folder, so the
 * comparisons with `film` need a path that does not exist.
 */
const film: SyncBinding = {
  version: 1,
  backend: 'https://api.example',
  account: 'ada',
  projectPath: '/films/boat',
  compositionId: 'one',
  ownerSpaceId: 'home',
  boundAt: 1,
  base: null,
  inflight: null,
  savedHere: [],
};
const fileOf = (binding: SyncBinding) => join(folder, 'bindings', `${bindingId(binding)}.json`);

test('a damaged binding is told and never lost, and its second copy takes its place', async () => {
  const told: string[] = [];
  const stop = hearReports((record) => {
    if (record.kind === 'error' && record.place === damagedRecord) told.push((record.error as Error).message);
  });
  onTestFinished(stop);
  told.length = 0;
  const store = createSyncBindingStore(folder);
  await store.write(film);
  // Cut off in the middle, the text can't be parsed and is read as null, not as a missing file.
  // That is what sends `read` to the second copy.
  writeFileSync(fileOf(film), '{"version": 1, "ba');
  // `read` comes first and repairs the file, so `list` already finds a good one and only one
  // report is made.
  expect([await store.read(film), await store.list(film.backend, 'ada')]).toEqual([film, [film]]);
  expect(told).toEqual([expect.stringContaining('“boat” was damaged')]);

  // Both are gone: it is not known whether the project syncs, and whatever is begun anew leaves the old file as it is.
  for (const file of [fileOf(film), `${fileOf(film)}.last`])
    writeFileSync(file, JSON.stringify({ ...film, version: 2 }));
  // Each store reports a file once; the first one would stay silent about this second damage.
  const again = createSyncBindingStore(folder);
  expect(await again.read(film)).toBeNull();
  // The key can still be read from a version 2 record, so its project is named as unresolved.
  expect(await again.checked()).toMatchObject({ bindings: [], unresolved: ['/films/boat'], unreadable: false });
  expect(told).toHaveLength(2);
  await again.write({ ...film, compositionId: 'two' });
  const aside = readdirSync(join(folder, 'bindings')).filter((name) => name.includes('damaged'));
  // The first repair has set a file aside too, so this one is looked for among several.
  expect(aside.map((name) => readFileSync(join(folder, 'bindings', name), 'utf8'))).toContain(
    JSON.stringify({ ...film, version: 2 }),
  );
});

test('a stored binding keeps what holds, and is nobody else’s', async () => {
  const store = createSyncBindingStore(folder);
  const owner = { name: 'Acme', kind: 'company' } as unknown as NonNullable<SyncBinding['owner']>;
  await store.write({ ...film, placedIn: 'team', owner });
  // Both extras are dropped on reading: `placedIn` counts only together with `sharedFrom`, and
  // `company` is no known kind of owner.
  expect(await store.read(film)).toEqual(film);
  const other = { ...film, projectPath: '/films/lake' };
  // The copy lies under the name for the lake but holds the key of the boat. It is nobody's
  // binding there, and `checked` lists the boat as unresolved although its own file is good.
  writeFileSync(fileOf(other), readFileSync(fileOf(film)));
  const checked = await store.checked();
  expect([await store.read(other), checked.unresolved, await checked.changed()]).toEqual([
    null,
    ['/films/boat'],
    false,
  ]);
  expect(await store.write(other, () => false)).toBe(false);
  // The refused write is enough for `changedNow`, since a turn is counted before its work begins.
  // `remove` runs only after that answer is taken.
  expect([checked.changedNow(), await store.remove(film), await store.read(film)]).toEqual([true, true, null]);
});

test('a workspace that does not sync is remembered for a day', async () => {
  const store = createSyncBindingStore(folder);
  await store.noteRefusal('api', 'ada', 'home', { kind: 'byok', at: 1000 });
  await store.noteRefusal('api', 'ada', 'team', { kind: 'not-enabled', at: 80_000_000 });
  expect(Object.keys(await store.refusals('api', 'ada', 2000))).toEqual(['home', 'team']);
  // 86,401,000 is exactly a day after 1000, and `home` is already forgotten; `team` is 6,401,000
  // ms old and stays.
  expect(Object.keys(await store.refusals('api', 'ada', 86_401_000))).toEqual(['team']);
  await store.noteRefusal('api', 'ada', 'team', null);
  expect(await store.refusals('api', 'ada', 86_401_000)).toEqual({});
});

test('who read a binding before it moved on writes nothing', async () => {
  const lanes = bindingLanes();
  const done: string[] = [];
  const note = (what: string) => async () => void done.push(what);
  const [{ at: mine }, { at: theirs }] = await Promise.all([
    lanes.read('a', note('one')),
    lanes.read('a', note('two')),
  ]);
  const generation = lanes.generation('a');
  // The first write moves the lane and `mine` to revision 1. `theirs` still says 0 and is refused,
  // while `mine` may write again. The rejected write neither raises the revision nor stops the
  // queue, and after the end both late writes meet a newer generation.
  const answers = await Promise.all([
    lanes.writeIf('a', mine, note('mine')),
    lanes.writeIf('a', theirs, note('stale')),
    lanes.writeIf('a', mine, note('mine again')),
    lanes.write('a', generation, () => Promise.reject(new Error('full'))).catch(() => 'failed'),
    lanes.endIf('a', generation, () => false, note('not yet')),
    lanes.endIf('a', generation, () => true, note('end')),
    lanes.write('a', generation, note('late')),
    lanes.writeIf('a', mine, note('late')),
  ]);
  expect(answers).toEqual([true, false, true, 'failed', false, true, false, false]);
  expect(done).toEqual(['one', 'two', 'mine', 'mine again', 'end']);
});
