/*
 * Marks on a row the cuts that wait in a shared queue, and gives the first of them a chip with
 * buttons to take or keep it. Each row picks out the cuts of its own clips, so the chip appears on
 * the row that holds the first cut's clip. The buttons call the store's own actions, and as the
 * queue changes the marks move along with it.
 */
import type { PlannedCut } from '@vantora/studio-contracts/words/script.ts';
import type { SyntheticEvent } from 'react';
import { useShallow } from 'zustand/shallow';
import { keyOf } from '../../studio/clipKey.ts';
import type { TrackRow } from '../../studio/tracks/trackRows.ts';
import { cutLabel, useTabEdits } from '../../studio/words/tabEdits.ts';
import { timelineViewport } from './timelineGeometry.ts';

/** More would hide the clips. */
const MOST_MARKS = 12;

/** On a row's clips: the next cuts that are offered, the first with what can be done about it. */
export function TabEditMarks({ row }: { row: TrackRow }) {
  // The limit is applied before the filter, so it counts for the queue as a whole and not for each
  // row. A row whose cuts all lie further back shows none.
  const cuts = useTabEdits(
    useShallow(({ queue }) =>
      queue.slice(0, MOST_MARKS).filter(({ clip }) => row.clips.some((one) => keyOf(one) === clip)),
    ),
  );
  const first = useTabEdits(({ queue }) => queue[0]);
  // Places in the whole queue and not in this row: the third cut offered reads "+2", even if it is
  // the first one here.
  const places = useTabEdits(useShallow(({ queue }) => cuts.map((cut) => queue.indexOf(cut))));
  // The total is what has been dealt with plus what still waits. With 3 done and 7 in the queue,
  // the first cut reads "4/10".
  const [done, total] = useTabEdits(useShallow(({ done: taken, queue }) => [taken, taken + queue.length] as const));
  return cuts.map((cut, at) => {
    const isFirst = cut === first;
    return (
      <div
        key={cut.id}
        data-tab-edit={isFirst ? 'current' : 'ahead'}
        className="pointer-events-none absolute inset-y-0 z-4 min-w-1 overflow-visible rounded-[3px] border border-dashed border-ink/60 bg-ground/45 data-[tab-edit=current]:z-7 data-[tab-edit=current]:border-ink data-[tab-edit=current]:bg-ground/60"
        style={{
          left: `calc(var(--pps) * ${cut.start} * 1px)`,
          width: `max(4px, calc(var(--pps) * ${cut.end - cut.start} * 1px))`,
        }}
      >
        <span className="sr-only">{isFirst ? `${cutLabel(cut)} · ${done + 1}/${total}` : `+${places[at]}`}</span>
        {isFirst && <TabEditChip cut={cut} counter={`${done + 1}/${total}`} />}
      </div>
    );
  });
}

/** Near the end of the view it reaches to the left, or its keys would be cut off. */
function turnInwards(chip: HTMLElement | null) {
  // Without a viewport the end is Infinity, and the chip stays as it is.
  const end = timelineViewport()?.getBoundingClientRect().right ?? Infinity;
  // React calls this with the element when the chip appears and with null when it goes. Because
  // the function is the same at each render, it does not measure again every time the chip
  // renders.
  chip?.toggleAttribute('data-inwards', chip.getBoundingClientRect().right > end);
}

/**
 * The chip lies inside the row, so its presses, clicks and keys would otherwise bubble to the
 * handlers around it.
 */
const stay = (event: SyntheticEvent) => event.stopPropagation();

function TabEditChip({ cut, counter }: { cut: PlannedCut; counter: string }) {
  const { accept, keep } = useTabEdits();
  return (
    <div
      ref={turnInwards}
      data-tab-edit-chip
      role="group"
      aria-label="Next cut"
      className="pointer-events-auto absolute top-full left-0 mt-1.5 data-inwards:right-0 data-inwards:left-auto flex animate-late items-center gap-1.5 rounded-pill bg-raised py-1 pr-1 pl-3 text-tool whitespace-nowrap text-ink shadow-pop"
      onPointerDown={stay}
      onClick={stay}
      onKeyDown={stay}
    >
      <span aria-live="polite" className="font-strong">
        {cut.pause === undefined ? `Cut “${cutLabel(cut)}”` : 'Shorten pause'}
      </span>
      <span className="text-ink-2">{cut.why}</span>
      <span className="figures text-ink-3">{counter}</span>
      <button type="button" className={KEY} onClick={accept}>
        Tab
      </button>
      <button type="button" aria-label="Keep (Esc)" className={KEY} onClick={keep}>
        Esc
      </button>
    </div>
  );
}

/**
 * May stand below the component that uses it, since it is read at render, after the whole module
 * has run.
 */
const KEY = 'h-5 rounded-pill bg-sunk px-2 text-micro text-ink-2 transition-colors hover:bg-press hover:text-ink';
