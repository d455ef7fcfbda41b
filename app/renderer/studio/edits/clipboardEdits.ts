import type { EditCallbacks, Saved } from '@vantora/studio-contracts/edits/callbacks.ts';
import type { TimelineElement } from '@vantora/studio-contracts/timeline/timelineElement.ts';
import type { Seconds } from '@vantora/studio-contracts/units.ts';
import { copyText } from '../../frame/copyText.ts';
import { useStudio } from '../store/studioStore.ts';
import { createTrackFinder } from './freeTrack.ts';
import { chosenClips, nameStep, withLinked } from './clipSteps.ts';
import { refuse, type EditParts } from './editParts.ts';
import { pasteClips, type CopiedClips } from './pasteClips.ts';

type ClipboardEdits = Pick<EditCallbacks, 'onCopyClip' | 'onPasteClip' | 'onDuplicateClip'> & {
  hasCopy: () => boolean;
};

type ClipboardParts = Pick<EditParts, 'read' | 'edit' | 'playhead' | 'page' | 'tell'>;

export function createClipboardEdits({ read, edit, playhead, page, tell }: ClipboardParts): ClipboardEdits {
  let copied: Promise<CopiedClips> | undefined;

  function copyChosen(): Promise<CopiedClips> | undefined {
    const clips = withLinked(chosenClips());
    if (clips.length === 0) return undefined;
    const path = page();
    return read(path).then((html) => ({ page: path, html, clips }));
  }

  async function paste(clipboard: Promise<CopiedClips> | undefined, verb: string, at?: Seconds): Saved {
    const copy = await clipboard?.catch(() => undefined);
    if (!copy) return refuse(tell, 'Copy a clip first.');
    const { clips } = copy;
    const first = Math.min(...clips.map(({ start }) => start));
    const last = Math.max(...clips.map(({ start, duration }) => start + duration));
    const shift = (at ?? last) - first;
    const trackFor = createTrackFinder(useStudio.getState().elements);
    const tracks = new Map(clips.map((clip) => [clip, trackFor(clip, clip.start + shift)]));
    return edit({
      label: nameStep(verb, clips),
      files: new Map([
        [page(), (html) => pasteClips(html, copy, { shift, trackOf: (clip: TimelineElement) => tracks.get(clip)! })],
      ]),
    });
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
