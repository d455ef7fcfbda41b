/*
 * Checks how `followListOrder` joins the page's order with the one that is kept, against a stubbed
 * desktop. The steps share one store, so each builds on the one before.
 */
import type { ListOrder } from '@vantora/studio-contracts/projects/homeList.ts';
import type { RecentProject } from '@vantora/studio-contracts/projects/recentProject.ts';
import { expect, test, vi } from 'vitest';
import { followListOrder } from './followListOrder.ts';
import { listViewByPath, putIntoFolder, sortBy, useListView } from './listView.ts';

test('a page takes over the order that is kept, tells its own changes, and does not answer those of others', async () => {
  const orderOf = (name: string): ListOrder => ({
    sort: { by: 'name', custom: [] },
    folders: [{ id: 'f', name, paths: ['/a'] }],
  });
  // Replaced by the listener that `followListOrder` registers; calling it plays a message from any
  // page.
  let hear: (told: { order: ListOrder; by: string }) => void = () => {};
  const keepOrder = vi.fn(async (_order: ListOrder, _by: string) => {});
  const onOrdered = (heard: typeof hear) => {
    hear = heard;
    return () => {};
  };
  vi.stubGlobal('desktop', { projects: { order: async () => orderOf('Ferries'), keepOrder, onOrdered } });
  const names = () => useListView.getState().folders.map(({ name }) => name);

  followListOrder();
  // This path is in no folder and no custom order, so the store stays as it was. A new `folders`
  // array would count as a change, and the kept order would not be taken.
  listViewByPath.move('/another', { path: '/elsewhere' } as RecentProject);
  await vi.waitFor(() => expect(names()).toEqual(['Ferries']));
  hear({ order: orderOf('Boats'), by: 'another page' });
  expect(names()).toEqual(['Boats']);
  expect(keepOrder).not.toHaveBeenCalled();

  putIntoFolder('/b', 'f');
  sortBy('edited');
  const [order, own] = keepOrder.mock.lastCall!;
  expect(order).toMatchObject({ sort: { by: 'edited' }, folders: [{ paths: ['/a', '/b'] }] });
  // Told under the page's own id, so it is ignored and "Boats" stays.
  hear({ order: orderOf('Late'), by: own });
  expect(names()).toEqual(['Boats']);
});
