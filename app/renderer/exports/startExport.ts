import { exportAddress, type ProjectAnswer, projectAddress } from '@vantora/studio-contracts/projects/projectRoutes.ts';
import { renderRequest, type ExportChoices } from '@vantora/studio-contracts/exports/exportChoices.ts';
import { LAST_EDITS } from '@vantora/studio-contracts/lastEdits.ts';
import type { RecentProject } from '@vantora/studio-contracts/projects/recentProject.ts';
import type { ExportAsked } from '@vantora/studio-contracts/exports/renderRecords.ts';
import type { Size } from '@vantora/studio-contracts/units.ts';

const refused = 'The render could not start.';

/** Answers the export's id; fails with the sentence to show. */
export async function startExport(
  { id }: Pick<RecentProject, 'id'>,
  choices: ExportChoices,
  film: Size,
  where: 'mac' | 'cloud',
  /** `replacePending`: also while an earlier one may still be rendered in the cloud. */
  asked: ExportAsked & { replacePending?: boolean },
) {
  const request = renderRequest(choices, film, where);
  if (!request) throw new Error('This film cannot be enlarged to 4K. Choose another format.');
  // A change that is still on its way to the disk belongs in the video.
  await (globalThis as { [LAST_EDITS]?: () => Promise<unknown> })[LAST_EDITS]?.();
  const answer = await fetch(projectAddress(id, 'render'), {
    method: 'POST',
    headers: { 'content-type': 'application/json' },
    body: JSON.stringify({ ...request, ...asked, entry: 'panel' }),
  }).catch(() => undefined);
  const { error, jobId } = ((await answer?.json().catch(() => undefined)) ?? {}) as ProjectAnswer<'render'>;
  if (!answer?.ok || !jobId) throw new Error(error ?? refused);
  return jobId;
}

/** Moves a waiting export; `toIndex` counts the waiting ones of all projects. */
export async function moveExport(jobId: string, toIndex: number): Promise<void> {
  const answer = await fetch(exportAddress(jobId, 'move'), {
    method: 'POST',
    headers: { 'content-type': 'application/json' },
    body: JSON.stringify({ toIndex }),
  }).catch(() => undefined);
  if (!answer?.ok) throw new Error('Could not move that export. It keeps its place.');
}
