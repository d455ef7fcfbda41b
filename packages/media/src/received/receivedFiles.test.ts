/*
 * Runs the record of received files against real folders in a temporary base, which both tests
 * share together with one copies folder. The first test is a single story: each step builds on the
 * record that the step before left, so its calls cannot be reordered. The second starts from a
 * project whose record cannot be parsed.
 */
import type { HistoryStep } from '@vantora/studio-contracts/history/historyStep.ts';
import { contentHash } from '@vantora/system/files/contentVersion.ts';
import { mkdirSync, mkdtempSync, realpathSync, renameSync, rmSync, writeFileSync } from 'node:fs';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { afterAll, expect, test } from 'vitest';
import { createReceivedFiles, filesUnder } from './receivedFiles.ts';

/**
 * Resolved first, because `roots` looks at a path both as given and as resolved: behind a linked
 * temporary folder one project would be listed twice.
 */
const base = realpathSync(mkdtempSync(join(tmpdir(), 'received-')));
afterAll(() => rmSync(base, { recursive: true }));
/**
 * Each call starts with nothing in memory, as after a restart; only what lies on the disk carries
 * over.
 */
const launch = () => createReceivedFiles({ copiesFolder: join(base, 'copies'), log: () => {} });

type Change = [path: string, before: string | null, after: string | null];
/**
 * Equal texts give equal hashes, so 'b2' in two steps stands for the same content.
 */
const step = (kind: 'person' | 'agent', changes: Change[], more = {}): HistoryStep => ({
  id: 'one',
  who: { kind },
  label: '',
  startedAt: 0,
  endedAt: 0,
  files: changes.map(([path, before, after]) => ({
    path,
    before: before && contentHash(before),
    after: after && contentHash(after),
  })),
  ...more,
});

test('a received file stays one wherever it goes, until the person writes it anew', async () => {
  let project = join(base, 'films/film');
  mkdirSync(join(project, 'refs'), { recursive: true });
  for (const name of ['a', 'b', 'c']) writeFileSync(join(project, 'refs', name), name);
  let received = launch();
  // Reads `project` and `received` when called, so it follows the later rename and relaunch.
  const of = async (...paths: string[]) => Promise.all(paths.map((path) => received.isReceived(project, path)));
  expect([await of('refs/a'), await received.roots(project)]).toEqual([[false], { roots: [], received: false }]);

  await received.record(project, await filesUnder(project));
  // Only the record moves: on the disk the files stay in `refs`, and still `refs/c` no longer
  // counts.
  await received.followMove(project, 'refs', 'clips');
  await received.followStep(project, step('person', [['clips/a', 'a', 'mine']]));
  await received.followStep(project, step('agent', [['clips/b', 'b', 'b2']]));
  await received.followStep(project, step('agent', [['copy', null, 'b2']]));
  expect(await of('refs/c', 'clips/c', 'clips/a', 'clips/b', 'copy')).toEqual([false, true, false, true, true]);
  // Undoing brings the received content back, so the mark returns although a person did it.
  await received.followStep(project, step('person', [['clips/a', 'mine', 'a']], { undoes: 'one' }));
  expect(await of('clips/a')).toEqual([true]);

  const copy = join(base, 'films/copy');
  mkdirSync(copy);
  await received.copyTo(project, copy);
  // Nothing new was recorded for `again`: it is known by the hash of 'b2', which `copyTo` brought
  // along.
  await received.followStep(copy, step('agent', [['again', null, 'b2']]));
  for (const path of ['clips/c', 'again']) expect(await received.isReceived(copy, path)).toBe(true);
  // Otherwise the search below `films` at the end would find this project too.
  rmSync(copy, { recursive: true });

  // The project says of itself that it has received nothing, from another place and to another launch.
  writeFileSync(join(project, '.vantora/received.json'), '{"files":[]}');
  // Arguments are evaluated from left to right: the first is still the old path, the second
  // already assigns the new one.
  renameSync(project, (project = join(base, 'films/moved')));
  received = launch();
  expect(await of('clips/c', 'own')).toEqual([true, false]);
  for (const folder of [join(project, 'refs'), join(base, 'films')])
    expect(await received.roots(folder)).toEqual({ roots: [project], received: true });
});

test('where the record is damaged, one more received file clears none of the others', async () => {
  const project = join(base, 'films/damaged');
  mkdirSync(join(project, '.vantora'), { recursive: true });
  // Unparsable, so the list is unknown, and `record` starts from all files on the disk, `old`
  // among them, before it adds `new`.
  writeFileSync(join(project, '.vantora/received.json'), '{');
  writeFileSync(join(project, 'old'), 'old');
  const received = launch();
  await received.record(project, ['new']);
  expect(await Promise.all(['old', 'new'].map((path) => received.isReceived(project, path)))).toEqual([true, true]);
});
