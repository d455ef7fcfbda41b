import type { projectsBridge } from '@vantora/studio-contracts/bridge/areas/projects.ts';
import type { Handlers } from '@vantora/studio-contracts/bridge/entry.ts';
import { readListOrder } from '@vantora/studio-contracts/projects/homeList.ts';
import { readKept, writeKept } from '@vantora/system/files/keptRecord.ts';
import { withFileLock } from '@vantora/system/locks/withFileLock.ts';
import { join } from 'node:path';
import type { Host } from '../host.ts';

type OrderHandlers = Pick<Handlers<typeof projectsBridge>, 'projects:order' | 'projects:keepOrder'>;

/** Folders and order of the person's list. Pages change it; here it outlives them. */
export function buildListOrderHandlers({ emit, paths }: Pick<Host, 'emit' | 'paths'>): OrderHandlers {
  const file = join(paths.data, 'project-order.json');
  return {
    'projects:order': async () => readListOrder(await readKept(file, {})) ?? null,
    'projects:keepOrder': async (_event, asked, by) => {
      const order = readListOrder(asked);
      if (!order) throw new TypeError('keepOrder takes the folders and the order of a list.');
      await withFileLock(file, () => writeKept(file, order));
      emit('projects:ordered', { order, by: String(by) });
    },
  };
}
