/*
 * Puts the values of one facet into a menu whose button shows how many are picked. Every tick goes
 * through `withToggled` and out by `onPicks`, and the checks follow from the `picks` that come
 * back.
 */
import { Button } from '@vantora/kit/controls/Button.tsx';
import { Icon } from '@vantora/kit/icons/Icon.tsx';
import { Count } from '@vantora/kit/marks/Count.tsx';
import { CheckboxMenuItem } from '@vantora/kit/popups/CheckboxMenuItem.tsx';
import { DropdownMenu } from '@vantora/kit/popups/DropdownMenu.tsx';
import { MenuItem } from '@vantora/kit/popups/MenuItem.tsx';
import { facets, type FacetKey } from './facets.data.ts';
import { Swatch } from './Swatch.tsx';
import { optionsOf, withToggled, type Picks, type WallView } from './wallView.ts';

/**
 * `picks` belongs to the caller. `onPicks` receives the complete next value for all facets, not
 * just the change to this one.
 */
export interface FacetProps {
  facet: FacetKey;
  view: WallView;
  picks: Picks;
  onPicks: (picks: Picks) => void;
}

/** What one facet offers, as a menu. */
export function FacetMenu({ facet, onOpen, onPicks, picks, view }: FacetProps & { onOpen?: (() => void) | undefined }) {
  const { label } = facets[facet];
  const picked = picks[facet] ?? [];
  const options = optionsOf(view, picks, facet);
  return (
    <DropdownMenu
      aria-label={label}
      className="max-h-(--available-height) overflow-y-auto"
      onOpenChange={(opens) => opens && onOpen?.()}
      trigger={
        <Button
          aria-pressed={picked.length > 0}
          className="px-2.5! text-ink-2 aria-pressed:bg-chosen aria-pressed:text-ink"
        >
          {label}
          {picked.length > 0 && <Count strong>{picked.length}</Count>}
          <Icon name="chevronDown" size={13} />
        </Button>
      }
    >
      {options.length === 0 && <MenuItem disabled>None yet</MenuItem>}
      {options.map(([value, count]) => (
        <CheckboxMenuItem
          key={value}
          checked={picked.includes(value)}
          onCheckedChange={() => onPicks(withToggled(picks, facet, value))}
        >
          {facet === 'colour' && <Swatch colour={value} />}
          <span className={`min-w-0 flex-1 truncate ${count === 0 && !picked.includes(value) ? 'text-ink-3' : ''}`}>
            {value}
          </span>
          <Count>{count}</Count>
        </CheckboxMenuItem>
      ))}
    </DropdownMenu>
  );
}
