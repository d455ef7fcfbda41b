import type { projectsBridge } from '@vantora/studio-contracts/bridge/areas/projects.ts';
import type { Handlers } from '@vantora/studio-contracts/bridge/entry.ts';
import { readListOrder, type ListOrder } from '@vantora/studio-contracts/projects/homeList.ts';
import type { Folder } from '@vantora/studio-contracts/units.ts';
import { readKept, writeKept } from '@vantora/system/files/keptRecord.ts';
import { withFileLock } from '@vantora/system/locks/withFileLock.ts';
import { join } from 'node:path';
import type { Host } from '../host.ts';
import type { ProjectService } from './projectService.ts';

type OrderHandlers = Pick<Handlers<typeof projectsBridge>, 'projects:order' | 'projects:keepOrder'>;

/** Folders and order of the person's list. Pages change it; here it outlives them. */
export function buildListOrderHandlers(
  { recents }: Pick<ProjectService, 'recents'>,
  { emit, joints, paths }: Pick<Host, 'emit' | 'joints' | 'paths'>,
): OrderHandlers {
  const file = join(paths.data, 'project-order.json');
  const read = async () => readListOrder(await readKept(file, {}));
  /** Where projects have gone that a page may still know by their old folder. */
  const moved = new Map<Folder, Folder>();

  async function upToDate(order: ListOrder): Promise<ListOrder> {
    if (moved.size === 0) return order;
    // Another project may lie there by now.
    const listed = new Set((await recents.read()).map(({ path }) => path));
    const now = (path: Folder): Folder => (listed.has(path) || !moved.has(path) ? path : now(moved.get(path)!));
    return {
      sort: { ...order.sort, custom: order.sort.custom.map(now) },
      folders: order.folders.map((folder) => ({ ...folder, paths: folder.paths.map(now) })),
    };
  }

  // A folder also takes its project's name as the app quits, when no page is there to hear of it.
  joints.hear('projectMove', async (from) => async (at) => {
    if (at === undefined || at === from) return;
    moved.set(from, at);
    moved.delete(at);
    await withFileLock(file, async () => {
      const order = await read();
      if (order) await writeKept(file, await upToDate(order));
    });
  });

  return {
    'projects:order': async () => (await read()) ?? null,
    'projects:keepOrder': async (_event, asked, by) => {
      const given = readListOrder(asked);
      if (!given) throw new TypeError('keepOrder takes the folders and the order of a list.');
      const order = await withFileLock(file, async () => {
        const latest = await upToDate(given);
        await writeKept(file, latest);
        return latest;
      });
      emit('projects:ordered', { order, by: String(by) });
    },
  };
}
