import { planMovedFiles } from '@vantora/exports/nameMovedFiles.ts';
import { RenderFailed } from '@vantora/exports/renderFailed.ts';
import type { RenderParts } from '@vantora/exports/renderJob.ts';
import type { FileWrite } from '@vantora/studio-contracts/history/write.ts';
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
    const plan = async () => planMovedFiles(project, await listReadablePaths(project));
    /** Answers why they could not be written. */
    const write = (pages: FileWrite[]) =>
      writes.write(project, { label: 'Moved files named anew', coalesceKey: 'moved files' }, pages).then(
        (answer) => (answer.ok ? undefined : answer.error),
        (failure: Error) => failure.message,
      );
    for (let left = mostTries; left > 0; left--) {
      const moved = await plan();
      if (moved.length === 0 || (await write(moved)) === undefined) return;
    }
    // Somebody writes to one of them again and again, or it cannot be written: that one is rendered as it is.
    for (const page of await plan()) {
      const why = await write([page]);
      if (why !== undefined) log(`[export] could not name a moved file in ${page.path}: ${why}`);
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
