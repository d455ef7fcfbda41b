import type { RecentProject } from '@vantora/studio-contracts/projects/recentProject.ts';
import { EventEmitter, once } from 'node:events';
import { expect, test } from 'vitest';
import { createPosters, type PosterParts } from './posters.ts';

test('a project that is held gets its poster when the last hold ends, and keeps no other waiting', async () => {
  const made: string[] = [];
  const news = new EventEmitter();
  // Films that show nothing need no page.
  const posters = createPosters({
    projects: {
      recents: { find: async () => ({}), changeRecord: async (path: string) => made.push(path) },
      describe: async (path: string) => ({ path, id: 'id', editedAt: 1 }) as RecentProject,
      isBusy: () => false,
    },
    stamp: async () => false,
    whenSeen: async () => {},
    emit: (_name: string, { path }: { path: string }) => news.emit(path),
    shell: { can: () => true },
  } as unknown as PosterParts);
  /** Posters are made in their order: after this one, all that was asked before has had its turn. */
  const other = async () => {
    posters.refresh('/other');
    await once(news, '/other');
  };

  const [first, second] = [posters.hold('/held'), posters.hold('/held')];
  posters.refresh('/held');
  await other();
  first();
  first();
  await other();
  expect(made).toEqual(['/other', '/other']);
  second();
  await once(news, '/held');
  expect(made).toEqual(['/other', '/other', '/held']);
});
