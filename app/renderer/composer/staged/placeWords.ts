/*
 * Puts the target of a row into words: a name, a time or both, depending on its kind. Rows without
 * a target fall back on their moment, then on their label.
 */
import { filmTime } from '@vantora/kit/marks/filmTime.ts';
import type { SentRow } from '@vantora/studio-contracts/chat/editRow.ts';
import type { Seconds } from '@vantora/studio-contracts/units.ts';

const longestWords = 21;

/** Where in the film a row is about. */
export function placeWords({ label, moment, target }: Pick<SentRow, 'label' | 'moment' | 'target'>): string {
  // Zero is a time like others; only undefined leaves it out.
  const at = (time: Seconds | undefined) => (time === undefined ? '' : ` at ${filmTime(time)}`);
  switch (target?.kind) {
    case 'element':
      return `${target.label}${at(moment ?? target.start)}`;
    case 'elements':
      return `${target.items.map((item) => item.label).join(', ')}${at(target.time)}`;
    case 'slot':
      return `Empty slot, track ${target.track}${at(target.start)}`;
    case 'words': {
      const { start, text } = target;
      // Text of 21 characters stays whole; 22 become 21 and an ellipsis.
      const words = text.length > longestWords ? `${text.slice(0, longestWords)}…` : text;
      return `“${words}” ${filmTime(start)}`;
    }
    case 'range':
      return `${filmTime(target.start)} to ${filmTime(target.end)}`;
    default:
      return moment === undefined ? label : filmTime(moment);
  }
}
