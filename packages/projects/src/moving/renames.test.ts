/*
 * Tests that a project takes its new name at once while its folder follows later, using real
 * folders below a temporary root. `home` connects a list, the folder moves with their notes, and
 * the renames, and lets a test switch `state.busy` to hold a folder back. Moves are observed in
 * two places: `state.moved` holds what the renames report, and `lay` holds where the participants
 * were told the folder lies. Some tests call `moves.move` directly to check its refusals and its
 * way back.
 */
import { access, mkdtemp, rename, rm } from 'node:fs/promises';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { afterEach, beforeEach, expect, onTestFinished, test } from 'vitest';

import { writeBlankProject } from '../blankProject.ts';
import { createFolderMoves } from './folderMoves.ts';
import { createMoveNotes } from './moveNotes.ts';
import { holdProjects } from '../projectHolds.ts';
import { createRecents } from '../list/recents.ts';
import { createRenames, type RenameParts } from './renames.ts';

/**
 * Replaced before each test. The list reads it through functions, and `home` builds its paths from
 * it when called, so `home` must be called inside a test.
 */
let root = '';
beforeEach(async () => void (root = await mkdtemp(join(tmpdir(), 'renames-'))));
afterEach(() => rm(root, { recursive: true, force: true }));

async function home(names = ['Untitled'], more: Partial<RenameParts> = {}) {
  const recents = createRecents({ file: () => join(root, 'recents.json'), projectsRoot: () => root });
  for (const name of names) {
    await writeBlankProject(join(root, name), { name });
    await recents.touch({ path: join(root, name), name, openedAt: new Date().toISOString() });
  }
  const moves = createFolderMoves({
    notes: createMoveNotes(join(root, 'moves.json')),
    // Each participant gives back a function that later receives the folder's place. `lay` is
    // declared further down, which works because the push happens only during a move.
    participants: () => [async () => (at) => lay.push(at)],
  });
  const lay: (string | undefined)[] = [];
  const state = { busy: false, moved: [] as string[] };
  const renames = createRenames({
    recents,
    moves,
    isBusy: () => state.busy,
    onNamed: () => {},
    onMoved: (_from, to) => void state.moved.push(to),
    pollMs: 5,
    ...more,
  });
  // With a budget of 0, `finish` makes one pass and clears the timers of projects still parked, so
  // a busy project is not polled after its test.
  onTestFinished(() => renames.finish(0).then(() => {}));
  return { ...renames, recents, moves, state, lay, path: join(root, names[0]!) };
}

test('a project in use has its new name at once, and its folder follows when it is free', async () => {
  const { rename, recents, state, path, lay } = await home();
  state.busy = true;
  await rename(path, 'Holm');
  // The second name replaces the first while the folder still waits, so the folder goes straight
  // to `First boat` and is never called `Holm`.
  await rename(path, 'First boat');
  expect(await recents.find(path)).toMatchObject({ path, name: 'First boat', folderFollows: true });
  state.busy = false;
  const to = join(root, 'First boat');
  await expect.poll(() => state.moved).toEqual([to]);
  expect(await recents.find(to)).toMatchObject({ name: 'First boat' });
  expect(lay).toEqual([to]);
});

test('a folder that moved before a crash is found under its new name', async () => {
  const { rename: giveName, recents, loadOwed, state, path } = await home();
  state.busy = true;
  await giveName(path, 'Holm');
  // Moves the folder behind the list's back, as if the app had died between the move and its
  // record. The project stays busy, so the parked attempt cannot interfere.
  await rename(path, join(root, 'Holm'));
  await loadOwed();
  // `loadOwed` finds the old path gone and the new one there, so it only corrects the record. The
  // owed mark goes too, since name and folder now agree.
  expect((await recents.read()).map((record) => [record.path, record.folderFollows])).toEqual([
    [join(root, 'Holm'), undefined],
  ]);
  expect(state.moved).toEqual([join(root, 'Holm')]);
});

test('a move whose record cannot be written has not happened', async () => {
  const { moves, path, lay } = await home();
  const record = () => Promise.reject(new Error('disk full'));
  await expect(moves.move(path, join(root, 'Holm'), record)).rejects.toThrow('disk full');
  await access(join(path, 'index.html'));
  // The participants are told the old path, because the folder was put back when its record
  // failed.
  expect(lay).toEqual([path]);
});

test.each([
  [true, 'in the cloud now, but not on this computer'],
  [false, 'disk full'],
])('a name that cannot be kept here: its copy in the cloud has it is %s', async (isInCloud, told) => {
  const { rename, recents, path } = await home(undefined, { renameElsewhere: async () => isInCloud });
  // Replaces the method on the very object the renames use, so the cloud step still succeeds or
  // declines before the local write fails.
  recents.changeRecord = () => Promise.reject(new Error('disk full'));
  await expect(rename(path, 'Holm')).rejects.toThrow(told);
});

test('a taken name, a taken place and a held project refuse', async () => {
  const { rename, moves, path } = await home(['One', 'Two']);
  // `two` collides with the listed `Two` by its name key, so it is refused even where the drive
  // tells the two spellings apart.
  await expect(rename(path, 'two')).rejects.toThrow('“two” is taken.');
  await expect(moves.move(path, join(root, 'Two'), async () => {})).rejects.toThrow('Try again.');
  await holdProjects([path], 'moved', async () => {
    // Tried from inside the hold, so the refusal comes from the hold itself: `Three` is a free
    // place.
    await expect(moves.move(path, join(root, 'Three'), async () => {})).rejects.toThrow('That project is being moved.');
  });
  await access(join(path, 'index.html'));
});
