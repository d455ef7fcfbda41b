import { mkdir } from 'node:fs/promises';
import { expect, test, vi } from 'vitest';

import { makeHome } from '../list/list.testkit.ts';
import { walkRequest } from '../search/searchPlaces.ts';
import { createWalkMemory } from './walkMemory.ts';
import { planWalk } from './walkPlan.ts';

const disk = vi.hoisted(() => ({ writes: 0 }));
vi.mock('node:fs', async (importReal) => {
  const real = await importReal<typeof import('node:fs')>();
  function appendFileSync(...given: Parameters<typeof real.appendFileSync>) {
    if (disk.writes++ > 0) throw new Error('ENOSPC');
    real.appendFileSync(...given);
  }
  return { ...real, appendFileSync };
});

test('on a full disk the walk remembers nothing, and finds all the same', async () => {
  const { at, data, home, project, root } = await makeHome();
  await project('work/film');
  // What is known of the home folder is more than waits to be written.
  const names = Array.from({ length: 1200 }, (_, place) => String(place).padEnd(240, 'x'));
  await Promise.all(names.map((name) => mkdir(at(name))));
  const places = { platform: 'linux', home, ownFolders: [root], dataFolder: data };
  const plan = await planWalk(walkRequest(places, {}, { budgetMs: 600_000, remotion: false }), async () => '');
  const told = vi.spyOn(console, 'error').mockReturnValue();
  const found: string[] = [];
  await createWalkMemory()({ ...plan, cpu: 0 }, ({ projects }) => {
    found.push(...projects.map(({ sourcePath }) => sourcePath));
  });
  expect(found).toEqual([at('work/film')]);
  expect(told).toHaveBeenCalledWith(expect.stringContaining('cache cannot be used'), 'ENOSPC');
});
