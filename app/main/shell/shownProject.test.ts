/*
 * Checks that a project's new id reaches the disk and is read back by a second instance, which
 * stands for the next start of the app. There is no window, so the id can come only from the file.
 */
import { mkdtemp, rm, writeFile } from 'node:fs/promises';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { expect, onTestFinished, test } from 'vitest';
import { createShownProject } from './shownProject.ts';

test('the next start opens on the shown project also when its folder has moved after the page was gone', async () => {
  const folder = await mkdtemp(join(tmpdir(), 'shown-'));
  onTestFinished(() => rm(folder, { recursive: true }));
  const file = join(folder, 'shown-project.json');
  await writeFile(file, '{"project":"before"}');
  const start = () => createShownProject(file, () => undefined);

  const shown = start();
  await shown.moved('before', 'after');
  // Ignored, since the project known by now is after, not another.
  await shown.moved('another', 'elsewhere');
  // moved does not wait for the write. Without this the new instance could still read the old id.
  await shown.written();
  expect(await start().get()).toBe('after');
});
