import { COMPOSITION_ATTRIBUTES as names } from '@vantora/core/contract/names.ts';
import { assignEditIds } from '@vantora/core/source/editIds.ts';
import { lengthenFilm } from '@vantora/core/source/filmSize.ts';
import { checkInsertionCycle, insertScene } from '@vantora/core/source/insertScene.ts';
import { openSource } from '@vantora/core/source/openSource.ts';
import type { DropPlace, EditCallbacks, Saved } from '@vantora/studio-contracts/edits/callbacks.ts';
import type { StepInfo } from '@vantora/studio-contracts/history/write.ts';
import { Refusal } from '@vantora/studio-contracts/refusal.ts';
import { roundForSource } from '@vantora/studio-contracts/roundForSource.ts';
import type { ProjectPath } from '@vantora/studio-contracts/units.ts';
import { rowsOf } from '../tracks/trackRows.ts';
import { useStudio } from '../store/studioStore.ts';
import { fail, refuse, type EditParts } from './editParts.ts';

type SceneParts = Pick<EditParts, 'projectPath' | 'edit' | 'read' | 'page' | 'blockReason' | 'tell'>;

/** Whole compositions, of this project or of another, as clips. */
export function createSceneEdits(parts: SceneParts): Pick<EditCallbacks, 'onCompositionDrop' | 'onProjectSceneDrop'> {
  const { projectPath, edit, read, page, blockReason, tell } = parts;

  async function insert(path: ProjectPath, at: DropPlace, step: StepInfo): Saved {
    const target = page();
    await checkInsertionCycle(target, path, (scene) => read(scene).catch(() => null));
    const rows = rowsOf(useStudio.getState().elements);
    const row = rows[at.track];
    const track = row && !row.sound ? row.authored : Math.max(-1, ...rows.map(({ authored }) => authored)) + 1;
    const scene = { path, html: await read(path), start: roundForSource(at.start), track };
    let hostId = '';
    const change = (html: string) => {
      const inserted = insertScene(html, scene);
      if (!inserted) throw new Refusal('Failed to add composition to timeline: both files must hold a composition.');
      ({ hostId } = inserted);
      const source = openSource(inserted.html);
      const host = source.find({ id: hostId })!;
      // A project's own page has no name but that of its folder.
      const folder = /([^/]+)\/index\.html$/.exec(path)?.[1];
      if (folder && !host.hasAttribute(names.label)) source.setAttribute(host, names.label, folder);
      lengthenFilm(source, scene.start + Number(host.getAttribute(names.duration)));
      return assignEditIds(source.text());
    };
    const saved = await edit({ ...step, files: new Map([[target, change]]) });
    if (saved.status === 'saved') useStudio.getState().select([`${target}#${hostId}`]);
    return saved;
  }

  return {
    onCompositionDrop: (path, at) =>
      insert(path, at, { label: 'Add composition to timeline' }).catch((failure: unknown) => fail(tell, failure)),

    async onProjectSceneDrop(project, at) {
      const blocked = blockReason();
      if (blocked !== null) return refuse(tell, blocked);
      // The copy and its clip are one step: undone together.
      const undo = { key: `scene:one-undo:${crypto.randomUUID()}`, label: 'Added a project as a scene' };
      try {
        const { sourcePath } = await desktop.assets.placeProjectScene(projectPath, project, undo);
        const step = { label: undo.label, coalesceKey: undo.key, coalesceMs: null };
        const saved = await insert(sourcePath, at, step).catch(() => undefined);
        if (saved?.status === 'saved') return saved;
        await desktop.assets.removeProjectScene(projectPath, sourcePath);
        throw new Refusal('That project could not be added as a scene, so its copy was taken back out.');
      } catch (failure) {
        return fail(tell, failure);
      }
    },
  };
}
