/*
 * Lets an editor take an item out of a kit and bring it back. Both directions are the same button,
 * whose word and verdict follow from what the kit says of the item, and RemovedItems lists that
 * button for each removed item in a popover. No state is kept here: a click goes to setVerdict,
 * and a changed kit coming in through the props redraws the button.
 */
import { Button } from '@vantora/kit/controls/Button.tsx';
import { Popover } from '@vantora/kit/popups/Popover.tsx';
import type { BrandKit } from '@vantora/studio-contracts/brandKits/brandKit.ts';
import { setVerdict } from '../kitEdits.ts';
import { isRemoved } from '../kitRecord.ts';
import { useKits } from '../kitStore.ts';

interface KitItem {
  itemId: string;
  name: string;
}

/** Over the end of a row that is pointed at: it takes no room from what stands there. */
export const atRowEnd =
  'absolute right-0 bg-ground pl-2 opacity-0 transition-opacity group-focus-within/item:opacity-100 group-hover/item:opacity-100';

interface RemoveOrRestoreProps {
  kit: BrandKit;
  id: string;
  name: string;
}

/** What is removed stays in its kit, and can be taken back. */
export function RemoveOrRestore({ id, kit, name }: RemoveOrRestoreProps) {
  // One flag for the whole store, so while it is set each of these buttons is off, not just the
  // pressed one.
  const busy = useKits((kits) => kits.busy);
  const gone = isRemoved(kit, id);
  const word = gone ? 'Restore' : 'Remove';
  return (
    <Button
      kind="line"
      size="tool"
      aria-label={`${word} ${name}`}
      disabled={busy}
      className="bg-raised"
      onClick={() => void setVerdict(id, gone ? 'keep' : 'drop')}
    >
      {word}
    </Button>
  );
}

export function RemovedItems({ items, kit }: { kit: BrandKit; items: readonly KitItem[] }) {
  // Filtered again on each render, so a restored item leaves the list, and with the last one the
  // popover goes as well.
  const removed = items.filter(({ itemId }) => isRemoved(kit, itemId));
  if (removed.length === 0) return null;
  return (
    <Popover
      aria-label="Removed"
      align="end"
      className="w-64"
      trigger={
        <Button size="tool" className="figures text-ink-2">
          Removed ({removed.length})
        </Button>
      }
    >
      <ul className="grid gap-1.5">
        {removed.map(({ itemId, name }) => (
          <li key={itemId} className="flex items-center gap-2">
            <span title={name} className="min-w-0 flex-1 truncate">
              {name}
            </span>
            <RemoveOrRestore kit={kit} id={itemId} name={name} />
          </li>
        ))}
      </ul>
    </Popover>
  );
}
