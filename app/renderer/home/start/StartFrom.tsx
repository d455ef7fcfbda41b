/*
 * Shows the ways to start a film as tabs and keeps the chosen one in the start store. Nothing is
 * passed on directly: `StartArea` reads the same `way` and draws its panel. The tabs are
 * controlled, so the selection moves only once the store has changed.
 */
import { Tabs } from '@base-ui/react/tabs';
import { track } from '../../frame/reports.ts';
import { useStart } from './startStore.ts';
import { startWays } from './startWays.tsx';

export function StartFrom() {
  const way = useStart((start) => start.way);
  const ways = startWays();

  function pick(next: string) {
    // Counts real changes only; picking the way that is already chosen is not tracked.
    if (next !== way) track(`home_landing_mode_picked:${next}`);
    useStart.setState({ way: next });
  }

  // With a single way there is nothing to choose. This stands after `useStart`, since hooks must
  // run at every drawing.
  if (ways.length < 2) return null;
  return (
    <Tabs.Root
      value={way}
      onValueChange={pick}
      className="mb-7 flex h-10 flex-none items-center justify-center gap-3 text-body low:mb-4"
    >
      <span id="start-from" className="text-ink-3">
        Start from
      </span>
      <Tabs.List activateOnFocus aria-labelledby="start-from" className="flex gap-0.5">
        {ways.map(({ id, label, icon }) => (
          <Tabs.Tab
            key={id}
            value={id}
            className="flex h-home items-center gap-[7px] rounded-pill pr-3.5 pl-[11px] narrow:pr-[11px] narrow:pl-[9px] font-[520] text-ink-2 transition-colors hover:text-ink aria-selected:bg-chosen aria-selected:text-ink aria-selected:[&>svg]:text-accent-ink"
          >
            {icon}
            {label}
          </Tabs.Tab>
        ))}
      </Tabs.List>
    </Tabs.Root>
  );
}
