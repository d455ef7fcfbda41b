/*
 * Draws the panel of the chosen way to start, or of the first way if the chosen one is not
 * offered; `startWays` must therefore give at least one.
 */
import { useStart } from './startStore.ts';
import { startWays } from './startWays.tsx';

export function StartArea() {
  const way = useStart((start) => start.way);
  const ways = startWays();
  const { id, label, panel: Panel } = ways.find((one) => one.id === way) ?? ways[0]!;
  return (
    <section aria-label={`Start from ${label}`} data-start={id} className="flex min-h-0 min-w-0 flex-col pb-[22px]">
      <Panel />
    </section>
  );
}
