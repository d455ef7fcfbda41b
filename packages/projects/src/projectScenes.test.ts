/*
 * Adds one project to another as a scene, on copies of a real film and with a real file history.
 * It follows the scene through a second adding, an undo and a removal, and then tries what must be
 * refused. The steps build on each other, so their order counts.
 */
import { createProjectWrites } from '@vantora/studio-server/files/projectWrites.ts';
import { openFileHistory } from '@vantora/studio-server/history/fileHistory.ts';
import { PERSON } from '@vantora/studio-server/history/steps.ts';
import { cpSync, existsSync, mkdtempSync, readFileSync, rmSync } from 'node:fs';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { expect, onTestFinished, test } from 'vitest';
import { createProjectScenes } from './projectScenes.ts';

test('a project becomes a scene with a name of its own and all its files, as one step', async () => {
  const base = mkdtempSync(join(tmpdir(), 'scenes-'));
  // The accent and the blank show how a folder name becomes an id: "Fähre 2" turns into `fahre-2`.
  const [project, other] = [join(base, 'film'), join(base, 'Fähre 2')];
  for (const folder of [project, other]) cpSync('dev/films/launch', folder, { recursive: true });
  const history = await openFileHistory({ project, root: join(base, 'histories'), onError() {} });
  // The history lies inside `base`, so it is closed before the folder goes.
  onTestFinished(() => history.close().then(() => rmSync(base, { recursive: true })));
  const writes = createProjectWrites({ historyOf: async () => history });
  const scenes = createProjectScenes({ writes, carryReceived: async () => {} });
  const has = (path: string) => existsSync(join(project, 'compositions', path));

  const first = await scenes.add(project, other, {});
  const page = readFileSync(join(project, first.sourcePath), 'utf8');
  expect(page).toContain('data-composition-id="fahre-2"');
  // Paths inside the added page must now start from the receiving project.
  expect(page).toContain('data-composition-src="compositions/fahre-2/compositions/timetable.html"');
  // Assets come along, but not the manifest that made the folder a project.
  expect([has('fahre-2/assets/harbour.webp'), has('fahre-2/project.json')]).toEqual([true, false]);

  // The first scene holds `fahre-2`, so this one gets a further number.
  const second = await scenes.add(project, other, {});
  expect(second.sourcePath).toBe('compositions/fahre-2-2/index.html');
  // One undo takes back the whole second scene and leaves the first.
  await history.step('undo', PERSON);
  expect([has('fahre-2-2/index.html'), has('fahre-2/index.html')]).toEqual([false, true]);
  await scenes.remove(project, first.sourcePath);
  expect(has('fahre-2')).toBe(false);

  // This composition came with the film and was not added as a scene, so it cannot be removed this
  // way.
  await expect(scenes.remove(project, 'compositions/timetable.html')).rejects.toThrow('just added');
  await expect(scenes.add(project, project, {})).rejects.toThrow('That is this project.');
  await expect(scenes.add(project, join(other, 'assets'), {})).rejects.toThrow('not a Vantora project');
});
