/*
 * Opens and closes the filter through the shared store. It selects `isOpen` alone, so typing or
 * choosing chips does not draw the button again.
 */
import { Button } from '@vantora/kit/controls/Button.tsx';
import { Icon } from '@vantora/kit/icons/Icon.tsx';
import { toggleFeedFilter, useFeedFilter } from './feedFilter.ts';

/** Stands beside the tabs of Home's column. */
export function FilterButton() {
  const isOpen = useFeedFilter((filter) => filter.isOpen);
  return (
    <Button
      kind="plain"
      icon={<Icon name="filter" size={15} />}
      aria-pressed={isOpen}
      onClick={toggleFeedFilter}
      className="aria-pressed:bg-chosen"
    >
      Filter
    </Button>
  );
}
