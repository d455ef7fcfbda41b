/*
 * Tests the build switch against a real settings file in a temporary folder, with the list of
 * builds and the updater faked. `open` wires these up for each test. Because `install` is a mock,
 * nothing is installed, and a test that needs the step after installation calls it by hand. A
 * relaunch is played by reading the settings file again.
 */
import { mkdtemp, rm } from 'node:fs/promises';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { expect, onTestFinished, test, vi } from 'vitest';
import { createBuildPick } from './buildPick.ts';
import { readUpdateSettings } from './updateSettings.ts';

async function open() {
  const folder = await mkdtemp(join(tmpdir(), 'pick-'));
  onTestFinished(() => rm(folder, { recursive: true }));
  const file = join(folder, 'updates.json');
  const row = { date: '2026-01-02', title: 'One' };
  const who = { isStaff: true };
  const [settings, install] = [readUpdateSettings(file), vi.fn()];
  const pick = createBuildPick({
    isStaff: () => who.isStaff,
    list: async () => [
      { build: 'b9', holds: true, ...row },
      { build: 'b8', holds: false, ...row },
      { build: 'b7', holds: true, bad: true, ...row },
    ],
    ...{ running: 'b9', settings, updater: { check: async () => {}, install } },
  });
  // `isStaff` reads `who` at each call, so a test can change it halfway through a pick.
  return { ...pick, again: () => readUpdateSettings(file), install, settings, who };
}

test('only the makers switch builds, only to good ones, and only when they say so themselves', async () => {
  const { builds, install, pick, who } = await open();
  const ask = vi.fn(async () => false);
  await expect(pick('b1', ask)).rejects.toThrow('b1 is not one of the builds to pick.');
  await expect(pick('b7', ask)).rejects.toThrow("b7 is marked bad, so it can't be picked.");
  expect(ask).not.toHaveBeenCalled();
  await expect(pick('b8', ask)).rejects.toThrow('Not switched.');
  expect(ask).toHaveBeenCalledWith(expect.objectContaining({ detail: expect.stringContaining('older than b9') }));
  // Assigning false and negating it yields true: the question is answered with yes while staff
  // status is lost, which only the check after `ask` can catch.
  const signsOut = async () => !(who.isStaff = false);
  await expect(pick('b8', signsOut)).rejects.toThrow('Only Zentrik staff can pick a build.');
  await expect(pick(null, ask)).rejects.toThrow('Only Zentrik staff can pick a build.');
  expect([(await builds()).builds, install.mock.calls.length]).toEqual([[], 0]);
});

test('a build that does not hold is kept for one launch, whatever else is set in it', async () => {
  const { again, install, pick, settings } = await open();
  await pick('b8', async () => true);
  expect(settings.pinned).toBeUndefined();
  // The pin is written by this callback, not by `pick` itself, which is why nothing was pinned a
  // line earlier.
  await install.mock.calls[0]![0].pick.installed();
  const next = again();
  // `next` still knows b8, but this write must leave it out of the file; otherwise the launch
  // after it would stay on b8 too.
  await next.setAutomatic(false);
  expect([next.pinned, next.automatic]).toEqual(['b8', false]);
  const last = again();
  expect([last.pinned, last.automatic]).toEqual([undefined, false]);
});
