/** Where a pause was cut, a little of the recording's quiet sound plays over the join: a room is never silent. */
import { escapeAttribute } from '@vantora/parsers/html/patchTag.ts';
import type { Seconds } from '@vantora/studio-contracts/units.ts';
import { WORD_ATTRIBUTES } from '@vantora/studio-contracts/words/cutRecords.ts';
import { COMPOSITION_ATTRIBUTES as ATTRIBUTE, freshEditId } from '../contract/names.ts';
import { readClipTiming } from '../timing/clipTiming.ts';
import { tidy, type Clock, type Cut } from './hiddenTime.ts';
import type { Timeline } from './openTimeline.ts';

/** Answers the clips (edit ids) by the cut that they lie over. */
export function writeRoomTones(
  { source, root, items, seams }: Timeline,
  { cuts }: Clock,
  fadesOf: (cut: Cut) => readonly [out: Seconds, into: Seconds],
): Map<Cut, string> {
  const tones = new Map<Cut, string>();
  for (const { from, to, tone } of seams) {
    if (tone === undefined) continue;
    // Of several pauses that were cut side by side, one tone is enough.
    const cut = cuts.find((one) => one.from < to && one.to > from);
    const isWanted = cut !== undefined && !tones.has(cut);
    const element = typeof tone === 'string' ? source.find({ vnaId: tone }) : null;
    if (!isWanted) {
      if (element) source.remove(element);
      continue;
    }
    const [out, into] = fadesOf(cut);
    const start = String(Math.max(0, tidy(cut.at - out)));
    if (element) source.setAttribute(element, ATTRIBUTE.start, start);
    // One that somebody has deleted does not come back.
    if (typeof tone === 'string') {
      if (element) tones.set(cut, tone);
      continue;
    }
    const id = freshEditId();
    const rooms = source.page.querySelectorAll(`[${WORD_ATTRIBUTES.roomTone}]`);
    const track = rooms[0] ?? null;
    const highest = Math.max(0, ...items.map((item) => readClipTiming(item.element).trackIndex));
    const attributes = {
      id: `room-tone-${id}`,
      [ATTRIBUTE.editId]: id,
      class: 'clip',
      src: tone.src.split('/').map(encodeURIComponent).join('/'),
      [ATTRIBUTE.start]: start,
      [ATTRIBUTE.duration]: String(tidy(out + into)),
      [ATTRIBUTE.mediaStart]: String(tidy(tone.from)),
      [ATTRIBUTE.trackIndex]: String(track ? readClipTiming(track).trackIndex : highest + 1),
      [ATTRIBUTE.fadeIn]: String(out),
      [ATTRIBUTE.fadeOut]: String(into),
      [ATTRIBUTE.role]: 'room-tone',
      [ATTRIBUTE.label]: 'Room tone',
      [WORD_ATTRIBUTES.roomTone]: '',
    };
    const written = Object.entries(attributes).map(([name, value]) => ` ${name}="${escapeAttribute(value, '"')}"`);
    source.insertInside(root, `<audio${written.join('')}></audio>`);
    tones.set(cut, id);
  }
  return tones;
}
