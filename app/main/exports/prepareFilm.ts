import { planMovedFiles } from '@vantora/exports/nameMovedFiles.ts';
import { RenderFailed } from '@vantora/exports/renderFailed.ts';
import type { RenderParts } from '@vantora/exports/renderJob.ts';
import type { Folder } from '@vantora/studio-contracts/units.ts';
import { listReadablePaths } from '@vantora/studio-server/files/projectFiles.ts';
import { checkScenes, unusableScenesRefusal } from '@vantora/tools/check/unusableScenes.ts';
import type { StudioService } from '../studio/studioService.ts';

type PrepareParts = Pick<StudioService, 'histories' | 'writes'> & { log: (line: string) => void };

/** What a film passes before it is rendered. */
export const createFilmPreparation = ({
  histories,
  log,
  writes,
}: PrepareParts): Pick<RenderParts, 'checkScenes' | 'preparePages'> => ({
  /** Media that the person found again elsewhere is rendered from there; the pages say so from now on. */
  async preparePages(project: Folder) {
    const files = await listReadablePaths(project);
    const moved = await planMovedFiles(project, files);
    if (moved.length === 0) return;
    const answer = await writes.write(project, { label: 'Moved files named anew' }, moved);
    // Somebody is writing to the page: the film is rendered as it is.
    if (!answer.ok) log(`[export] could not name a moved file in ${answer.path}: ${answer.error}`);
  },

  /** Refuses a film with scenes that are missing or empty. */
  async checkScenes(project: Folder) {
    const check = await checkScenes(project);
    if (check.unusable.length === 0) return;
    const history = await histories.historyOrNone(project);
    const { message, reason, sceneFacts } = unusableScenesRefusal(check, history?.list());
    const fault = check.unusable.every(({ problem }) => problem === 'missing') ? 'scene_missing' : 'scene_empty';
    throw new RenderFailed(message, { kind: 'prepare', fault, more: { reason, ...sceneFacts } });
  },
});
