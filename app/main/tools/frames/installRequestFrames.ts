/*
 * Connects request frames to the app: it follows the job of each event in the agents' table and
 * answers three calls from the page. The two calls that name a project pass through `open` first,
 * while `showChange` goes by the job id alone. Cleanup aborts the signal that the frames were
 * given.
 */
import type { requestsBridge } from '@vantora/studio-contracts/bridge/areas/requests.ts';
import type { Handlers } from '@vantora/studio-contracts/bridge/entry.ts';
import type { Folder } from '@vantora/studio-contracts/units.ts';
import type { Host } from '../../host.ts';
import type { ToolParts } from '../toolParts.ts';
import { createRequestFrames } from './requestFrames.ts';

export function installRequestFrames(
  { cleanup, handlers }: Host,
  { agents, studio }: Pick<ToolParts, 'agents' | 'studio'>,
): void {
  const ended = new AbortController();
  const frames = createRequestFrames({ table: agents.table, studio, signal: ended.signal });
  cleanup.add(() => ended.abort());
  cleanup.add(agents.table.onEvent(({ job }) => frames.follow(job)));

  async function open(project: Folder): Promise<Folder> {
    // The check must come first: if it rejects, the project is not opened and no frame work
    // starts. The project is handed back so that the handlers can use the call in place of the
    // argument.
    await agents.checkProject(project);
    await agents.open(project);
    return project;
  }
  handlers.add({
    'requests:captureFrame': async (_event, project, number, side) => frames.take(await open(project), number, side),
    'requests:showChange': (_event, jobId, key) => frames.showChange(jobId, key),
    'requests:editMoment': async (_event, project, number, start, end) =>
      frames.noteEditMoment(await open(project), number, start, end),
  } satisfies Handlers<typeof requestsBridge>);
}
