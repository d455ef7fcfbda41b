import type { EditCallbacks, Saved } from '@vantora/studio-contracts/edits/callbacks.ts';
import type { TimelineElement } from '@vantora/studio-contracts/timeline/timelineElement.ts';
import type { Seconds } from '@vantora/studio-contracts/units.ts';
import { copyText } from '../../frame/copyText.ts';
import { fileOf } from '../clipKey.ts';
import { useStudio } from '../store/studioStore.ts';
import { createTrackFinder } from './freeTrack.ts';
import { chosenClips, nameStep, showComing, withLinked } from './clipSteps.ts';
import { refuse, type EditParts } from './editParts.ts';
import { editOfLayers } from './layerSteps.ts';
import { pasteClips, type CopiedClips } from './pasteClips.ts';

type ClipboardEdits = Pick<EditCallbacks, 'onCopyClip' | 'onPasteClip' | 'onDuplicateClip'> & {
  hasCopy: () => boolean;
};

type ClipboardParts = Pick<EditParts, 'read' | 'edit' | 'playhead' | 'page' | 'tell'>;

export function createClipboardEdits({ read, edit, playhead, page, tell }: ClipboardParts): ClipboardEdits {
  let copied: Promise<CopiedClips> | undefined;

  function copyChosen(): Promise<CopiedClips> | undefined {
    const { stageSelection, stageClip, selectedElementId, elements } = useStudio.getState();
    // The clip that a chosen part lies in is shown as chosen, and is not meant.
    const part = stageClip === selectedElementId && stageSelection;
    const isPart = part && part.existsInSource && !elements.some(({ vnaId }) => vnaId === part.vnaId);
    const things = isPart ? { clips: [], parts: [part] } : { clips: withLinked(chosenClips()) };
    if (!isPart && things.clips.length === 0) return undefined;
    const path = isPart ? fileOf(part) : page();
    return read(path).then((html) => ({ page: path, html, ...things }));
  }

  async function paste(clipboard: Promise<CopiedClips> | undefined, verb: string, at?: Seconds): Saved {
    const copy = await clipboard?.catch(() => undefined);
    if (!copy) return refuse(tell, 'Copy a clip first.');
    const { clips, parts: [part] = [] } = copy;
    let isWhole = true;
    const onLeftOut = () => void (isWhole = false);
    async function told(saving: Saved): Saved {
      const saved = await saving;
      if (saved.status === 'saved' && !isWhole)
        tell('The copy lacks a part of its animation, which needs its own script. Ask the agent to add it.');
      return saved;
    }
    if (part) {
      const place = { page: copy.page, shift: 0, trackOf: () => 0, onLeftOut };
      return told(edit(editOfLayers(`${verb} ${part.label}`, [part], (html) => pasteClips(html, copy, place))));
    }
    const first = Math.min(...clips.map(({ start }) => start));
    const last = Math.max(...clips.map(({ start, duration }) => start + duration));
    const shift = (at ?? last) - first;
    const trackFor = createTrackFinder(useStudio.getState().elements);
    const tracks = new Map(clips.map((clip) => [clip, trackFor(clip, clip.start + shift)]));
    const place = { page: page(), shift, trackOf: (clip: TimelineElement) => tracks.get(clip)!, onLeftOut };
    const copies = clips.map((clip) => ({ ...clip, start: clip.start + shift, authoredTrack: place.trackOf(clip) }));
    return told(
      edit({
        label: nameStep(verb, clips),
        files: new Map([[place.page, (html) => pasteClips(html, copy, place)]]),
        failing: 'Could not paste that',
        revert: showComing(copies),
      }),
    );
  }

  return {
    hasCopy: () => copied !== undefined,
    onCopyClip() {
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
