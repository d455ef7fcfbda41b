/*
 * Checks that a folder remembered on one drive counts as away when it is now found on another.
 */
import { mkdir, mkdtemp, rm } from 'node:fs/promises';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { expect, onTestFinished, test } from 'vitest';
import { writeKept } from './keptRecord.ts';
import { createKnownDrives } from './knownDrives.ts';

test('the empty folder of a drive that is away is not taken for the drive, until the person chooses it', async () => {
  const base = await mkdtemp(join(tmpdir(), 'drives-'));
  onTestFinished(() => rm(base, { recursive: true }));
  const films = join(base, 'usb/Films');
  await mkdir(films, { recursive: true });
  // As an earlier launch saw it.
  await writeKept(join(base, 'drives.json'), { [films]: join(base, 'usb') });
  const drives = createKnownDrives(join(base, 'drives.json'));
  // `films` is remembered under `usb`, but no drive hangs in there, so it is away. `base` is not
  // remembered yet and counts as present.
  expect([await drives.isAway(films, 'folder'), await drives.isAway(base, 'folder')]).toEqual([true, false]);
  await drives.choose(films);
  // A new instance knows only what `choose` has written to the file.
  expect(await createKnownDrives(join(base, 'drives.json')).isAway(films, 'folder')).toBe(false);
});
