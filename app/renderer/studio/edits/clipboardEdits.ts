import type { EditCallbacks, Saved } from '@vantora/studio-contracts/edits/callbacks.ts';
import type { TimelineElement } from '@vantora/studio-contracts/timeline/timelineElement.ts';
import type { ProjectPath, Seconds } from '@vantora/studio-contracts/units.ts';
import { copyText } from '../../frame/copyText.ts';
import { keyOf } from '../clipKey.ts';
import { useStudio } from '../store/studioStore.ts';
import { createTrackFinder } from './freeTrack.ts';
import type { EditRoad } from './editRoad.ts';
import { pasteClips, type CopiedClips } from './pasteClips.ts';
import { nameStep } from './timelineEdits.ts';

type ClipboardEdits = Pick<EditCallbacks, 'onCopyClip' | 'onPasteClip' | 'onDuplicateClip'>;

interface ClipboardParts {
  /** A page's text as it is now, whatever is written next. */
  read: (path: ProjectPath) => Promise<string>;
  edit: EditRoad;
  playhead: () => Seconds;
  /** The file whose clips are shown. */
  page: () => ProjectPath;
  tell: EditCallbacks['onNotice'];
}

export function createClipboardEdits({ read, edit, playhead, page, tell }: ClipboardParts): ClipboardEdits {
  let copied: Promise<CopiedClips> | undefined;

  function copyChosen(): Promise<CopiedClips> | undefined {
    const { elements, selectedElementIds } = useStudio.getState();
    const clips = elements.filter((element) => selectedElementIds.has(keyOf(element)));
    if (clips.length === 0) return undefined;
    const path = page();
    return read(path).then((html) => ({ page: path, html, clips }));
  }

  async function paste(clipboard: Promise<CopiedClips> | undefined, verb: string, at?: Seconds): Saved {
    const copy = await clipboard?.catch(() => undefined);
    if (!copy) {
      const reason = 'Copy a clip first.';
      tell(reason);
      return { status: 'refused', reason };
    }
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
    onCopyClip() {
      const copying = copyChosen();
      if (copying) copied = copying;
      // What was copied in another program before is no longer what a paste means.
      void copying?.then(({ clips }) => copyText(clips.map(({ label }) => label).join('\n')));
      return copying !== undefined;
    },
    onPasteClip: () => paste(copied, 'Paste', playhead()),
    /** Right behind its original. */
    onDuplicateClip: () => paste(copyChosen(), 'Duplicate'),
  };
}
