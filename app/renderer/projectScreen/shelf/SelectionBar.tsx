/*
 * Shows how many things are selected and offers to add them to the chat, select everything or
 * clear the selection, leaving the work of each to its caller.
 */
import { Button } from '@vantora/kit/controls/Button.tsx';

interface SelectionBarProps {
  count: number;
  onUse: () => void;
  onSelectAll: () => void;
  onClear: () => void;
}

/** What can be done with several files at once. */
export function SelectionBar({ count, onClear, onSelectAll, onUse }: SelectionBarProps) {
  // With nothing selected the bar takes no room at all.
  if (count === 0) return null;
  return (
    <div className="flex flex-none flex-wrap items-center px-1 py-1 text-tool">
      <span role="status" className="w-full px-2 pb-0.5 text-ink-2 tabular-nums">
        {count} selected
      </span>
      <Button size="tool" onClick={onUse}>
        Add to chat
      </Button>
      <Button size="tool" onClick={onSelectAll}>
        Select all
      </Button>
      <Button size="tool" aria-label="Clear selection" onClick={onClear}>
        Clear
      </Button>
    </div>
  );
}
