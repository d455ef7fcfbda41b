import { planMovedFiles } from '@vantora/exports/nameMovedFiles.ts';
import { RenderFailed } from '@vantora/exports/renderFailed.ts';
import type { RenderParts } from '@vantora/exports/renderJob.ts';
import type { Folder } from '@vantora/studio-contracts/units.ts';
import { listReadablePaths } from '@vantora/studio-server/files/projectFiles.ts';
import { checkScenes, unusableScenesRefusal } from '@vantora/tools/check/unusableScenes.ts';
import type { StudioService } from '../studio/studioService.ts';

type PrepareParts = Pick<StudioService, 'histories' | 'writes'> & { log: (line: string) => void };

const mostTries = 3;

/** What a film passes before it is rendered. */
export const createFilmPreparation = ({
  histories,
  log,
  writes,
}: PrepareParts): Pick<RenderParts, 'checkScenes' | 'preparePages'> => ({
  /** Media that the person found again elsewhere is rendered from there; the pages say so from now on. */
  async preparePages(project: Folder) {
    for (let left = mostTries; left > 0; left--) {
      const moved = await planMovedFiles(project, await listReadablePaths(project));
      if (moved.length === 0) return;
      const answer = await writes.write(project, { label: 'Moved files named anew' }, moved);
      if (answer.ok) return;
      // Somebody writes to the page again and again: the film is rendered as it is.
      if (left === 1) log(`[export] could not name a moved file in ${answer.path}: ${answer.error}`);
    }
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
