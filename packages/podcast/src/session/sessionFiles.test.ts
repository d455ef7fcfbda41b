/*
 * Runs listRecordings over a made-up disk with system folders and broken or circular links, and
 * expects the one real recording.
 */
import { mkdir, mkdtemp, rm, symlink, writeFile } from 'node:fs/promises';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { expect, onTestFinished, test } from 'vitest';
import { listRecordings } from './sessionFiles.ts';

test.skipIf(process.platform === 'win32')(
  'a whole disk may be chosen, with its bin and links that lead nowhere',
  async () => {
    const disk = await mkdtemp(join(tmpdir(), 'vna-disk-'));
    onTestFinished(() => rm(disk, { recursive: true }));
    for (const folder of ['CamA', '$RECYCLE.BIN', 'lost+found']) {
      await mkdir(join(disk, folder));
      await writeFile(join(disk, folder, 'C1.mp4'), '');
    }
    // A link to itself makes stat fail with ELOOP, one without a target with ENOENT, and `CamA/up`
    // would be walked in circles.
    await symlink('loop', join(disk, 'loop'));
    await symlink('gone', join(disk, 'gone.mp4'));
    await symlink('..', join(disk, 'CamA/up'));
    expect(await listRecordings(disk)).toEqual(['CamA/C1.mp4']);
  },
);
