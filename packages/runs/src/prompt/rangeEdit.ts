import type { ClipInRange } from '@vantora/studio-contracts/stage/requestTarget.ts';
import type { Seconds, Span } from '@vantora/studio-contracts/units.ts';
import { quote } from './quote.ts';

/** More would bury the request. */
const LONGEST_ID = 80;

/** What an agent has to know to change one stretch of a film and nothing else. Names are a composition's: they are quoted. */
export function rangeEditPrompt({ start, end }: Span, clips: readonly ClipInRange[]): string {
  const [from, to] = [Math.min(start, end), Math.max(start, end)];
  const lines = clips.map(
    ({ id, tag, track, ...at }) =>
      `- ${quote(`#${id.slice(0, LONGEST_ID)}`)} (${tag}) - ${clock(at.start)} to ${clock(at.end)}, track ${track}`,
  );
  return [
    '',
    `Time range: ${clock(from)} - ${clock(to)}`,
    '',
    'Elements in range:',
    ...(lines.length > 0 ? lines : ['(none)']),
    '',
    'Modify only the elements listed above within the specified time range.',
    'The composition uses Vantora data attributes (data-start, data-duration, data-track-index) and GSAP for animations.',
    'Preserve all other elements and timing outside this range.',
  ].join('\n');
}

const clock = (seconds: Seconds) => {
  const tenths = Math.round(seconds * 10);
  return `${Math.floor(tenths / 600)}:${((tenths % 600) / 10).toFixed(1).padStart(4, '0')}`;
};
