/*
 * Swaps the file that a layer shows through the film's `replace`, then shows a notice whose Undo
 * runs the same `apply` with what was there before. For a video the notice also says how long the
 * clip will stand on its last frame. When `apply` gives nothing back, no notice appears.
 */
import type { ListedMedia } from '@vantora/studio-contracts/media/mediaRecord.ts';
import type { TimelineElement } from '@vantora/studio-contracts/timeline/timelineElement.ts';
import type { Seconds } from '@vantora/studio-contracts/units.ts';
import { noticeChannel } from '../../frame/notices/noticeStore.ts';
import type { Layer } from '../../studio/edits/layerSteps.ts';
import type { ReplaceChoice } from '../../studio/edits/mediaReplace.ts';
import { clipClock, type ClipSpeed } from '../../studio/media/clipClock.ts';
import type { Film } from '../../studio/film.ts';
import { useStudio } from '../../studio/store/studioStore.ts';

/** Shows another picture or video in the place of one, tells so and offers the way back. */
export async function replaceMedia(
  { replace }: Pick<Film, 'replace'>,
  selection: Layer & { tagName: string },
  choice: ReplaceChoice,
  info?: Pick<ListedMedia, 'durationSeconds'>,
  expected?: Parameters<Film['replace']['apply']>[2],
): Promise<void> {
  // Read before the replacement, so the hold is reckoned from the clip as it stood then. Without
  // the `undefined` check, a selection that has no `vnaId` would match the first element that has
  // none either.
  const clip = useStudio.getState().elements.find(({ vnaId }) => vnaId !== undefined && vnaId === selection.vnaId);
  const done = await replace.apply(selection, choice, expected);
  if (!done) return;
  const { src, was } = done;
  const hold = selection.tagName === 'video' && clip ? heldSeconds(clip, info?.durationSeconds ?? null) : 0;
  noticeChannel('editor').showNotice(
    replacedWords(fileName(was.src) || selection.label, fileName(src), hold),
    'info',
    {
      label: 'Undo',
      run: (dismiss) => {
        dismiss();
        void replace.apply(selection, { kind: 'before', ...was }, src);
      },
    },
    { distinct: true },
  );
}

/** How long a clip stands still at its end, when what it shows lasts for `seconds`. */
export function heldSeconds(
  { duration, ...speed }: ClipSpeed & Pick<TimelineElement, 'duration'>,
  seconds: Seconds | null,
): Seconds {
  // The inner `Math.max` covers a file that ends before the clip's starting point: its time would
  // be negative and the hold longer than the clip itself. An unknown length counts as no hold.
  return seconds === null ? 0 : Math.max(0, duration - Math.max(0, clipClock(speed).timeOf(seconds)));
}

export function replacedWords(was: string, now: string, hold: Seconds): string {
  // The rounded value is the one tested, so a hold of 0.04 s adds no words.
  const held = Math.round(hold * 10) / 10;
  return `Replaced ${was} with ${now}${held > 0 ? ` · holds its last frame for ${held} s` : ''}`;
}

function fileName(address: string): string {
  // A data address has no name, so the notice falls back to the label for what was replaced. Query
  // and fragment go first, as they may hold slashes too.
  const name = address.startsWith('data:') ? '' : address.replace(/[?#].*$/, '').replace(/^.*\//, '');
  try {
    return decodeURIComponent(name);
  } catch {
    // `decodeURIComponent` throws on a stray percent sign, as in `100%.png`; the name is then
    // shown undecoded.
    return name;
  }
}
