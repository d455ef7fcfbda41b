/*
 * Draws a box over each stretch of words chosen in the Script, on the row whose clips hold them.
 */
import { useShallow } from 'zustand/shallow';
import { keyOf } from '../../studio/clipKey.ts';
import type { TrackRow } from '../../studio/tracks/trackRows.ts';
import { useScriptSpans } from '../../studio/words/scriptSpans.ts';

/** On a row's clips: where the words lie that are chosen in the Script. */
export function ScriptSpans({ row }: { row: TrackRow }) {
  // The filter builds a new array at every call. The shallow comparison keeps an equal list from
  // counting as a change and rendering the row again.
  const spans = useScriptSpans(
    useShallow((state) => state.spans.filter(({ clip }) => row.clips.some((one) => keyOf(one) === clip))),
  );
  return spans.map(({ clip, start, end }) => (
    <i
      key={`${clip} ${start}`}
      data-script-span={clip}
      className="pointer-events-none absolute inset-y-0 z-4 min-w-0.5 rounded-[3px] bg-accent/24 inset-ring-[1.5px] inset-ring-accent"
      style={{ left: `calc(var(--pps) * ${start} * 1px)`, width: `calc(var(--pps) * ${end - start} * 1px)` }}
    />
  ));
}
