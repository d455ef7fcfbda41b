/*
 * Lays out the values of a facet as chips that stay in view, each with its count. `FacetChips`
 * toggles a value between picked and not; `MotionChips` knows a third state, left out, and leaves
 * the step from one to the next to `motionPressed`. Both draw through `FilterChip` and report a
 * whole new `picks`.
 */
import { Count } from '@vantora/kit/marks/Count.tsx';
import type { ComponentProps } from 'react';
import { facets } from './facets.data.ts';
import type { FacetProps } from './FacetMenu.tsx';
import { Swatch } from './Swatch.tsx';
import { useWidestLabel } from './useWidestLabel.ts';
import { motionPressed, optionsOf, withToggled } from './wallView.ts';

/** All that one facet offers, each with how many ideas it would leave. */
export function FacetChips({ facet, onPicks, picks, view }: FacetProps) {
  const options = optionsOf(view, picks, facet);
  // `list` goes on the grid and `widest` comes back as the least width of a column. The `min(100%,
  // …)` around it keeps a column inside a narrow grid: with a widest label of 180 pixels in 150
  // pixels of room, the column takes 150.
  const { list, widest } = useWidestLabel();
  const picked = picks[facet] ?? [];
  return (
    <div
      ref={list}
      role="group"
      aria-label={facets[facet].label}
      className="grid gap-0.5"
      style={{ gridTemplateColumns: `repeat(auto-fill, minmax(min(100%, ${widest}px), 1fr))` }}
    >
      {options.map(([value, count]) => (
        <FilterChip
          key={value}
          aria-pressed={picked.includes(value)}
          count={count}
          value={value}
          colour={facet === 'colour'}
          onClick={() => onPicks(withToggled(picks, facet, value))}
        />
      ))}
    </div>
  );
}

/** Motions can be left out as well. */
export function MotionChips({ onPicks, picks, view }: Omit<FacetProps, 'facet'>) {
  // Wanted and left-out values are two lists under separate keys, and a missing one means none.
  const { motion = [], not = [] } = picks;
  return (
    <div role="group" aria-label="Motion" aria-describedby="motion-hint">
      <p id="motion-hint" className="px-2 pb-1 text-tool text-ink-3">
        Press once to want it, twice to leave it out
      </p>
      <div className="flex flex-wrap gap-0.5">
        {optionsOf(view, picks, 'motion').map(([value, count]) => {
          // A left-out chip gets its own label, since the line through its text is only visible.
          // `data-out` is set to an empty string because the style asks whether the attribute is
          // there, not what it holds.
          const isOut = not.includes(value);
          return (
            <FilterChip
              key={value}
              aria-pressed={motion.includes(value)}
              {...(isOut && { 'aria-label': `${value}, left out`, 'data-out': '' })}
              count={count}
              value={value}
              onClick={() => onPicks(motionPressed(picks, value))}
            />
          );
        })}
      </div>
    </div>
  );
}

interface FilterChipProps extends ComponentProps<'button'> {
  value: string;
  count: number;
  colour?: boolean;
  'data-out'?: string;
}

function FilterChip({ colour, count, value, ...button }: FilterChipProps) {
  // Only dims the chip, which can still be pressed. A picked or left-out value stays bright even
  // at 0. `data-out` is compared with `undefined` because its empty string would count as false.
  const isIdle = count === 0 && !button['aria-pressed'] && button['data-out'] === undefined;
  return (
    <button
      type="button"
      {...button}
      className={`flex h-tool min-w-0 items-center gap-1.5 rounded-control px-2 text-tool font-strong transition-colors hover:bg-hover hover:text-ink aria-pressed:bg-chosen aria-pressed:text-ink data-out:line-through ${isIdle ? 'text-ink-3' : 'text-ink-2'}`}
    >
      {colour && <Swatch colour={value} />}
      <span data-label className="min-w-0 flex-1 truncate text-left">
        {value}
      </span>
      <Count>{count}</Count>
    </button>
  );
}
