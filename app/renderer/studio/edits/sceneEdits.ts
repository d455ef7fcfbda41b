/*
 * Puts a whole composition on the timeline of the shown page as a clip. Each kind of drop ends in
 * `insert`, which settles the row, describes the change to the page's text, hands it to `edit` and
 * selects the new clip once that is saved. Blocks and projects first have the desktop put their
 * files into the project, under an undo key that the later edit repeats as its `coalesceKey`. All
 * three callbacks start through `begin`, where failures are told.
 */
import { COMPOSITION_ATTRIBUTES as names } from '@vantora/core/contract/names.ts';
import { compositionFactsOf } from '@vantora/core/facts/compositionFacts.ts';
import { readClipTiming } from '@vantora/core/timing/clipTiming.ts';
import { assignEditIds } from '@vantora/core/source/editIds.ts';
import { lengthenFilm } from '@vantora/core/source/filmSize.ts';
import { checkInsertionCycle, insertScene } from '@vantora/core/source/insertScene.ts';
import { openSource } from '@vantora/core/source/openSource.ts';
import type { DropPlace, EditCallbacks, Saved } from '@vantora/studio-contracts/edits/callbacks.ts';
import type { StepInfo } from '@vantora/studio-contracts/history/write.ts';
import { Refusal } from '@vantora/studio-contracts/refusal.ts';
import { roundForSource } from '@vantora/studio-contracts/roundForSource.ts';
import type { Folder, Point, ProjectPath, Seconds } from '@vantora/studio-contracts/units.ts';
import { planNewTrackRow } from '../tracks/clipMoves.ts';
import { useStudio } from '../store/studioStore.ts';
import { blockPlace } from './blockPlace.ts';
import { changeClips } from './changeClips.ts';
import { fail, refuse, type EditParts, type ExpectEdit } from './editParts.ts';
import { fitBlock, type FittedBlock } from './fitBlock.ts';
import { insertInRow } from './insertInRow.ts';
import { placeClips } from './placeClips.ts';

type SceneParts = Pick<EditParts, 'projectPath' | 'edit' | 'read' | 'page' | 'blockReason' | 'tell'> & ExpectEdit;

/** A new scene stands in front of all the page; it belongs behind the rows above its own. */
function inRow(html: string, id: string): string {
  // The markup is taken before the host is removed, and the page is opened again from the text
  // without it, so that the row is sought among the other clips alone.
  const whole = openSource(html);
  const host = whole.find({ id })!;
  const markup = whole.outer(host);
  whole.remove(host);
  const source = openSource(whole.text());
  const track = readClipTiming(host).trackIndex;
  insertInRow(source, source.page.querySelector(`[${names.compositionId}]`)!, markup, track);
  return source.text();
}

/** Without a row it goes to the nearest that is free. */
type BlockDrop = Omit<DropPlace, 'track'> & { track?: number };

type SceneEdits = Pick<EditCallbacks, 'onCompositionDrop' | 'onProjectSceneDrop'> & {
  /**
   * A block of the catalogue, as a clip: there, or where its kind belongs beside the playhead. `point`: of the picture, on
   * which it was dropped.
   */
  onBlockDrop(name: string, at: BlockDrop | { playhead: Seconds; point: Point }): Saved;
};

/** Whole compositions, of this project or of another, as clips. */
export function createSceneEdits(parts: SceneParts): SceneEdits {
  const { projectPath, edit, expect, read, page, blockReason, tell } = parts;

  async function insert(path: ProjectPath, at: BlockDrop, step: StepInfo, block?: FittedBlock): Saved {
    const target = page();
    // A scene that cannot be read counts as null in this check. The read of `path` itself below
    // has no such fallback: its failure ends the insertion.
    await checkInsertionCycle(target, path, (scene) => read(scene).catch(() => null));
    const html = await read(path);
    const { elements } = useStudio.getState();
    // A composition that states no duration counts as 5 seconds: dropped at 12, it needs a row
    // that is free from 12 to 17.
    const duration = compositionFactsOf(html)?.duration ?? 5;
    const { tracks, renumbers } = placeClips(elements, [
      {
        tag: 'div',
        compositionSrc: path,
        start: at.start,
        duration,
        ...(at.track !== undefined && { track: at.track }),
      },
    ]);
    // Undefined means that no new row was asked for, null that none can be opened. The two must
    // stay apart, as only null is refused.
    const row = at.insertRow === undefined ? undefined : planNewTrackRow(elements, at.insertRow, false);
    if (row === null) throw new Refusal('Cannot open a new track here: a locked clip would have to move.');
    // The number and the `renumbers` used in `change` have to come from the same plan, as each
    // plan counts on its own clips having moved. A row that was asked for wins over the place
    // found by `placeClips`.
    const track = row?.track ?? tracks[0]!;
    const scene = { path, html, start: roundForSource(at.start), track };
    let hostId = '';
    const change = (page: string) => {
      // Room is made before the scene goes in, so the renumbering meets only clips that were there
      // already.
      const inserted = insertScene(changeClips(page, row?.renumbers ?? renumbers), scene);
      if (!inserted) throw new Refusal('Failed to add composition to timeline: both files must hold a composition.');
      ({ hostId } = inserted);
      const source = openSource(inserted.html);
      const host = source.find({ id: hostId })!;
      // A project's own page has no name but that of its folder.
      const name = block?.title ?? /([^/]+)\/index\.html$/.exec(path)?.[1];
      if (name && !host.hasAttribute(names.label)) source.setAttribute(host, names.label, name);
      if (block) fitBlock(source, host, html, block);
      // The duration is read from the host after `fitBlock`, so that one changed there would
      // count. A start of 12 and a duration of 5 ask for a film of 17 seconds.
      lengthenFilm(source, scene.start + Number(host.getAttribute(names.duration)));
      // `inRow` opens the text anew, so `source` and `host` no longer describe the page after it;
      // changes to them belong above.
      return assignEditIds(inRow(source.text(), hostId));
    };
    const saved = await edit({ ...step, files: new Map([[target, change]]) });
    // `hostId` is filled in while `change` runs, so it can be used only after the awaited edit.
    if (saved.status === 'saved') useStudio.getState().select([`${target}#${hostId}`]);
    return saved;
  }

  async function addBlock(name: string, at: Parameters<SceneEdits['onBlockDrop']>[1]): Saved {
    const blocked = blockReason();
    if (blocked !== null) return refuse(tell, blocked);
    // Its files and its clip are one step: undone together.
    const undo = { key: `block:one-undo:${crypto.randomUUID()}`, label: `Added ${name}` };
    const { tags, target, title } = await desktop.catalog.add(projectPath, name, undo);
    const step = { label: `Added ${title}`, coalesceKey: undo.key, coalesceMs: null };
    // A drop on the timeline brings its own place. Only a drop beside the playhead needs the
    // block's duration beforehand, to find a start; it passes no track, so `placeClips` chooses
    // the row.
    if (!('playhead' in at)) return insert(target, at, step, { tags, title });
    const duration = compositionFactsOf(await read(target))?.duration ?? 5;
    const { start } = blockPlace(useStudio.getState().elements, { tags, duration }, at.playhead);
    return insert(target, { start }, step, { tags, title, point: at.point });
  }

  async function addProject(project: Folder, at: DropPlace): Saved {
    const blocked = blockReason();
    if (blocked !== null) return refuse(tell, blocked);
    // The copy and its clip are one step: undone together.
    const undo = { key: `scene:one-undo:${crypto.randomUUID()}`, label: 'Added a project as a scene' };
    const { sourcePath } = await desktop.assets.placeProjectScene(projectPath, project, undo);
    const step = { label: undo.label, coalesceKey: undo.key, coalesceMs: null };
    // A thrown failure and an unsaved result are treated alike: the copied project is removed
    // again and one general refusal replaces the particular reason.
    const saved = await insert(sourcePath, at, step).catch(() => undefined);
    if (saved?.status === 'saved') return saved;
    await desktop.assets.removeProjectScene(projectPath, sourcePath);
    throw new Refusal('That project could not be added as a scene, so its copy was taken back out.');
  }

  // The work has already started when it comes in here. Its failure is caught before `expect` gets
  // the promise, so `expect` waits on what `fail` makes of it.
  const begin = (adding: Saved) => expect(adding.catch((failure: unknown) => fail(tell, failure)));
  return {
    onCompositionDrop: (path, at) => begin(insert(path, at, { label: 'Add composition to timeline' })),
    onBlockDrop: (name, at) => begin(addBlock(name, at)),
    onProjectSceneDrop: (project, at) => begin(addProject(project, at)),
  };
}
