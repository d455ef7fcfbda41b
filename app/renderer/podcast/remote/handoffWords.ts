/*
 * Turns what is known of a remote recording, and of one download, into single lines of text. Both
 * functions only build strings; the clock can be passed in to `factsOf`, which makes its result
 * repeatable.
 */
import type { HandoffEvent, RecordedProject } from '@vantora/studio-contracts/podcast/trackHandoff.ts';
import { relativeTime } from '../../frame/relativeTime.ts';

/** More names would push the time out of the row. */
const mostNamed = 3;

/** "2 recordings · Ada, Ben · Updated yesterday". */
export function factsOf({ participants, recordings, updatedAt }: RecordedProject, now?: number): string {
  // Five names give "Ada, Ben, Carla" and `more` 2; with three or fewer `more` is not positive and
  // no "+" is added.
  const named = participants.slice(0, mostNamed).join(', ');
  const more = participants.length - mostNamed;
  // A missing or unreadable time becomes NaN, which drops that part below.
  const updated = Date.parse(updatedAt ?? '');
  return [
    recordings > 0 && `${recordings} ${recordings === 1 ? 'recording' : 'recordings'}`,
    named && (more > 0 ? `${named} +${more}` : named),
    !Number.isNaN(updated) && `Updated ${relativeTime(updated, now)}`,
  ]
    .filter(Boolean)
    .join(' · ');
}

const whyNot: Partial<Record<string, string>> = {
  'outside the window': 'it is older than this import',
  'no project is open': 'the import was stopped',
};

export function newestLine(event: HandoffEvent): string {
  if (event.type === 'moved') return `${event.name} has arrived.`;
  // A reason that already names the file is a whole sentence and stands alone.
  if (event.reason.includes(event.name)) return event.reason;
  const why = whyNot[event.reason] ?? event.reason;
  return `${event.name} stays in your downloads: ${why.replace(/\.$/, '')}.`;
}
