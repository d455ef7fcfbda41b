/*
 * Carries out what a person decides about a picture: committing an edit, taking it back, using it
 * everywhere or restoring the original. Each request first goes through `writable`, which turns
 * the page's project id into a checked folder. Undoing goes by the project's history; the other
 * three hand `writes` to the functions that do the work.
 */
import { commitPicture, type CommitParts } from '@vantora/pictures/commitPicture.ts';
import { restoreOriginal, useEverywhere } from '@vantora/pictures/originals.ts';
import type { imageBridge } from '@vantora/studio-contracts/bridge/areas/image.ts';
import type { Handlers } from '@vantora/studio-contracts/bridge/entry.ts';
import { Refusal } from '@vantora/studio-contracts/refusal.ts';
import type { Folder } from '@vantora/studio-contracts/units.ts';
import { PERSON } from '@vantora/studio-server/history/steps.ts';
import type { ProjectService } from '../projects/projectService.ts';
import type { StudioService } from '../studio/studioService.ts';
import { isMask } from './selectionHandlers.ts';

type CommitHandlers = Pick<
  Handlers<typeof imageBridge>,
  'image:commit' | 'image:undoCommit' | 'image:useEverywhere' | 'image:restoreOriginal'
>;

export interface CommitHandlerParts extends Pick<CommitParts, 'engine'> {
  projects: Pick<ProjectService, 'open'>;
  studio: Pick<StudioService, 'assertProjectWritable' | 'histories' | 'writes'>;
}

export function buildCommitHandlers({ engine, projects, studio }: CommitHandlerParts): CommitHandlers {
  const { assertProjectWritable, histories, writes } = studio;

  // Throws when the project is unknown or may not be changed, so a handler that gets a folder back
  // can go ahead. Handlers use this result, not the id that the page sent.
  async function writable(folder: Folder): Promise<Folder> {
    const project = await projects.open.check(folder);
    assertProjectWritable(project);
    return project;
  }

  return {
    async 'image:commit'(_event, change) {
      const project = await writable(change.projectId);
      if (!isMask(change.mask)) throw new Refusal('Nothing is selected yet.');
      return commitPicture({ engine, writes }, project, change);
    },
    async 'image:undoCommit'(_event, { historyEntryId, projectId }) {
      const project = await writable(projectId);
      // Without an entry id the history is not even looked up; that case and a project without a
      // history end in the same refusal.
      const history = historyEntryId ? await histories.historyOrNone(project) : undefined;
      if (!history) throw new Refusal("This change can't be undone from here. Use Undo.");
      // Names just the one entry, as a step of the person's. A history that declines is no error
      // here: the page gets `ok` as false, with a reason to show.
      const { ok } = await history.undo([historyEntryId], PERSON);
      const reason = "Something changed this picture since. Undo it from the project's history instead.";
      return ok ? { ok } : { ok, reason };
    },
    'image:useEverywhere': async (_event, { projectId, ...picture }) =>
      useEverywhere(writes, await writable(projectId), picture),
    'image:restoreOriginal': async (_event, { projectId, ...picture }) =>
      restoreOriginal(writes, await writable(projectId), picture),
  };
}
