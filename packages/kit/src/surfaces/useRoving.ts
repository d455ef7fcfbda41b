import { useLayoutEffect, useRef, type KeyboardEvent, type FocusEvent } from 'react';
import { inNextRow } from './inNextRow.ts';

const steps = {
  vertical: { ArrowDown: 1, ArrowUp: -1 },
  horizontal: { ArrowRight: 1, ArrowLeft: -1 },
  grid: { ArrowDown: 1, ArrowUp: -1, ArrowRight: 1, ArrowLeft: -1 },
} satisfies Record<string, Record<string, number>>;

/**
 * Makes a list one stop of the Tab key: the arrows, Home and End go through the elements marked `data-rove`, and the list
 * remembers where the person was. Spread the answer onto the list. Keys typed into a field inside it are the field's.
 */
export function useRoving<List extends HTMLElement>(direction: keyof typeof steps = 'vertical') {
  const list = useRef<List>(null);

  // After every drawing exactly one element takes the Tab key, also when the one that did has gone.
  useLayoutEffect(() => {
    const stops = stopsIn(list.current);
    const current = stops.find((stop) => stop.tabIndex === 0 && stop.dataset.rove === 'here') ?? stops[0];
    for (const stop of stops) mark(stop, stop === current);
  });

  return {
    ref: list,
    onFocus(event: FocusEvent<List>) {
      const stops = stopsIn(list.current);
      const current = stops.find((stop) => stop.contains(event.target));
      if (current) for (const stop of stops) mark(stop, stop === current);
    },
    onKeyDown(event: KeyboardEvent<List>) {
      if (event.defaultPrevented || event.altKey || event.ctrlKey || event.metaKey) return;
      const stops = stopsIn(list.current);
      const now = stops.indexOf(event.target as HTMLElement);
      if (now < 0) return;
      const step = (steps[direction] as Record<string, number>)[event.key];
      const isAcross = direction === 'grid' && (event.key === 'ArrowDown' || event.key === 'ArrowUp');
      const next =
        event.key === 'Home'
          ? 0
          : event.key === 'End'
            ? stops.length - 1
            : ((isAcross ? across(stops, now, event.key) : undefined) ?? (step && now + step));
      if (next === undefined || !stops[next]) return;
      event.preventDefault();
      stops[next].focus();
    },
  };
}

function stopsIn(list: HTMLElement | null): HTMLElement[] {
  return [...(list?.querySelectorAll<HTMLElement>('[data-rove]') ?? [])].filter((stop) => !stop.matches(':disabled'));
}

/** What lies above or below in a grid; nothing in a single row. */
function across(stops: readonly HTMLElement[], now: number, key: string): number | undefined {
  const places = stops.map((stop) => stop.getBoundingClientRect());
  const next = inNextRow(places, places[now]!, key === 'ArrowUp');
  return next < 0 ? undefined : next;
}

function mark(stop: HTMLElement, here: boolean) {
  stop.tabIndex = here ? 0 : -1;
  stop.dataset.rove = here ? 'here' : '';
}
