/*
 * Draws the row of tabs that picks a way to begin. The chosen tab comes in as `way`, and a pick
 * goes to `useStart`, from which the landing hands it down again, so the row keeps no choice of
 * its own. The row also carries `data-landing-top`, the mark by which `foldTopOnWheel` finds what
 * to fold.
 */
import { Tabs } from '@base-ui/react/tabs';
import { useState } from 'react';
import { track } from '../../frame/reports.ts';
import { useStart } from '../start/startStore.ts';
import { startWays } from './startWays.tsx';

/** The ways to begin a film, as the end of a sentence. */
export function StartFrom({ way }: { way: string }) {
  // The pill travels only once somebody has sent it somewhere.
  const [picked, setPicked] = useState(false);

  function pick(next: string) {
    // Sets `data-travels`, which the pill's transition hangs on; before the first pick the pill
    // takes its place without moving.
    setPicked(true);
    // Only a change is counted, compared with the way still shown.
    if (next !== way) track(`home_landing_mode_picked:${next}`);
    useStart.setState({ way: next });
  }

  // `activateOnFocus` makes the arrow keys choose a tab as they reach it, so `pick` runs for the
  // keyboard too.
  return (
    <Tabs.Root
      value={way}
      onValueChange={pick}
      data-landing-top
      className="mb-7 flex h-10 flex-none items-center justify-center gap-3 text-body low:mb-4"
    >
      <span id="start-from" className="text-ink-3">
        Start from
      </span>
      <Tabs.List
        activateOnFocus
        data-menu-ceiling
        aria-labelledby="start-from"
        className="relative isolate flex gap-0.5"
      >
        {startWays.map(({ id, label, icon }) => (
          <Tabs.Tab
            key={id}
            value={id}
            data-landing-tab={id}
            className="flex h-home items-center gap-[7px] rounded-pill pr-3.5 pl-[11px] font-[520] text-ink-2 transition-colors hover:text-ink aria-selected:text-ink narrow:pr-[11px] narrow:pl-[9px] aria-selected:[&>svg]:text-accent-ink"
          >
            {icon}
            {label}
          </Tabs.Tab>
        ))}
        <Tabs.Indicator
          data-landing-pill
          data-travels={picked || undefined}
          className="absolute inset-y-0 left-0 -z-10 w-(--active-tab-width) translate-x-(--active-tab-left) rounded-pill bg-chosen data-travels:transition-[translate,width] data-travels:duration-(--time-move) data-travels:ease-glide"
        />
      </Tabs.List>
    </Tabs.Root>
  );
}
