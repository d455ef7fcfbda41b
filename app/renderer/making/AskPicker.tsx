import { Popover } from '@vantora/kit/popups/Popover.tsx';
import { type ReactNode, useState } from 'react';
import { MenuButton } from './AskMenus.tsx';

interface AskPickerProps {
  /** Said before the name, as in "Voice". */
  what: string;
  /** Of what is chosen, or that something is to be. */
  name: string;
  className: string;
  children: (close: () => void) => ReactNode;
}

/** A button of the words bar that names who speaks, and opens the list to choose from. */
export function AskPicker({ what, name, className, children }: AskPickerProps) {
  const [open, setOpen] = useState(false);
  return (
    <Popover
      open={open}
      onOpenChange={setOpen}
      side="top"
      align="start"
      aria-label={`${what}s`}
      className={className}
      trigger={
        <MenuButton aria-label={`${what}: ${name}`}>
          <span className="truncate">{name}</span>
        </MenuButton>
      }
    >
      {children(() => setOpen(false))}
    </Popover>
  );
}
