/*
 * Follows one kept choice through two launches and a change of account, with a variable standing
 * in for the flags that hold.
 */
import { mkdtemp, rm } from 'node:fs/promises';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { expect, onTestFinished, test, vi } from 'vitest';
import { type ViewStatus, createViewAsUser } from './viewAsUser.ts';

test('only the makers can switch; the view outlives the launch, but not another account', async () => {
  const folder = await mkdtemp(join(tmpdir(), 'view-'));
  onTestFinished(() => rm(folder, { recursive: true }));
  const told: ViewStatus[] = [];
  let ordinary = false;
  const launch = () =>
    createViewAsUser({
      file: join(folder, 'view.json'),
      isStaff: (email) => email === 'maker',
      // Answers a turn later, so that the switching state can be seen in between.
      askFlags: (as) => new Promise(setImmediate).then(() => void (ordinary = 'ordinary' in as)),
      flagsAreOrdinary: () => ordinary,
      onChange: (status) => told.push(status),
      onSwitched: () => {},
    });
  const view = await launch();
  // Nobody is signed in yet, so the choice is neither taken nor kept.
  expect(await view.set(true, 'menu')).toBeNull();
  await view.signedInAs('maker');
  await view.set(true, 'menu');
  await vi.waitFor(() => expect(told).toEqual([{ on: false }, { on: true, switching: true }, { on: true }]), 10_000);

  const later = await launch();
  await later.signedInAs('maker');
  expect(later.read()?.on).toBe(true);
  // The guest's sign-in turns the kept choice off, so the maker does not get it back.
  for (const account of ['guest', 'maker']) await later.signedInAs(account);
  expect(later.read()?.on).toBe(false);
});
