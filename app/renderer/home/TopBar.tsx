/*
 * Draws Home's header: the mark, the headline, and the actions that the app's parts supply.
 */
import { useAppParts } from '../frame/screens/AppPartsContext.ts';
import { PanelBoundary } from '../frame/screens/PanelBoundary.tsx';
import { VantoraMark } from '../frame/VantoraMark.tsx';
import { useStart } from './start/startStore.ts';

export function TopBar() {
  // Maps names to components. The order of the entries is the order on screen, and the name serves
  // as key and as the boundary's name.
  const { topBar } = useAppParts();
  // Passed on as `undefined` when false: `data-dim="false"` would still be an attribute, and the
  // headline would stay dimmed.
  const dragging = useStart((start) => start.dragging);
  return (
    <header className="drag-region clear-of-buttons-right grid h-[84px] flex-none grid-cols-[1fr_auto_1fr] items-center low:h-16">
      <span className="flex narrow:[&_b]:hidden">
        <VantoraMark size={26} />
      </span>
      <h1
        data-home-hero
        data-dim={dragging || undefined}
        className="cut-wide text-hero transition-opacity data-dim:opacity-35"
      >
        What’s the next film?
      </h1>
      <div className="no-drag flex justify-end gap-0.5">
        {Object.entries(topBar).map(([name, Action]) => (
          <PanelBoundary key={name} name={name} quiet>
            <Action />
          </PanelBoundary>
        ))}
      </div>
    </header>
  );
}
