/*
 * Connects request frames to the runs and films of the app: each event of the runs' table hands
 * its job to the frames, and three calls from the page are answered from them. Calls that name a
 * project go through `open` before any frame work. Cleanup aborts the signal given to the frames.
 */
import type { requestsBridge } from '@vantora/studio-contracts/bridge/areas/requests.ts';
import type { Handlers } from '@vantora/studio-contracts/bridge/entry.ts';
import type { Folder } from '@vantora/studio-contracts/units.ts';
import type { Host } from '../host.ts';
import { projectsOf } from '../projects/projectService.ts';
import type { ToolParts } from './toolParts.ts';
import { createRequestFrames } from '@vantora/tools/frames/requestFrames.ts';

export function installRequestFrames(host: Host, { runs, films }: Pick<ToolParts, 'runs' | 'films'>): void {
  const { cleanup, handlers } = host;
  const ended = new AbortController();
  const frames = createRequestFrames({ table: runs.table, films, signal: ended.signal });
  cleanup.add(() => ended.abort());
  cleanup.add(runs.table.onEvent(({ job }) => frames.follow(job)));

  async function open(project: Folder): Promise<Folder> {
    // Checks before opening: a project that the project service rejects does not reach
    // `runs.open`, and the handler's promise rejects with the same failure.
    await projectsOf(host).open.check(project);
    await runs.open(project);
    return project;
  }
  handlers.add({
    'requests:captureFrame': async (_event, project, number, side) => frames.take(await open(project), number, side),
    'requests:showChange': (_event, jobId, key) => frames.showChange(jobId, key),
    'requests:editMoment': async (_event, project, number, start, end) =>
      frames.noteEditMoment(await open(project), number, start, end),
  } satisfies Handlers<typeof requestsBridge>);
}
