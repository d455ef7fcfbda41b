/*
 * These tests run the workspace code: the choice of a workspace, the folders made for it, the
 * moves of projects into them, the change of workspace by sign-in, and the shared review lookups.
 * The two about folders work on a home from `makeHome`, while accounts, sessions and lookups are
 * small stubs whose answers a test sets or changes midway. The migration test is one long story,
 * in which each step builds on what the one before left on disk.
 */
import type { WorkspaceSwitch } from '@vantora/studio-contracts/account/accountState.ts';
import { expect, test, vi } from 'vitest';

import { makeHome } from '../list/list.testkit.ts';
import { type Workspace, choosePlacement } from './choosePlacement.ts';
import { reviewProjectLookups } from './reviewLookups.ts';
import { ensureWorkspaceFolder, workspaceFolderName } from './workspaceFolders.ts';
import { type WorkspaceSession, createWorkspacePlacement } from './workspacePlacement.ts';
import { createWorkspaceSwitch } from './workspaceSwitch.ts';

const me: Workspace = { space_id: 'p1', name: 'Me', kind: 'personal', can_create_review: true, bound: false };
/**
 * The colon matters: the folder made from this name is expected as `Acme - Films--t1`.
 */
const acme: Workspace = { ...me, space_id: 't1', name: 'Acme: Films', kind: 'team' };

test.each([
  { why: 'offline nothing changes', spaces: null, then: [acme, false] },
  { why: 'the person’s choice holds', spaces: [me, acme], then: [acme, false] },
  { why: 'until it is not allowed', spaces: [me, { ...acme, can_create_review: false }], then: [me, true] },
  {
    why: 'a bound workspace goes before it',
    spaces: [{ ...me, bound: true }, acme],
    then: [{ ...me, bound: true }, false],
  },
])('$why', ({ spaces, then }) => {
  // The stored choice is the same team in each row, so only the list of workspaces decides the
  // outcome.
  const { space, lost } = choosePlacement(spaces, { space: acme, local: true });
  expect([space, lost]).toEqual(then);
});

test('a workspace gets one folder, beside a stranger’s of its name, however many ask', async () => {
  const { at, home, write } = await makeHome();
  // This folder already has the very name that the workspace would get, so the new one has to
  // become `Acme 2--t1`.
  await write({ 'Acme--t1/notes.txt': '' });
  const ensure = () => ensureWorkspaceFolder(home, { id: 't1', label: 'Acme', dev: false }, () => true);
  // Both calls begin before either has ended; equal paths show that the second makes no further
  // folder.
  expect(await Promise.all([ensure(), ensure()])).toEqual([at('Acme 2--t1'), at('Acme 2--t1')]);
  // The limit counts bytes, not characters: 300 times `ä` alone is 600 bytes in UTF-8.
  expect(Buffer.byteLength(workspaceFolderName('ä'.repeat(300), 'x'.repeat(100)))).toBeLessThanOrEqual(255);
  expect(() => workspaceFolderName('Acme', '../t1')).toThrow("can't name a folder");
});

test('projects go to their workspace’s folder, but none that is in use, a shared copy, or whose name is taken', async () => {
  const { at, busy, listed, mover, project, recents, root } = await makeHome();
  const names = ['Team', 'Busy', 'Shown', 'Copy', 'Taken'];
  // `Loose` is listed like the others but is missing from `names`, so `owners` gives it no
  // workspace.
  for (const name of [...names, 'Loose']) await project(`Videos/Vantora/${name}`, { listed: true });
  await recents.changeRecord(`${root}/Copy`, (record) => ({ ...record, sharedCopy: true }));
  busy.add(`${root}/Busy`);
  let isOn = false;
  const session: WorkspaceSession = {
    foldersOn: () => isOn,
    dev: false,
    spaces: async () => [me, acme],
    placement: () => ({ space: acme, local: true }),
    keepPlacement: async () => {},
    // `Copy` has an owner here as well, so only its `sharedCopy` mark keeps it from moving.
    owners: async () => new Map(names.map((name) => [`${root}/${name}`, 't1'])),
  };
  const workspaces = createWorkspacePlacement({ recents, mover, projectsRoot: () => root, session: () => session });
  const migrate = () => workspaces.migrate((path) => path.endsWith('Shown'));
  expect([await migrate(), await workspaces.forNewProject()]).toEqual([[], undefined]);

  isOn = true;
  const team = 'Videos/Acme - Films--t1';
  expect((await workspaces.forNewProject())!.folder).toBe(at(team));
  // What comes from the cloud lies with its owner; somebody else's project with none of the person's workspaces.
  expect([(await workspaces.forNewProject('t1'))!.folder, await workspaces.forNewProject('theirs')]).toEqual([
    at(team),
    undefined,
  ]);
  // It differs from `Taken` only in case, and still the name counts as taken, so `Taken` stays
  // where it is.
  await project(`${team}/taken`);
  expect(await migrate()).toEqual([{ from: `${root}/Team`, to: at(`${team}/Team`) }]);

  expect(await workspaces.teamMoveOffer(`${root}/Loose`)).toEqual({ workspaceId: 't1', name: acme.name });
  // `p1` is the personal workspace, not the team on offer, so nothing moves.
  await expect(workspaces.moveToTeam(`${root}/Loose`, 'p1')).rejects.toThrow();
  await workspaces.moveToTeam(`${root}/Loose`, 't1');
  expect(await workspaces.placeOf(at(`${team}/Loose`))).toEqual({ kind: 'inTeam', name: acme.name });

  // Moved out by hand, it is known by its note.
  await mover.moveInto(at(`${team}/Loose`), root);
  // `owners` still says nothing of `Loose`; the id `t1` comes from the note that `moveToTeam`
  // wrote into it.
  await migrate();
  expect((await listed()).filter((path) => path.startsWith(team))).toEqual([`${team}/Loose`, `${team}/Team`]);
});

test('a change of workspace ends with its sign-in, and fails when that never does', async () => {
  const told: WorkspaceSwitch[] = [];
  const change = createWorkspaceSwitch((state) => told.push(state), 1);
  const account = (ended: Promise<void>) => ({
    workspaceId: () => 'p1',
    stopWork: async () => {},
    signIn: async () => ({ ended }),
    cancelSignIn: vi.fn(),
  });
  const away = account(new Promise(() => {}));
  // Asking for the workspace that is already open returns early and announces nothing.
  expect(await change.ask(away, 'p1')).toBeNull();
  await change.ask(account(Promise.resolve()), 't1');
  // This sign-in never settles, so the limit of 1 ms has to end it: the failure is announced
  // first, then the sign-in is cancelled.
  await change.ask(away, 't2');
  await vi.waitFor(() => expect(away.cancelSignIn).toHaveBeenCalledOnce(), 10_000);
  change.dismiss();
  expect(told).toEqual([{ to: 't1' }, null, { to: 't2' }, { to: 't2', failed: true }, null]);
});

test('a review is looked up once for all who ask, but never for one account by another', async () => {
  let [generation, asked] = [1, 0];
  const lookUp = reviewProjectLookups({ generation: () => generation, find: async () => ++asked });
  // Both are asked in generation 1 and share one `find`; the third call comes after the change and
  // gets a `find` of its own.
  const before = [lookUp('t1', 'film'), lookUp('t1', 'film')];
  generation++;
  expect(await Promise.all([...before, lookUp('t1', 'film')])).toEqual([1, 1, 2]);
});
