import { listMeta } from '@vantora/exports/exportMeta.ts';
import type { Folder } from '@vantora/studio-contracts/units.ts';
import { flagOn } from '@vantora/system/flags/flags.ts';
import { access, constants } from 'node:fs/promises';
import { setImmediate as pause } from 'node:timers/promises';
import { projectsOf } from '../projects/projectService.ts';
import type { Host } from '../host.ts';
import type { RenderService } from './renderService.ts';

/** Home counts the films that a project has given. */
export function createExportCounts(host: Host, { reads }: Pick<RenderService, 'reads'>) {
  const { recents } = projectsOf(host);
  let catchingUp: Promise<void> | undefined;

  /** Null where they cannot be counted: its folder is gone, or does not answer. */
  const finishedIn = (project: Folder) =>
    reads
      .read(project, 'exports', async () => {
        await access(project, constants.R_OK);
        return (await listMeta(project)).filter(({ record }) => record.status === 'complete').length;
      })
      .catch(() => null);

  async function count(project: Folder, known?: number): Promise<void> {
    const exports = await finishedIn(project);
    if (exports === null || exports === known) return;
    await recents.changeRecord(project, (record) => ({ ...record, exports }));
    host.emit('projects:changed', { path: project });
  }

  async function countAll(): Promise<void> {
    if (!(await flagOn('desktop-zibbo-next-video'))) return;
    for (const { path, exports = 0 } of await recents.read()) {
      await pause();
      await count(path, exports).catch(() => {}); // the next launch tries again
    }
  }

  return {
    count,
    /** For exports that another copy of the app has made. */
    catchUp: () => (catchingUp ??= countAll().finally(() => (catchingUp = undefined))),
  };
}
