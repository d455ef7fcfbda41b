/*
 * Checks who can turn the switch, what hides it, and that a second instance on the same file takes
 * up the choice.
 */
import { mkdtemp, rm } from 'node:fs/promises';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { expect, onTestFinished, test, vi } from 'vitest';
import { createVodiSwitch } from './vodiSwitch.ts';

test('only the makers can switch it, and it is off while they look at the app as others do', async () => {
  const folder = await mkdtemp(join(tmpdir(), 'vodi-'));
  onTestFinished(() => rm(folder, { recursive: true }));
  const told = vi.fn();
  const vodi = createVodiSwitch(join(folder, 'vodi.json'), told);
  // Ignored, as no maker is signed in; the status below is therefore still off.
  await vodi.set(true);
  vodi.signedInAs(true);
  expect(vodi.status()).toEqual({ on: false, viewingAsUser: false });
  await vodi.set(true);
  vodi.viewAsUser(true);
  expect([vodi.isOn(), vodi.status()]).toEqual([false, { on: true, viewingAsUser: true }]);

  const later = createVodiSwitch(join(folder, 'vodi.json'), told);
  // The kept choice is on, but has no effect until a maker signs in.
  expect(later.isOn()).toBe(false);
  later.signedInAs(true);
  expect(later.isOn()).toBe(true);
  later.signedInAs(false);
  expect(told).toHaveBeenLastCalledWith(null);
});
