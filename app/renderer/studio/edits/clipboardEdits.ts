/*
 * Copying keeps the chosen clips, or one chosen part of a clip, in memory with a promise of their
 * page's text. Pasting works out ids, rows and times for the copies, shows them on the timeline
 * ahead of the save, and awaits that text only inside the edit. Duplicating runs both steps in a
 * row and leaves the remembered copy alone. A part takes a shorter way: it goes back into the page
 * it came from, with no shift in time.
 */
import { filesAndFolders, folderOf } from '@vantora/core/references/projectPaths.ts';
import type { EditCallbacks, Saved } from '@vantora/studio-contracts/edits/callbacks.ts';
import type { Seconds } from '@vantora/studio-contracts/units.ts';
import { copyText } from '../../frame/copyText.ts';
import { fileOf } from '../clipKey.ts';
import { listProjectFiles } from '../saves/projectFiles.ts';
import type { SaveQueue } from '../saves/saveQueue.ts';
import { useStudio } from '../store/studioStore.ts';
import { changeClips } from './changeClips.ts';
import { chosenClips, comingClip, nameStep, showComing, withLinked } from './clipSteps.ts';
import { refuse, type EditParts } from './editParts.ts';
import { editOfLayers } from './layerSteps.ts';
import { createIdFinder } from './newIds.ts';
import { pasteClips, type CopiedClips, type PastePlace } from './pasteClips.ts';
import { placeClips } from './placeClips.ts';

type ClipboardEdits = Pick<EditCallbacks, 'onCopyClip' | 'onPasteClip' | 'onDuplicateClip'> & {
  hasCopy: () => boolean;
};

type ClipboardParts = Pick<EditParts, 'projectId' | 'read' | 'pageKnown' | 'edit' | 'playhead' | 'page' | 'tell'> & {
  queue: Pick<SaveQueue, 'between'>;
};

/** What was copied is known at once; its page is read when the edits before it are in there. */
type Copied = Omit<CopiedClips, 'html'> & { html: Promise<string> };

export function createClipboardEdits(parts: ClipboardParts): ClipboardEdits {
  const { projectId, read, pageKnown, edit, playhead, page, queue, tell } = parts;
  let copied: Copied | undefined;

  // Gives undefined when nothing is chosen. A part counts as one only if it stands in the source,
  // is no root and has no clip of its own on the timeline; otherwise the chosen clips are taken
  // with those linked to them.
  function copyChosen(): Copied | undefined {
    const { stageSelection, stageClip, selectedElementId, elements } = useStudio.getState();
    // The clip that a chosen part lies in is shown as chosen, and is not meant.
    const part = stageClip === selectedElementId && stageSelection;
    const isPart =
      part && part.existsInSource && !part.isCompositionRoot && !elements.some(({ vnaId }) => vnaId === part.vnaId);
    const things = isPart ? { clips: [], parts: [part] } : { clips: withLinked(chosenClips()) };
    if (!isPart && things.clips.length === 0) return undefined;
    const path = isPart ? fileOf(part) : page();
    const html = queue.between(() => read(path));
    // Only a paste tells of it.
    html.catch(() => {});
    return { page: path, html, ...things };
  }

  async function paste(copy: Copied | undefined, verb: string, at?: Seconds): Saved {
    if (!copy) return refuse(tell, 'Copy a clip first.');
    const { clips, parts: [part] = [] } = copy;
    // Turned false by `onLeftOut` while the edit runs, so `told` may read it only after the save
    // has been awaited.
    let isWhole = true;
    const onLeftOut = () => void (isWhole = false);
    const pasting = (place: PastePlace) => async (html: string) => {
      // The project's files are listed only if the copy comes from another folder than the page it
      // goes to.
      const isNear = folderOf(copy.page) === folderOf(place.page);
      const has = isNear ? undefined : filesAndFolders(await listProjectFiles(projectId));
      return pasteClips(html, { ...copy, html: await copy.html }, { ...place, has, onLeftOut });
    };
    async function told(saving: Saved): Saved {
      const saved = await saving;
      if (saved.status === 'saved' && !isWhole)
        tell('The copy lacks a part of its animation, which needs its own script. Ask the agent to add it.');
      return saved;
    }
    if (part) {
      // Only the label and targets of this step are used; its unchanged `files` are replaced by
      // the paste.
      const step = editOfLayers(`${verb} ${part.label}`, [part], (html) => html);
      return told(edit({ ...step, files: new Map([[copy.page, pasting({ page: copy.page, shift: 0 })]]) }));
    }
    // Clips at 2 to 5 and 4 to 7 seconds give `first` 2 and `last` 7. Without `at` the shift is 5,
    // so the copies start at 7 and 9; with `at` 10 it is 8, and they start at 10 and 12. The gaps
    // between them stay.
    const first = Math.min(...clips.map(({ start }) => start));
    const last = Math.max(...clips.map(({ start, duration }) => start + duration));
    const shift = (at ?? last) - first;
    const { elements } = useStudio.getState();
    const freeId = createIdFinder(pageKnown(), elements);
    const moved = clips.map((clip) => ({ ...clip, sourceFile: page(), start: clip.start + shift }));
    const { tracks, renumbers } = placeClips(elements, moved);
    // Keyed by the copied clip objects themselves, not by their keys, so `copyOf` finds a copy
    // only for those same objects.
    const copies = new Map(
      moved.map((clip, place) => [
        clips[place],
        { ...comingClip(clip, freeId(clip.domId ?? 'clip')), authoredTrack: tracks[place]! },
      ]),
    );
    // Hides the outer `paste` from here on. It runs on the page after `changeClips` has moved
    // others to their new tracks.
    const paste = pasting({ page: page(), shift, copyOf: (clip) => copies.get(clip)! });
    return told(
      edit({
        label: nameStep(verb, clips),
        files: new Map([[page(), (html) => paste(changeClips(html, renumbers))]]),
        failing: 'Could not paste that',
        clips: showComing([...copies.values()], renumbers),
      }),
    );
  }

  return {
    hasCopy: () => copied !== undefined,
    onCopyClip() {
      // With nothing chosen, the earlier copy stays and can still be pasted.
      const copying = copyChosen();
      if (copying) copied = copying;
      // What was copied in another program before is no longer what a paste means.
      if (copying) void copyText('');
      return copying !== undefined;
    },
    onPasteClip: () => paste(copied, 'Paste', playhead()),
    /** Right behind its original. */
    onDuplicateClip: () => paste(copyChosen(), 'Duplicate'),
  };
}
